// What the user asks of a drawing holds on the page, also in another component and after more ink.

#include "component/geometry/geometrytest.h"

using support::sketch::requestsOf;

namespace {

// One row of the table: ask makes the request, miss measures how far the drawing is from it. If
// finish is null the request is complete after ask; otherwise ask leaves a lone mark, and finish
// completes it on a restored page.
struct Request {
    const char* name;
    std::function<void(GeometryDesk&)> ask;
    /// How far the page is from it, in page units or degrees.
    std::function<float(GeometryDesk&)> miss;
    // The text that requestsOf must give for the field, with several kinds joined by a comma, as
    // in "equal angles, angle".
    const char* requests;
    /// What a first mark waits for, and what is asked then.
    std::function<void(GeometryDesk&)> finish = nullptr;
};

// GoogleTest finds this function by its name and argument type, and PrintToStringParamName builds
// the test names from it. The names in the table must therefore be unique and free of spaces.
void PrintTo(const Request& request, std::ostream* stream) {
    *stream << request.name;
}

long angleMark(GeometryDesk& desk, GeometryComponent::ConstraintName name, Point vertex) {
    const std::vector<DrawnItem> marks = desk.marks(name);
    const auto nearest = std::ranges::min_element(marks, {}, [&](const DrawnItem& mark) {
        return nivu::pointDistance(firstOf(mark), vertex);
    });
    // Without a mark of this kind min_element returns the end, and -1 goes out as an id that no
    // item has, so the caller's setLength fails.
    return nearest == marks.end() ? -1 : nearest->id;
}

void giveAngle(GeometryDesk& desk, GeometryComponent::ConstraintName mark, float degrees) {
    // The corner may have moved since it was drawn, so endAt gives its present place.
    EXPECT_TRUE(setLength(desk, angleMark(desk, mark, desk.endAt(a)), degrees));
    // The value has a mark of its own, of another kind than the arc, and is looked up after it was
    // set.
    const long value = angleMark(desk, GeometryComponent::AngleValue, desk.endAt(a));
    EXPECT_NEAR(desk.component.getItemLength(value).getValue(), degrees, 0.01f);
}

void markAngleAtA(GeometryDesk& desk) {
    drawTriangle(desk);
    markAngle(desk, a, b, c);
    const long mark = angleMark(desk, GeometryComponent::AngleEquality, a);
    EXPECT_NEAR(desk.component.getItemLength(mark).getValue(), degreesAt(desk, a, b, c), 0.05f);
}

void markAngleAtB(GeometryDesk& desk) {
    markAngle(desk, b, a, c);
}

void tickAC(GeometryDesk& desk) {
    drawTriangle(desk);
    tickLine(desk, onAC);
}

// Draws no triangle, unlike tickAC, so it has to come after it; as a finish step it works on the
// restored triangle.
void tickBC(GeometryDesk& desk) {
    tickLine(desk, onBC);
}

void twoLinesAndAChevron(GeometryDesk& desk) {
    desk.draw(desk.pen.through({{100, 200}, {400, 200}}));
    // This line slopes by about 16 degrees (70 over 240) while the first is level, so they cannot
    // pass as parallel by chance. The second chevron sits at its middle, (250, 355).
    desk.draw(desk.pen.through({{130, 320}, {370, 390}}));
    desk.draw(desk.pen.chevron({250, 200}, {400, 200}));
}

void secondChevron(GeometryDesk& desk) {
    desk.draw(desk.pen.chevron({250, 355}, {400, 355}));
}

float sidesDiffer(GeometryDesk& desk) {
    return lengthOf(desk.lineAt(onAC)) - lengthOf(desk.lineAt(onBC));
}

float anglesDiffer(GeometryDesk& desk) {
    return degreesAt(desk, a, b, c) - degreesAt(desk, b, a, c);
}

float offSixty(GeometryDesk& desk) {
    // The sign is kept. A row that adds this to another miss takes absolute values first, since +5
    // and -5 would otherwise cancel out.
    return degreesAt(desk, a, b, c) - 60;
}

float slopesDiffer(GeometryDesk& desk) {
    const DrawnItem first = desk.lineAt({250, 200}), second = desk.lineAt({250, 355});
    // A line listed from its other end has a direction 180 degrees away and is just as parallel;
    // the folding is for that half turn.
    return kx::toDegrees(nivu::foldHalfTurn(nivu::directionAngle(firstOf(first), lastOf(first)) -
                                            nivu::directionAngle(firstOf(second), lastOf(second))));
}

const Request requests[] = {
    {"EqualSides",
     [](GeometryDesk& desk) {
         tickAC(desk);
         tickBC(desk);
     },
     sidesDiffer, "equal lengths"},
    {"FirstTick", tickAC, sidesDiffer, "equal lengths", tickBC},
    {"EqualAngles",
     [](GeometryDesk& desk) {
         markAngleAtA(desk);
         markAngleAtB(desk);
     },
     anglesDiffer, "equal angles"},
    {"FirstArc", markAngleAtA, anglesDiffer, "equal angles", markAngleAtB},
    {"Parallels",
     [](GeometryDesk& desk) {
         twoLinesAndAChevron(desk);
         secondChevron(desk);
     },
     slopesDiffer, "parallel"},
    {"FirstChevron", twoLinesAndAChevron, slopesDiffer, "parallel", secondChevron},
    {"RightAngle",
     [](GeometryDesk& desk) {
         desk.draw(desk.pen.polygon({a, b, {150, 230}}));
         desk.draw(desk.pen.corner(a, b, {150, 230}));
     },
     [](GeometryDesk& desk) {
         return degreesAt(desk, a, b, {150, 230}) - 90;
     },
     "right angle"},
    {"Junction",
     [](GeometryDesk& desk) {
         // The two strokes end about 25 units apart, at (288, 302) and (312, 294), and the loop
         // sits at the middle of the gap, (300, 298).
         desk.draw(desk.pen.through({{100, 340}, {288, 302}}));
         desk.draw(desk.pen.through({{312, 294}, {380, 100}}));
         desk.draw(desk.pen.loop({300, 298}));
     },
     [](GeometryDesk& desk) {
         return nivu::pointDistance(lastOf(desk.lineAt({150, 330})),
                                    firstOf(desk.lineAt({370, 130})));
     },
     "junction"},
    {"LengthGivenTwice",
     [](GeometryDesk& desk) {
         drawTriangle(desk);
         const long side = desk.lineAt(onAC).id;
         // The second length has to replace the first: the row expects a single "length" and a
         // final 300, and the triangle must stay closed after both.
         for (const float length : {200.0f, 300.0f}) {
             EXPECT_TRUE(setLength(desk, side, length));
             EXPECT_NEAR(desk.component.getItemLength(side).getValue(), length, 0.06f);
             EXPECT_TRUE(isClosed(desk));
         }
     },
     [](GeometryDesk& desk) { return lengthOf(desk.lineAt(onAC)) - 300; }, "length"},
    {"LengthOfAPart",
     [](GeometryDesk& desk) {
         desk.draw(desk.pen.through({a, b}));
         desk.draw(desk.pen.through({{250, 500}, {330, 300}}));
         EXPECT_TRUE(setLength(desk, desk.lineAt({170, 500}).id, 120));
     },
     [](GeometryDesk& desk) {
         return lengthOf(desk.lineAt({170, 500})) - 120;
     },
     "length"},
    {"ValueOfAFirstArc",
     [](GeometryDesk& desk) {
         markAngleAtA(desk);
         giveAngle(desk, GeometryComponent::AngleEquality, 60);
     },
     offSixty, "angle"},
    {"ValueOfARestoredFirstArc", markAngleAtA, offSixty, "angle",
     [](GeometryDesk& desk) { giveAngle(desk, GeometryComponent::AngleEquality, 60); }},
    {"ValueOfAValue",
     [](GeometryDesk& desk) {
         markAngleAtA(desk);
         giveAngle(desk, GeometryComponent::AngleEquality, 130);
         // Goes through the mark of the value and not the arc, so 60 replaces the 130 given
         // before.
         giveAngle(desk, GeometryComponent::AngleValue, 60);
     },
     offSixty, "angle"},
    {"ValueOfEqualAngles",
     [](GeometryDesk& desk) {
         markAngleAtA(desk);
         markAngleAtB(desk);
         giveAngle(desk, GeometryComponent::AngleEquality, 60);
     },
     [](GeometryDesk& desk) { return std::abs(offSixty(desk)) + std::abs(anglesDiffer(desk)); },
     "equal angles, angle"},
};

class Requests : public testing::TestWithParam<Request> {};

TEST_P(Requests, HoldAndAreRestored) {
    const Request& request = GetParam();
    const auto expectHolds = [&](GeometryDesk& desk) {
        EXPECT_EQ(requestsOf(desk.field()), request.requests);
        EXPECT_NEAR(request.miss(desk), 0, 0.1f);
        EXPECT_EQ(desk.summary().find("strokes"), std::string::npos);
    };
    GeometryDesk first;
    request.ask(first);
    // A lone first mark has nothing to hold yet, so it is checked only after finish.
    if (!request.finish)
        expectHolds(first);

    GeometryDesk second;
    second.restore(first.state());
    // Restoring must not rearrange anything, so both desks are compared before more is drawn.
    EXPECT_EQ(describe(second), describe(first));
    if (request.finish)
        request.finish(second);
    // More ink causes a new beautification, and the request must hold through it on a page that
    // was loaded rather than drawn.
    second.draw(farLine(second));
    expectHolds(second);
}

INSTANTIATE_TEST_SUITE_P(All, Requests, testing::ValuesIn(requests),
                         testing::PrintToStringParamName());

}  // namespace
