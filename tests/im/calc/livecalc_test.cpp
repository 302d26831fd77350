/*
 * Writes formulas with an imitated pen, lets a calculator read the strokes, solves the field it
 * holds and compares the outcome as text. Strokes pass from the fixture's writer through live into
 * the calculator; answer() solves the calculator's field without storing the solution there, and a
 * test that goes on from a result hands it back with setField. Whether a line counts as writing or
 * as a gesture depends partly on the time since the ink below it, so the helpers that look up
 * boxes also let the pen's clock run.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <thread>

#include "ink/beautification/formatter.h"
#include "solver/valuefunctions.h"
#include "support/archived.h"
#include "support/calculation.h"
#include "support/collectedlog.h"
#include "support/livewriting.h"

namespace {

using kx::CalcInputMethod;
using kx::Candidate;
using kx::Formatter;
using kx::InkField;
using kx::InkItem;
using kx::InkTag;
using kx::Segment;
using support::PenBox;
using support::PenInk;
using support::PenStroke;
using support::solved;
using support::symbolsUnder;
using support::textOf;
using Error = kx::InputMethod::Error;

/// As it comes back from a file.
InkField restored(const InkField& field) {
    const std::string bytes = support::archived(field);
    InkField result;
    support::archiveOver(bytes).transfer(result);
    return result;
}

class LiveCalcThreads : public testing::Test {
protected:
    /// On an empty page, stroke by stroke.
    InkField write(const std::string& formula) {
        // The page is emptied first, so a formula does not join what an earlier round left. The
        // field returned is the calculator's reading; the result is added by solved() or answer().
        clear();
        live.put(writer.writeFormula(formula));
        return calculator.field();
    }
    void clear() {
        calculator.setField(InkField());
        writer = support::Writer({.alphabet = "math-ak"});
        // The wait is the present time in milliseconds less 600000, which is ten minutes. That
        // margin takes up the pauses that boxOf, writeInto and writeSlowly add to the pen's clock
        // later.
        writer.wait(nivu::TimeStamp().milliseconds() - 600000);
    }
    void writeSlowly(const PenInk& ink) {
        constexpr std::int64_t pauseMs = 1500;
        std::int64_t late = 0;
        for (InkItem stroke : support::strokes(ink)) {
            // late is raised before it is used and adds up: three strokes are moved by 1500, 3000
            // and 4500 ms, so each gap grows by 1500 ms. The writer is told of the sum afterwards,
            // or its next stroke could be dated before these.
            stroke.setTimeStamp(stroke.timeStamp().shifted(late += pauseMs));
            calculator.addStroke(stroke);
            calculator.waitIdle();
        }
        writer.wait(late);
    }
    /// Of the first symbol with the label.
    PenBox boxOf(const char* label) {
        // Looking up a box lets 2000 ms pass for the pen. A gesture drawn into the box then meets
        // ink that is no longer fresh, unlike in TakeNoGestureOnWhatIsStillBeingWritten.
        writer.wait(2000);
        // Where a label occurs twice the first one counts. In 10/3+√4=5.33 the label 3 therefore
        // gives the divisor and not a digit of the result.
        for (const Segment& symbol : calculator.field().segments(Candidate::Terminal)) {
            const nivu::Rect box = symbol.inkRange().boundingRect();
            if (symbol.selectedCandidate().label() == label)
                return {box.getLeft(), box.getTop(), box.getRight(), box.getBottom()};
        }
        // The failure is not fatal and the caller goes on, so it gets a box of height 1 rather
        // than an empty one; writeInto derives the size of its digit from that height.
        ADD_FAILURE() << "no " << label << " in " << textOf(calculator.field());
        return {0, 0, 1, 1};
    }
    /// A digit, as large as the box.
    void writeInto(const PenBox& box, const char* digit) {
        // A second writer leaves the place and size of the fixture's pen as they are. The x-height
        // is the box height divided by 1.5, so a box 30 high gives 20.
        support::Writer hand({.alphabet = "math-ak",
                              .x = box.left,
                              .baseline = box.bottom,
                              .xHeight = box.height() / 1.5F});
        writer.wait(2000);
        // The new hand's clock knows nothing of the fixture's. The tap serves to read the time and
        // is not passed on to live, so no dot lands on the page.
        hand.wait(writer.tap(box).front().time);
        live.put(hand.write(digit));
    }
    std::string answer() { return textOf(solved(calculator.field())); }

    support::LiveWriting<CalcInputMethod> live{"math-ak", "math-grm"};
    support::Writer& writer = live.writer;
    CalcInputMethod& calculator = live.inputMethod;
};

TEST_F(LiveCalcThreads, PutTheResultBesideTheInkOfThePen) {
    const PenInk ink = writer.writeFormula("12+3=");
    live.draw(ink);
    calculator.waitIdle();
    const InkField written = calculator.field(), result = solved(written);
    EXPECT_EQ(textOf(result), "12+3=15");
    EXPECT_EQ(symbolsUnder(InkTag::Active, result), "15");
    EXPECT_EQ(symbolsUnder(InkTag::Transient, result), "15");
    EXPECT_EQ(result.topLevelSegment().strokeCount(), static_cast<int>(ink.size()));
    EXPECT_EQ(result.inkLayout(), written.inkLayout());
    EXPECT_EQ(written.tagRange(InkTag::Frozen), written.topLevelSegment().inkRange());

    EXPECT_EQ(symbolsUnder(InkTag::Transient, solved(write("12+3"))), "= 15");
}

TEST_F(LiveCalcThreads, LoseNoStrokeThatIsFollowedByAPause) {
    const std::pair<const char*, const char*> cases[] = {
        {"-3+5", "-3+5=2"},
        {"\\barfrac{1}{5}", "[1/5]=0.2"},
        {"π", "π"},
    };
    for (const auto& [formula, text] : cases) {
        clear();
        writeSlowly(writer.writeFormula(formula));
        EXPECT_EQ(answer(), text);
    }
}

TEST_F(LiveCalcThreads, ReadASignThatIsAddedBetweenSymbols) {
    // The pen goes back to write the sign in the gap, 20 to the right of the 8. The strokes arrive
    // as 8, 4, / and must be read by place, not by order of arrival.
    live.put(writer.write("8  4"));
    const PenBox eight = boxOf("8");
    writer.moveTo(eight.right + 20, eight.bottom);
    live.put(writer.write("/"));
    EXPECT_EQ(answer(), "8/4=2");
}

// In the expected text, plain square brackets enclose groups, while written ones appear with a
// backslash. A numerator or denominator of one digit goes without a group: in [[10]/4] the 10 has
// one and the 4 has none.
TEST_F(LiveCalcThreads, SolveWhateverCanBeWrittenAlsoOnceItIsTypeset) {
    // Some results show how a formula is understood. 200+10% takes the percentage of 200 and gives
    // 200+20=220; 2^{3}! is the factorial of 8, 40320, not 2 to the power 6; sin^{2}30 uses
    // degrees, 0.5×0.5. A false equation gets a term that balances it, as in 3+4=8-1, and a
    // division by zero gets an unknown in the divisor. An open bracket is closed, and comparisons
    // stay without a result.
    const std::pair<const char*, const char*> cases[] = {
        {"7-2×3", "7-2×3=1"},
        {"9÷2+1/4", "9÷2+1/4=4.75"},
        {"1.5+2,25", "1.5+2,25=3.75"},
        {"1'000+1", "1'000+1=1001"},
        {"5!", "5!=120"},
        {"200+10%", "200+10%=220"},
        {"|3-8|", "|3-8|=5"},
        {"2[1+\\{3-1\\}]", "2×\\[1+{3-1}\\]=6"},
        {"2π", "2×π=6.28…"},
        {"e+φ", "e+φ=4.33…"},
        {"\\frac{1+2}{4}", "[[1+2]/4]=0.75"},
        {"\\barfrac{10}{4}", "[[10]/4]=2.5"},
        {"\\sqrt{9+16}", "√[9+16]=5"},
        {"\\sqrt[3]{27}", "√_[3][27]=3"},
        {"2^{10}", "2^[10]=1024"},
        {"10^{-2}", "10^[-2]=0.01"},
        {"(1+2)^{2}", "(1+2)^[2]=9"},
        {"[1+2]^{2}", "\\[1+2\\]^[2]=9"},
        {"e^{2}", "e^[2]=7.38…"},
        {"2^{3}!", "2^[3]!=40320"},
        {"log_{2}8", "log_[2]8=3"},
        {"log100", "log100=2"},
        {"sin^{2}30", "sin^[2]30=0.25"},
        {"1+2≈", "1+2=3"},
        {"1<2≤3≠4", "1<2≤3≠4"},
        {"3>2≥1", "3>2≥1"},
        {"?×3=12", "4×3=12"},
        {"3+4=8", "3+4=8-1"},
        {"5÷0=", "5÷(0+?)=?"},
        {"2×(3+4", "2×(3+4)=14"},
    };
    for (const auto& [formula, text] : cases) {
        const InkField result = solved(write(formula));
        EXPECT_EQ(textOf(result), text) << textOf(calculator.field());
        // The erase is given an empty range, so it has no ink to take away, but the typeset result
        // passes through the same edit as a real erase. The second answer must equal the first, so
        // the old result has to be replaced and not followed by another, as in 7-2×3=1=1.
        calculator.setField(calculator.defaultEraseGesture(support::typeset(result), {}));
        calculator.waitIdle();
        EXPECT_EQ(answer(), text) << "typeset and read again as " << textOf(calculator.field());
    }
}

TEST_F(LiveCalcThreads, KnowEveryFunctionByItsName) {
    using enum kx::solver::Function;
    // 0.5 lies in the domain of each function here but Acosh, which begins at 1 and is taken at
    // 1.5. The standard library has no acot: acot(0.5) is atan(1/0.5), hence atan(2).
    const std::map<kx::solver::Function, double> values = {
        {Ln, std::log(0.5)},     {Log, std::log10(0.5)},   {Cos, std::cos(0.5)},
        {Sin, std::sin(0.5)},    {Tan, std::tan(0.5)},     {Cot, 1 / std::tan(0.5)},
        {Acos, std::acos(0.5)},  {Asin, std::asin(0.5)},   {Atan, std::atan(0.5)},
        {Acot, std::atan(2)},    {Cosh, std::cosh(0.5)},   {Sinh, std::sinh(0.5)},
        {Tanh, std::tanh(0.5)},  {Acosh, std::acosh(1.5)}, {Asinh, std::asinh(0.5)},
        {Atanh, std::atanh(0.5)}};
    for (const auto& [name, function] : kx::solver::functionNames()) {
        clear();
        live.putTogether(
            writer.writeFormula(std::string(name) + (function == Acosh ? "1.5" : "0.5")));
        bool usesUnit = false;
        const InkField result =
            solved(calculator.field(),
                   {.precision = 6, .unit = CalcInputMethod::Radians, .usesAngleUnit = &usesUnit});
        // atof stops at the … behind the digits. A value cut after six decimals is less than 1e-6
        // off, and the tolerance of 2e-6 leaves room for that.
        EXPECT_NEAR(std::atof(symbolsUnder(InkTag::Active, result).c_str()), values.at(function),
                    2e-6)
            << textOf(result);
        // This relies on the order of the enumeration: the range from Cos to Acot must hold the
        // functions that use an angle unit and no others. A new function in the wrong place breaks
        // it.
        EXPECT_EQ(usesUnit, function >= Cos && function <= Acot) << name;
    }
}

TEST_F(LiveCalcThreads, CutOrRoundTheResult) {
    const InkField third = write("\\frac{10}{3}=");
    EXPECT_EQ(textOf(solved(third)), "[[10]/3]=3.33…");
    EXPECT_EQ(textOf(solved(third, {.rounding = CalcInputMethod::Rounded, .separator = ','})),
              "[[10]/3]≃3,33");
    EXPECT_EQ(textOf(solved(write("25!"))), "25!=1.55…×10^[25]");
}

TEST_F(LiveCalcThreads, EraseAndOverwriteSymbolsAndReadTheRestAgain) {
    for (const support::Device device : support::everyDevice) {
        SCOPED_TRACE(testing::PrintToString(device));
        live.device = device;
        const int erased = live.listener.count("erase");
        const int overwritten = live.listener.count("overwrite");
        write("\\frac{16}{2}+34^{2}");
        // The steps build on one another: 16/2+34² loses its 3 and gives 8+16=24, then loses the 6
        // and gives 0.5+16=16.5. The 8 written over the 1, with nothing struck out first, makes
        // 4+16=20.
        live.put({writer.strikeThrough(boxOf("3"))});
        EXPECT_EQ(answer(), "[[16]/2]+4^[2]=24");
        live.put({writer.scratchOut(boxOf("6"))});
        EXPECT_EQ(answer(), "[1/2]+4^[2]=16.5");
        EXPECT_EQ(live.listener.count("erase"), erased + 2);
        writeInto(boxOf("1"), "8");
        EXPECT_EQ(answer(), "[8/2]+4^[2]=20");
        EXPECT_EQ(live.listener.count("overwrite"), overwritten + 1);

        write("7+4");
        const PenBox first = boxOf("7"), last = boxOf("4");
        live.put({writer.scratchOut({first.left, first.top, last.right, last.bottom})});
        EXPECT_TRUE(calculator.field().isEmpty()) << textOf(calculator.field());
        live.put(writer.write("1+1"));
        EXPECT_EQ(answer(), "1+1=2");
    }
}

TEST_F(LiveCalcThreads, EraseWhatALevelLineCrosses) {
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        for (const std::string symbol : {"0", "1", "2", "3", "4", "5", "6", "7", "+", "×", "("}) {
            // A rise of 0 draws a level line. With 2 the left end lies two pixels below the centre
            // of the symbol, since y grows downwards.
            for (const float rise : {0.0F, 1.0F, 2.0F}) {  // in pixels
                write("8" + symbol + "9");
                const PenBox box = boxOf(symbol.c_str());
                const float y = box.centerY();
                // The line overshoots the symbol by 4 on either side. With the symbol gone, 8 and
                // 9 join to 89, which has nothing to solve; a line kept as a minus would show in
                // the text.
                live.put({writer.draw({box.left - 4, y + rise, box.right + 4, y})});
                EXPECT_EQ(answer(), "89") << symbol << " with " << device << ", rising " << rise;
            }
        }
    }
}

/// A bar may touch what stands over it.
TEST_F(LiveCalcThreads, EraseNothingWithAFractionBarThatGrazesDigits) {
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        for (const float rise : {0.0F, 1.0F, 3.0F}) {
            write("12");
            const PenBox one = boxOf("1"), two = boxOf("2");
            // The bar ends 2 above the lower edge of the digits. With a rise of 3 it begins 1
            // below that edge, so it touches the ink near the bottom and not at mid height, where
            // a line erases.
            const float y = one.bottom - 2;
            live.put({writer.draw({one.left - 5, y + rise, two.right + 5, y})});
            EXPECT_EQ(live.listener.count("erase"), 0) << device << ", rising " << rise;
        }
    }
}

TEST_F(LiveCalcThreads, CorrectSmallDigits) {
    for (const support::Device device : support::everyDevice) {
        for (const std::string digit : {"1", "2", "4", "6", "8"}) {
            SCOPED_TRACE(digit + " with " + testing::PrintToString(device));
            live.device = support::Device::Ideal;
            const InkField typeset = support::typeset(write("5^{" + digit + "}+6"));
            calculator.setField(typeset);
            const PenBox exponent = boxOf(digit.c_str());
            live.device = device;
            writeInto(exponent, "0");
            EXPECT_EQ(textOf(calculator.field()), "5^[0]+6");
            calculator.setField(typeset);
            live.put({writer.scratchOut(exponent)});
            EXPECT_EQ(textOf(calculator.field()), "5+6");
        }
    }
}

TEST_F(LiveCalcThreads, CrossADigitOutAndWriteTheNextAtOnce) {
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        for (const char* formula : {"83-20", "7+2-1"}) {
            write(formula);
            const InkField written = calculator.field();
            const PenBox two = boxOf("2");
            const PenStroke ways[] = {writer.strikeThrough(two), writer.scratchOut(two)};
            for (const PenStroke& gone : ways) {
                calculator.setField(written);
                support::Writer hand({.alphabet = "math-ak",
                                      .x = two.left,
                                      .baseline = two.bottom,
                                      .xHeight = two.height() / 1.5F});
                hand.wait(gone.back().time + 200);
                PenInk ink = hand.write("4");
                // The crossing goes in front of the digit in one batch, and the digit follows it
                // by just 200 ms. The calculator has to tell the gesture from the writing within
                // the same ink.
                ink.insert(ink.begin(), gone);
                live.putTogether(ink);
                std::string expected = formula;
                expected[expected.find('2')] = '4';
                EXPECT_EQ(textOf(calculator.field()), expected) << device << " " << &gone - ways;
            }
        }
    }
}

TEST_F(LiveCalcThreads, CrossADigitOutWithTwoLines) {
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        for (const bool isTogether : {false, true}) {
            write("12+345");
            const PenBox three = boxOf("3");
            const float left = three.left - 3, right = three.right + 3, y = three.centerY();
            // The elements of a braced list are evaluated from left to right, so the upper line is
            // the earlier one on the pen's clock. Both overshoot the digit at either side.
            const PenInk lines = {writer.draw({left, y - 3, right, y - 3}),
                                  writer.draw({left, y + 3, right + 1, y + 3})};
            // Given one by one, the first line may have removed the 3 before the second arrives.
            // That one then crosses empty paper and still must not become a minus.
            if (isTogether)
                live.putTogether(lines);
            else
                for (const PenStroke& line : lines)
                    live.put({line});
            EXPECT_EQ(textOf(calculator.field()), "12+45") << isTogether << " " << device;
            // A minus in their place is writing.
            writer.wait(100);
            live.put({writer.draw({three.left, y, three.right - 2, y})});
            EXPECT_EQ(textOf(calculator.field()), "12+-45") << isTogether << " " << device;
        }
    }
}

TEST_F(LiveCalcThreads, ScratchADigitOutInTwoGoes) {
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        write("12+345");
        const PenBox three = boxOf("3");
        const InkField written = calculator.field();
        const float y = three.centerY();
        for (const bool isLine : {false, true}) {
            // One scratch is enough to remove the digit. What follows 100 ms later belongs to it,
            // be it another scratch or a line, whereas the line after 400 ms at the end is a
            // minus.
            PenInk goes = {writer.scratchOut(three)};
            writer.wait(100);
            goes.push_back(isLine ? writer.draw({three.left, y, three.right, y})
                                  : writer.scratchOut(three));
            for (const bool isTogether : {false, true}) {
                calculator.setField(written);
                if (isTogether)
                    live.putTogether(goes);
                else
                    for (const PenStroke& stroke : goes)
                        live.put({stroke});
                EXPECT_EQ(textOf(calculator.field()), "12+45")
                    << isLine << " " << isTogether << " " << device;
            }
        }
        // A line that comes later begins a sign.
        calculator.setField(written);
        live.put({writer.scratchOut(three)});
        writer.wait(400);
        live.put({writer.draw({three.left, y, three.right, y})});
        EXPECT_EQ(textOf(calculator.field()), "12+-45") << device;
    }
}

/// The old lines and the new ones may lie side by side and not cross.
TEST_F(LiveCalcThreads, ReplaceADigitByTheSame) {
    // The same ink is given twice, so the two digits differ in place by the shift alone, from 2 to
    // the left to 2 to the right. Reading 7 and not 77 shows that the new one took the old one's
    // place.
    for (int shift = -2; shift <= 2; ++shift) {
        clear();
        PenInk seven = writer.write("7");
        live.put(seven);
        writer.wait(2000);
        const std::int64_t later = writer.tap(seven).front().time;
        for (support::PenPoint& point : seven.front()) {
            point.x += static_cast<float>(shift);
            point.time += later;
        }
        live.put(seven);
        EXPECT_EQ(textOf(calculator.field()), "7") << shift;
    }
}

TEST_F(LiveCalcThreads, EraseNothingWithTheTipOfALongStroke) {
    const int written = write("8+9").topLevelSegment().strokeCount();
    const PenBox nine = boxOf("9");
    const float run = nine.right - nine.left, fall = nine.height();
    // The collector has to exist before the stroke is drawn. The logged text shows that the stroke
    // was weighed as a strike-through and turned down, and the stroke count shows that it stayed
    // as ink.
    const support::CollectedLog log(nivu::Log::InputMethods);
    live.put({writer.draw({nine.left, nine.top, nine.left + 3 * run, nine.top + 3 * fall})});
    EXPECT_EQ(live.listener.count("erase"), 0);
    EXPECT_EQ(calculator.field().topLevelSegment().strokeCount(), written + 1);
    EXPECT_NE(log.text().find("Ignored StrikeThrough done on active characters"),
              std::string::npos);
}

TEST_F(LiveCalcThreads, TakeNoGestureOnWhatIsStillBeingWritten) {
    const PenInk three = writer.write("3");
    live.put(three);
    // The line is aimed at the ink itself and not through boxOf, which would let 2000 ms pass. The
    // 3 is still fresh, so both strokes remain as writing.
    live.put({writer.strikeThrough(three)});
    EXPECT_EQ(live.listener.count("erase"), 0);
    EXPECT_EQ(calculator.field().topLevelSegment().strokeCount(), 2);
}

TEST_F(LiveCalcThreads, ReportOtherGesturesButChangeNothing) {
    // The cut between 1 and + is expected as an insert, which is enabled here first. The
    // listener's counts run on over the devices, so each round raises both expected numbers by
    // one.
    calculator.enableGestures(kx::InputMethod::Gesture::Insert);
    int gestures = 0;
    for (const support::Device device : support::everyDevice) {
        live.device = device;
        ++gestures;
        const Segment written = write("1+5+4").topLevelSegment();
        live.put({writer.circle(boxOf("5"))});
        live.put({writer.cutDown(boxOf("1"), boxOf("+"))});
        EXPECT_EQ(live.listener.count("selection"), gestures) << device;
        EXPECT_EQ(live.listener.count("insert"), gestures) << device;
        EXPECT_EQ(calculator.field().topLevelSegment(), written) << device;
    }
}

TEST_F(LiveCalcThreads, GoOnFromATypesetResult) {
    // The struck symbol gives way to the digit, and the result shown before must follow. In
    // 12+3=15 the 3 becomes 7 and the sum 19; under the tenth root 2048/2=1024 gives 2. The last
    // bracket comes out closed: 8×(1+5)=48.
    const struct {
        const char *formula, *struck, *digit, *text;
    } cases[] = {
        {"12+3=", "3", "7", "12+7=19"},
        {"25!", "5", "0", "20!=2.43…×10^[18]"},
        {"\\frac{10}{3}+\\sqrt{4}=", "3", "5", "[[10]/5]+√[4]=4"},
        {"\\sqrt[10]{\\frac{2048}{3}}", "3", "2", "√_[10][[[2048]/2]]=2"},
        {"sin30", "3", "9", "sin90=1"},
        {"2^{3}×(1+4", "4", "5", "2^[3]×(1+5)=48"},
    };
    for (const auto& c : cases) {
        for (const support::Device device : support::everyDevice) {
            for (const bool isTypeset : {true, false}) {
                live.device = device;
                const InkField result =
                    solved(write(c.formula), {.rounding = CalcInputMethod::Rounded});
                calculator.setField(isTypeset ? support::typeset(result) : result);
                const PenBox place = boxOf(c.struck);
                live.put({writer.strikeThrough(place)});
                writeInto(place, c.digit);
                EXPECT_EQ(answer(), c.text) << device << isTypeset << textOf(calculator.field());
            }
        }
    }
}

TEST_F(LiveCalcThreads, KeepTheUnknownWhileItsValueIsShown) {
    // The ? in ?+3=8 is shown as 5. Changing the 8 to 9 must give 6+3=9 and not a false equation,
    // so the 5 still counts as unknown. sin?=3 has no real solution, yet its ? has to last until
    // the 3 becomes 1 and 90 degrees fit.
    const struct {
        const char *formula, *wrong, *digit, *text;
    } cases[] = {
        {"?+3=8", "8", "9", "6+3=9"},
        {"2^{?}=8", "8", "4", "2^[2]=4"},
        {"\\sqrt{?}=3", "3", "5", "√[25]=5"},
        {"\\frac{?}{2}=8", "8", "5", "[10/2]=5"},
        {"4×?=8×10^{20}", "4", "2", "2×4×10^[20]=8×10^[20]"},
        {"?×2=3.2×10^{-19}", "3", "4", "2.1×10^[-19]×2=4.2×10^[-19]"},
        {"sin?=3", "3", "1", "sin90=1"},
    };
    for (const auto& c : cases) {
        for (const bool isTypeset : {true, false}) {
            write(c.formula);
            // The second round starts from a field that already shows the value in place of the ?.
            // The way through restored() demands that the mark of the unknown is stored with the
            // field and not just held in memory.
            for (int round = 0; round < 2; ++round) {  // its value stands for it once more
                const InkField result = solved(calculator.field());
                calculator.setField(restored(isTypeset ? support::typeset(result) : result));
            }
            writeInto(boxOf(c.wrong), c.digit);
            EXPECT_EQ(answer(), c.text) << isTypeset << textOf(calculator.field());
        }
    }
}

TEST_F(LiveCalcThreads, GiveUpTheUnknownWhoseValueIsCorrected) {
    // Writing over the 5 turns it into a given number, so 2+3=8 is false and is balanced as 8-3.
    // In the second formula the value is 5×10^20, beside which 3 is too small to show; its power
    // of ten goes along with the 5, and a plain 2 is left.
    for (const char* formula : {"?+3=8", "?+3=5×10^{20}"}) {
        const bool isPower = std::string_view(formula).ends_with("}");
        for (const bool isStruck : {true, false}) {
            write(formula);
            calculator.setField(support::typeset(solved(calculator.field())));
            const PenBox value = boxOf("5");
            if (isStruck)
                live.put({writer.strikeThrough(value)});
            writeInto(value, "2");
            EXPECT_EQ(answer(), isPower ? "2+3=5×10^[20]-5×10^[20]" : "2+3=8-3") << isStruck;
        }
    }
    // Where the value has no place, the "?" is still where it was written.
    write("?+3=8");
    const PenBox unknown = boxOf("?");
    calculator.setField(solved(calculator.field()));
    writeInto(unknown, "2");
    EXPECT_EQ(answer(), "2+3=8-3");
}

TEST_F(LiveCalcThreads, LeaveAnOldResultOutOfWhatIsWrittenNext) {
    calculator.setField(support::typeset(solved(write("25!"))));
    const PenBox last = boxOf("!");
    writer.moveTo(last.right + 10, last.bottom);
    live.put(writer.write("×0"));
    EXPECT_EQ(answer(), "25!×0=0");
}

TEST_F(LiveCalcThreads, WriteAllNotationsOfANestedCalculation) {
    // 0.5/4 is 0.125, the cube root of 8 times 4 is 8, and cos 60 is 0.5, which makes 7.625.
    // Precision 3 shows it whole, where the default cuts 10/3 to 3.33.
    const InkField result =
        solved(write("\\frac{\\frac{1}{2}}{4}+\\sqrt[3]{8}×2^{2}-cos60"), {.precision = 3});
    const auto text = [&](auto format) { return Formatter::formatCalcOutput(result, format); };
    EXPECT_EQ(text(Formatter::Text), "[[[1/2]]/4]+√_[3][8]×2^[2]-cos60=7.625");
    EXPECT_EQ(text(Formatter::Spreadsheet), "(1/2)/4+(8)^(1/(3))*2^2-cos(60)");
    EXPECT_EQ(text(Formatter::LaTeX),
              "\\dfrac {\\dfrac {1}{2}}{4}+\\sqrt [3] {8}\\times 2^{2}-\\cos 60=7.625");
    // Blanks, line breaks and mrow are taken out, so indentation and grouping do not matter. The
    // order does: removing mrow leaves empty angle brackets, which the last two calls clear away.
    EXPECT_EQ(
        text(Formatter::MathML).remove(" ").remove("\n").remove("mrow").remove("<>").remove("</>"),
        "<mathxmlns='http://www.w3.org/1998/Math/MathML'><mfrac><mfrac><mn>1</mn><mn>2</mn>"
        "</mfrac><mn>4</mn></mfrac><mo>+</mo><mroot><mn>8</mn><mn>3</mn></mroot><mo>&#x00D7;"
        "<!--multiplicationsign--></mo><msup><mn>2</mn><mn>2</mn></msup><mo>-</mo><mi>cos</mi>"
        "<mn>60</mn><mo>=</mo><mn>7.625</mn></math>");
}

TEST_F(LiveCalcThreads, ComeToRestOnInkThatNeverGrowsOld) {
    // The sum is dated 24 hours ahead, so no waiting within the test makes it old; the other field
    // is text with nothing to solve. waitIdle must come back for both.
    const InkField fields[] = {support::field("no sum"),
                               write("1+1").timeShifted(24 * 3600 * 1000)};
    for (const InkField& field : fields) {
        calculator.setField(field);
        calculator.waitIdle();
        EXPECT_EQ(calculator.field().topLevelSegment(), field.topLevelSegment());
        EXPECT_FALSE(calculator.failed());
    }
}

TEST_F(LiveCalcThreads, CanBeSolvedWhileTheyRead) {
    const CalcInputMethod copy = calculator;
    for (const support::PenStroke& stroke : writer.writeFormula("12×\\frac{3}{4}+5^{2}")) {
        live.draw({stroke});
        textOf(solved(copy.field()));
    }
    calculator.waitIdle();
    EXPECT_EQ(answer(), "12×[3/4]+5^[2]=34");
}

TEST_F(LiveCalcThreads, ReadEachStrokeOnceWhileTheFieldIsPutBack) {
    for (int i = 0; i < 5; ++i) {
        clear();
        const PenInk ink = writer.writeFormula("1+23");
        // The function returns the field unchanged, but it is put back again and again while
        // strokes are being read. A stroke lost or taken twice would spoil 1+23=24; five rounds
        // vary the timing.
        std::jthread application([this](const std::stop_token& done) {
            while (!done.stop_requested())
                calculator.editField([](const InkField& field) { return field; });
        });
        for (const support::PenStroke& stroke : ink) {
            live.draw({stroke});
            std::this_thread::sleep_for(std::chrono::milliseconds(3));  // some are read at once
        }
        // The loop ends on the stop request alone, so joining without it would block. The thread
        // has to be gone before waitIdle, or the field would go on being put back during the
        // reading.
        application.request_stop();
        application.join();
        calculator.waitIdle();
        ASSERT_EQ(answer(), "1+23=24") << i;
    }
}

/// Shows the answer at every update, while somebody goes on writing.
class AnsweringListener : public kx::InputMethodListener {
public:
    AnsweringListener(CalcInputMethod& calculator, nivu::List<InkItem> strokes)
        : calculator(calculator), strokes(std::move(strokes)) {}

    // The answer is worked out before the next stroke is added and put back after it, so it is out
    // of date by one stroke, which setField must not wipe out.
    void update(kx::InputMethod*) override {
        const InkField answer = solved(calculator.field());
        if (strokes.isEmpty())
            return;
        const InkItem next = strokes.first();
        strokes.remove(0);
        // The stroke comes from another thread that is joined at once. addStroke must be able to
        // return while update is still running, or the two would wait for each other.
        std::jthread([&] { calculator.addStroke(next); }).join();
        calculator.field();  // as one does who compares the answer with what is there
        calculator.setField(answer);
    }

private:
    CalcInputMethod& calculator;
    nivu::List<InkItem> strokes;
};

TEST_F(LiveCalcThreads, LoseNoStrokeWhenEachUpdatePutsTheAnswerBack) {
    nivu::List<InkItem> strokes = support::strokes(writer.writeFormula("12×3+4="));
    const InkItem first = strokes.first();
    strokes.remove(0);
    AnsweringListener application(calculator, strokes);
    calculator.setListener(&application);
    calculator.addStroke(first);
    calculator.waitIdle();
    // The listener is a local object that ends before the fixture's calculator does, so the
    // calculator must let go of the pointer first.
    calculator.setListener(nullptr);
    EXPECT_EQ(answer(), "12×3+4=40");
}

TEST_F(LiveCalcThreads, StayInPlaceHoweverOftenTheyAreSolved) {
    for (const char* formula : {"?+3=8", "10%=5", "\\frac{12}{5}+2^{3}"}) {
        write(formula);
        nivu::List<nivu::Rect> places;
        for (int round = 0; round < 3; ++round) {
            calculator.setField(support::typeset(solved(calculator.field())));
            places.append(calculator.field().topLevelSegment().inkRange().boundingRect());
            writeInto(boxOf("5"), "5");
        }
        // Each place is compared with the first round and not with the one before, so a small
        // drift that adds up cannot pass by staying under 0.01 at each step.
        for (const nivu::Rect& place : places) {
            EXPECT_NEAR(place.getX(), places[0].getX(), 0.01) << formula;
            EXPECT_NEAR(place.getRight(), places[0].getRight(), 0.01) << formula;
            EXPECT_NEAR(place.getBottom(), places[0].getBottom(), 0.01) << formula;
        }
    }
}

TEST_F(LiveCalcThreads, ReportAMissingResourceOnceAndWorkAfterwards) {
    const kx::InputMethodConfig good = calculator.config();
    const std::pair<const char*, Error> cases[] = {
        {ENGINE_RESOURCES "/math-ak.res", Error::ResourceNotLoaded},
        {ENGINE_RESOURCES "/math-grm.res", Error::MissingAlphabetKnowledge},
        {ENGINE_RESOURCES "/none.res", Error::ResourceNotLoaded},
    };
    for (const auto& [resource, error] : cases) {
        // The whole list of calls is compared: the earlier ones plus a single report with the
        // error's number. Writing a 1 while the configuration is broken must therefore add no
        // call.
        std::vector<std::string> calls = live.listener.calls();
        kx::InputMethodConfig config;
        config.addResource(resource);
        calculator.setConfig(config);
        EXPECT_EQ(calculator.errorCode(), error) << resource;
        write("1");
        calls.push_back("configured " + std::to_string(static_cast<int>(error)));
        EXPECT_EQ(live.listener.calls(), calls);

        calculator.setConfig(good);
        EXPECT_EQ(textOf(solved(write("1+2"))), "1+2=3");
    }
}

}  // namespace
