/*
 * Checks the way from written symbols to a tree and from the tree back to text. Trees are compared
 * as short strings made of type numbers and operands, so one table row covers precedence, grouping
 * and placeholders. Other tests look at the tokenizer alone, the strokes kept by a node, the limit
 * on nesting and the text written in each mode. Most calculations are given as text and become one
 * symbol with one stroke for each character.
 */
#include <pthread.h>

#include "solver/calculations.h"
#include "solver/tokenizer.h"

namespace kx::solver {
namespace {

/// The tree as "type(children)"; leaves as their text.
std::string shapeOf(const Node& node) {
    // Numbers are shown by value, not as written, so π appears as 3.14159 and ",5" as 0.5.
    if (node.type == Node::Number)
        return nivu::String::number(node.toDouble()).string();
    if (node.childCount() == 0)
        return textOf(node);
    // The number is the value of the node's type, so renumbering the types changes the expected
    // shapes below.
    std::string shape = std::to_string(node.type) + "(";
    for (const NodePtr& child : node.children) {
        // Checked at every level, because nodes are moved under new parents while the tree is
        // built.
        EXPECT_EQ(child->father, &node);
        shape += shapeOf(*child) + " ";
    }
    // Overwrites the space after the last child. There is at least one, as childless nodes have
    // returned above.
    shape.back() = ')';
    return shape;
}

TEST(Parser, GivesEachNodeItsOperands) {
    // Runs of one operator share a node: "3-4-5+6" is a difference of three operands inside a sum.
    // A leading minus subtracts from 0, while a missing operand becomes "?", as in "2+-3". A
    // percentage binds to the number before it, so "2×50+10%" is 2 times 50 plus 10%. Lower and
    // upper scripts are stored in that order, whichever was written first.
    const struct {
        const char *text, *shape;
        // With no options, "1'000" falls apart into single symbols and "*" is not a
        // multiplication.
        int options = 0;
    } cases[] = {{"3-4-5+6", "31(32(3 4 5) 6)"},
                 {"2×3π", "29(29(2 3) 3.14159)"},
                 {"2×-3", "29(2 12(0 3))"},
                 {"2+-3", "32(31(2 ?) 3)"},
                 {"-", "32(? ?)"},
                 {"2*3", "30(2 * 3)"},
                 {"2*3", "29(2 3)", Parser::AsteriskMultiplication},
                 {"5!!", "29(13(5) 13(?))"},
                 {"x^2_1", "18(x 1 2)"},
                 {"x_1^2", "18(x 1 2)"},
                 {"x^^^2___1", "19(x 1 2)"},
                 {"x^^[-]__1", "22(x 1 6(-))"},
                 {"x^2", "14(x 2)"},
                 {"2^3^2^2", "25(2 3 2 2)"},
                 {"log_2^3?", "25(26(2 ?) 3)"},
                 {"SINh(1)^2", "25(26(8(1)) 2)"},
                 {"sin^2(1)^3", "25(26(25(8(1) 3)) 2)"},
                 {"lo2", "30(l o 2)"},
                 {"exp", "30(2.71828 x p)"},
                 {"2×50+10%", "29(2 8(23(50 10)))"},
                 {"-1÷2%", "23(? 8(28(12(0 1) 2)))"},
                 {"[1+2)", "6(8(31(1 2)))"},
                 {"|?|+∥2∥", "31(9(?) 10(2))"},
                 {"1=?=1", "2(1 ? 1)", calculatorOptions},
                 {"", "0(?)", calculatorOptions},
                 {"x^[n=1]", "14(x 6(2(n 1)))"},
                 {"x^[n=1]", "2(14(x 6(n)) 6(1))", Parser::KeepRelationPrecedence},
                 {"1.2.3", "30(1 . 2.3)"},
                 {"1'000", "30(1 ' 0)"},
                 {"12.+1", "31(30(12 .) 1)"},
                 {"1'000+,5+2.+,", "31(1000 0.5 2 ,)", Parser::LenientNumbers}};
    for (const auto& c : cases)
        EXPECT_EQ(shapeOf(*Parser::parseExpression(symbols(c.text), c.options)), c.shape) << c.text;
    // Empty text gives no tree without options, whereas the empty case in the table gets a node
    // with a placeholder.
    EXPECT_FALSE(Parser::parseExpression("", 0));
}

TEST(Parser, KeepsTheStrokesOfEverySymbolInOrder) {
    // Stroke numbers equal positions in the text, so "1+2+3+4" has its three plus signs at 1, 3
    // and 5. Only the root is checked: it holds the strokes of its own symbols and not those of
    // its operands.
    const struct {
        const char* text;
        std::vector<int> strokes;
    } cases[] = {{"12.5", {0, 1, 2, 3}},  {"1+2+3+4", {1, 3, 5}},
                 {"(1)", {0, 2}},         {"1|", {1}},
                 {"cosh1", {0, 1, 2, 3}}, {"5-1%", {1, 3}},
                 {"1=2<3", {1, 3}},       {"x^^1__2", {1, 2, 4, 5}},
                 {"2^3^4", {1, 3}}};
    for (const auto& c : cases)
        EXPECT_EQ(Parser::parseExpression(symbols(c.text), 0)->strokes.vector(), c.strokes)
            << c.text;
}

TEST(Tokenizer, ReadsSymbolsOfSeveralCharacters) {
    const InputSequence sequence = {{"sin", {0}}, {"12", {1}}, {"", {}}, {"2x", {2}}};
    Tokenizer tokenizer(sequence, 0);
    EXPECT_EQ(tokenizer.nextToken(), TokenFunction);
    EXPECT_EQ(tokenizer.nextToken(), TokenNumber);
    // The tokenizer keeps only the latest number, so it has to be read before the next token is
    // fetched.
    EXPECT_EQ(tokenizer.number.toDouble(), 12);
    EXPECT_EQ(tokenizer.nextToken(), TokenMessage);
    EXPECT_EQ(tokenizer.nextToken(), TokenNumber);
    // "2x" still counts as a number token, and only this flag tells that its text is not one.
    EXPECT_TRUE(tokenizer.invalidNumber);
    EXPECT_EQ(tokenizer.nextToken(), TokenEnd);
    // The end can be asked for repeatedly without running past the sequence.
    EXPECT_EQ(tokenizer.nextToken(), TokenEnd);
}

// Runs on the thread with the small stack. It uses EXPECT because ASSERT works only in functions
// that return void.
void* parseDeepCalculations(void*) {
    EXPECT_FALSE(solved(repeated("(", 100000)));
    // Each kind of nesting needs its own case, since a limit on brackets alone would not stop
    // chains of powers, relations or percentages.
    for (const char* level : {"(", ")", "|", "√", "2^", "1+1-", "1=", "+1%"})
        EXPECT_FALSE(solved(repeated(level, 510))) << level;
    // The limit must leave room for real input: 200 levels that each add 1 are still solved, with
    // -200 for the hidden number.
    EXPECT_EQ(solved(repeated("(", 200) + "?" + repeated("+1)", 200) + "=0")->error, NoError);
    return nullptr;
}

TEST(Parser, RefusesWhatIsNestedTooDeeplyOnASmallStack) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    // One mebibyte. The pthread functions are used because std::thread has no way to set the stack
    // size.
    pthread_attr_setstacksize(&attributes, 1 << 20);
    pthread_t thread;
    ASSERT_EQ(pthread_create(&thread, &attributes, parseDeepCalculations, nullptr), 0);
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
}

TEST(Node, IsCompletedWithPlaceholdersAtEveryDepth) {
    NodeMultiplication product;
    product.appendChild(std::make_unique<NodeFactorial>());
    // The product lacks its second operand, so it is reported itself, before its equally
    // incomplete child.
    EXPECT_EQ(product.findLastIncompleteNode(&product), &product);
    product.appendChild(std::make_unique<NodePower>());
    // With two operands the product is full, and the search moves on to the factorial, its first
    // child.
    EXPECT_EQ(product.findLastIncompleteNode(&product), &product.child(0));
    // An index past the last child gives an empty pointer and changes nothing.
    EXPECT_FALSE(product.takeChildAt(2));
    product.completeTree();
    EXPECT_TRUE(product.isSubTreeComplete());
    EXPECT_EQ(shapeOf(product), "29(13(?) 25(? ?))");
}

TEST(TreeText, IsWrittenInEveryMode) {
    // Square brackets in the plain text mark grouping that nobody wrote: "2×3-1.0%" comes back as
    // "2×[3-1.0%]", and a missing ")" as "]". Marked text spells out constants and cuts them
    // instead of rounding, so e ends in 8284 although a 5 follows.
    const struct {
        const char *text, *plain, *marked, *latex;
    } cases[] = {{"2(3)", "2×(3)", "2@1{×}3", "2{\\times}\\left(3\\right)"},
                 {"|-3|", "|-3|", "|@1{}-3|", "|{}-3|"},
                 {"(2+?", "(2+?]", "2+@2{?}@1{}", "\\left(2+?\\right)"},
                 {"1⁄2+6÷3+6/3", "1⁄2+6÷3+6∕3", "1⁄2+6÷3+6∕3", "\\dfrac{1}{2}+6\\div{3}+6/3"},
                 {"2^10^3", "2^10^3", "2^10^3", "2^{10^{3}}"},
                 {"2×3-1.0%", "2×[3-1.0%]", "2×@1{}3-1.0%@1{}", "2\\times\\left(3-1.0\\%\\right)"},
                 {"2×e", "2×e", "2×2.7182818284…", "2\\times e"},
                 {"sin30+acos1", "sin30+acos1", "sin30+acos1", "\\sin{30}+\\mathrm{acos}{1}"},
                 {"log_2^3^4π", "log_2^3^4π", "log_2^3^43.1415926535…", "\\log_{2}^{3^{4}}{\\pi}"},
                 {"√_3√2", "√_3√2", "√_3√2", "\\sqrt[3]{\\sqrt{2}}"},
                 {"x^2_1", "x_1^2", "x_1^2", "x_{1}^{2}"}};
    for (const auto& c : cases) {
        // The tree is only parsed here, so a "?" stays a "?" in all three texts.
        const NodePtr unsolved = Parser::parseExpression(symbols(c.text), 0);
        EXPECT_EQ(textOf(*unsolved), c.plain);
        EXPECT_EQ(textOf(*unsolved, WriteModeMarked), c.marked);
        EXPECT_EQ(textOf(*unsolved, WriteModeLatex), c.latex);
    }
}

TEST(TreeText, LatexShowsTheSolvedEquation) {
    // The hidden number is replaced by its solution. If no number fits, a term is added that makes
    // the equation true: 4^0.5 is 2, and 2-4 gives the -2 needed for 3×(-2)=-6. A calculation
    // without a result gives empty text.
    const char* cases[][2] = {{"√?=4", "\\sqrt{16}=4"},
                              {"?⁄4=3", "\\dfrac{12}{4}=3"},
                              {"5-?=7", "5-\\left(-2\\right)=7"},
                              {"√_[3][?]=2", "\\sqrt[3]{8}=2"},
                              {"3×?^[0.5]=-6", "3\\times\\left(4^{0.5}{-}{4}\\right)={}-6"},
                              {"log[[0]⁄[2]]=1", "\\log\\left(\\dfrac{0}{2}{+}{10}\\right)=1"},
                              {"5÷0", ""}};
    for (const auto& c : cases)
        EXPECT_EQ(answer(c[0], WriteModeLatex), c[1]);
}

TEST(Parser, NamesSpecialCharactersInAscii) {
    // The second argument is the pattern put around each name. Characters without a name, such as
    // "é", pass through unchanged.
    EXPECT_EQ(Parser::toASCII("2×π÷√é…", "<%1>").string(), "2<x><pi><\\><V>é<...>");
}

}  // namespace
}  // namespace kx::solver
