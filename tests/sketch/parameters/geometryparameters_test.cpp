/*
 * Checks an object that holds four masks of constraint kinds, settings read by typed keys and a
 * list of colours. The tests follow a change from the setter, which takes or refuses it, to the
 * value read back, the log and the listener. Each test builds its own parameters, so nothing
 * carries over from one to the next. Expected masks are compared as whole words, which also
 * catches a bit that should not be there.
 */
#include "sketch/parameters/geometryparameters.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "support/collectedlog.h"

namespace geometry {
namespace {

using Keys = GeometryKeys;
using Type = kx::ConstraintData;

// Adds one word for each call to a single string, so one comparison checks the number of calls as
// well as their order. Each word ends in a space, which the expected text needs too.
struct Recorder final : GeometryParametersListener {
    void detectionParametersModified() override { calls += "detection "; }
    void displayParametersModified() override { calls += "display "; }
    std::string calls;
};

// The expected lists below rely on this order: detected before displayed, and explicit before
// implicit within each pair.
std::vector<std::uint32_t> wordsOf(const GeometryParameters& p) {
    return {p.explicitDetected().word(), p.implicitDetected().word(), p.explicitDisplayed().word(),
            p.implicitDisplayed().word()};
}

TEST(GeometryParameters, BeginWithTheDefaults) {
    const GeometryParameters parameters;
    EXPECT_EQ(wordsOf(parameters),
              (std::vector<std::uint32_t>{0x0FFFFFC7, 0x0FFFEDDF, 0x0FFFFDC4, 0x0FFFEDC0}));
    EXPECT_FALSE(parameters.value(Keys::ShowAllAppliedConstraints));
    EXPECT_TRUE(parameters.value(Keys::DotRecognition));
    EXPECT_EQ(parameters.value(Keys::AngleMarkRadius), 42);
    EXPECT_EQ(parameters.value(Keys::MinStrokeSize), 28);
    // The two sides are checked together through their diagonal, and EXPECT_EQ allows no
    // tolerance.
    EXPECT_EQ(
        std::hypot(parameters.value(Keys::DrawingWidth), parameters.value(Keys::DrawingHeight)),
        1280);
    const nivu::ParameterizedBrush brush = parameters.value(Keys::LengthBrush);
    EXPECT_EQ(brush.color(), GeometryParameters::GeoBlue);
    EXPECT_EQ(brush.width(), 3);
    EXPECT_EQ(brush.brush().getBrushDescription(), "FountainPen");
    EXPECT_EQ(parameters.value(Keys::PerpendicularBrush).color(), nivu::Color::Black);
    EXPECT_EQ(parameters.constraintColorList().size(), 9);
}

TEST(GeometryParameters, FloatsKeepToTheirRanges) {
    // Limits differ from key to key: a duration of 99 is refused and 100 taken, while zero is a
    // stroke size but not a dot width. NaN and infinity are refused as well.
    const struct {
        Keys::FloatParameter key;
        float value;
        bool taken;
    } cases[] = {{Keys::SingleTapMaxDuration, 99, false}, {Keys::SingleTapMaxDuration, 100, true},
                 {Keys::SingleTapMaxDuration, 500, true}, {Keys::LengthMarkAngle, 91, false},
                 {Keys::MinStrokeSize, 0, true},          {Keys::DotWidth, 0, false},
                 {Keys::DrawingWidth, NAN, false},        {Keys::DrawingWidth, INFINITY, false}};
    for (const auto& c : cases) {
        // A new object for each case keeps "before" at the default, whatever the earlier cases
        // have stored.
        GeometryParameters parameters;
        const float before = parameters.value(c.key);
        EXPECT_EQ(parameters.setValue(c.key, c.value), c.taken) << c.key << ' ' << c.value;
        // A refused value leaves the old one in place.
        EXPECT_EQ(parameters.value(c.key), c.taken ? c.value : before);
    }
}

TEST(GeometryParameters, AnUnknownKeyIsReportedUntilItHasAValue) {
    const support::CollectedLog log;
    GeometryParameters parameters;
    // The cast makes a key without a default. Reading it gives 0 and logs an assertion, but
    // setting it is allowed, and from then on it reads like the others.
    const auto unknown = static_cast<Keys::FloatParameter>(15);
    EXPECT_EQ(parameters.value(unknown), 0);
    EXPECT_TRUE(parameters.setValue(unknown, 3));
    EXPECT_EQ(parameters.value(unknown), 3);
    // The text holds one message although the key was read twice, so the read after setValue
    // logged nothing.
    EXPECT_EQ(
        log.text(),
        "\njni/../../../src/component/geometry/GeometryParameters(287): assertion detected\n");
    // Both start at 1, a value the fallback range does not use, so the check shows that both were
    // written.
    float min = 1, max = 1;
    parameters.valueRange(static_cast<Keys::FloatParameter>(-1), min, max);
    EXPECT_EQ(std::pair(min, max), std::pair(0.0f, std::numeric_limits<float>::max()));
    EXPECT_TRUE(parameters.value(static_cast<Keys::BrushParameter>(6)) ==
                nivu::ParameterizedBrush());
    // The first read, the range and the brush lookup account for the three entries.
    EXPECT_EQ(log.entries().size(), 3u);
}

TEST(GeometryParameters, SomeKindsAreNeverEnabled) {
    GeometryParameters parameters;
    // All bits of -1 are set, so these four calls empty the masks, and what is found at the end
    // was put there by the enabling calls.
    parameters.disableExplicitDetection(-1);
    parameters.disableImplicitDetection(-1);
    parameters.disableExplicitDisplay(-1);
    parameters.disableImplicitDisplay(-1);
    parameters.enableExplicitDetection(Keys::Vertical | Keys::AngleValue | Keys::PointJunction);
    parameters.enableImplicitDetection(Keys::Vertical | Keys::AngleValue);
    parameters.enableExplicitDisplay(Keys::AngleAttraction | Keys::LengthValue);
    parameters.enableImplicitDisplay(Keys::AngleAttraction | Keys::LengthValue);
    // Kinds a mask does not accept are dropped without affecting the rest. Both display masks are
    // asked for the same two kinds, yet 0x200 and 0x20 share no bit: each takes the one the other
    // leaves out.
    EXPECT_EQ(wordsOf(parameters), (std::vector<std::uint32_t>{0x1001, 0x10, 0x200, 0x20}));
}

TEST(GeometryParameters, ARightAngleValueIsDisplayedLikeAPerpendicularity) {
    GeometryParameters parameters;
    EXPECT_TRUE(parameters.isDisplayEnabled(Type::AngleValue, true, 1));
    EXPECT_FALSE(parameters.isDisplayEnabled(Type::AngleValue, false, 1));
    // An implicit angle value is hidden at 1 but shown at halfPI, where the setting for
    // perpendicularity decides.
    EXPECT_TRUE(parameters.isDisplayEnabled(Type::AngleValue, false, nivu::geom::halfPI));
    parameters.disableExplicitDisplay(Keys::Perpendicularity);
    EXPECT_FALSE(parameters.isDisplayEnabled(Type::AngleValue, true, nivu::geom::halfPI));
    // The sign counts: -halfPI is not taken for a right angle, so it stays visible after
    // perpendicularity has been disabled.
    EXPECT_TRUE(parameters.isDisplayEnabled(Type::AngleValue, true, -nivu::geom::halfPI));
    for (const int type : {13, 14, 99, -1})
        EXPECT_FALSE(parameters.isDisplayEnabled(static_cast<Type::TangibleType>(type), true, 0));
}

TEST(GeometryParameters, TheListenerHearsOfWhatIsTakenAndACopyKeepsItsValues) {
    Recorder recorder;
    GeometryParameters parameters;
    // Copied before the listener is set and before any change, so it must still show the defaults
    // at the end.
    const GeometryParameters copy = parameters;
    parameters.setListener(&recorder);
    parameters.disableImplicitDetection(Keys::Horizontal);
    parameters.enableExplicitDisplay(Keys::Parallelism);
    parameters.setValue(Keys::DotWidth, 9);
    parameters.setValue(Keys::DotWidth, -1);
    parameters.setValue(Keys::DotRecognition, false);
    parameters.setValue(Keys::AngleBrush, nivu::ParameterizedBrush());
    parameters.setConstraintColorList({nivu::Color::Red});
    parameters.setConstraintColorList({});
    // Eight calls leave six words: the width of -1 and the empty list are refused, and a refusal
    // is not reported.
    EXPECT_EQ(recorder.calls, "detection detection display display display display ");
    EXPECT_EQ(parameters.constraintColorList().size(), 1);
    // A default brush is 10 wide and the preset one 3, which tells the changed object from its
    // copy.
    EXPECT_EQ(parameters.value(Keys::AngleBrush).width(), 10);
    EXPECT_FALSE(parameters.value(Keys::DotRecognition));
    EXPECT_EQ(copy.value(Keys::DotWidth), 7);
    EXPECT_EQ(copy.value(Keys::AngleBrush).width(), 3);
}

}  // namespace
}  // namespace geometry
