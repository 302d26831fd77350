/*
 * Writes formulas with a simulated pen, runs the math recognizer over them and compares the tree
 * it returns, flattened into a text, with the expected one. The fixture owns one input, one
 * recognizer and the alphabet and grammar attached to it. Strokes or ready characters go into the
 * input, run() makes the result, and read() walks it from the root down, releasing nodes on the
 * way. The input keeps what was added, so a new formula needs a clear first: read(ink) does that,
 * read() reads on with what is there.
 */
#include "engine.h"

using namespace engineapi;
using support::PenBox;
using support::PenInk;
using support::Writer;

namespace {

struct MathRecognition : EngineTest {
    // The member initializers have run before this body, so the recognizer and both resources
    // exist by now. A run needs both of them attached.
    MathRecognition() {
        for (const Reference resource : {alphabet, grammar})
            EXPECT_TRUE(table<AttachmentInterface>().attach(engine, recognizer, resource));
    }
    ~MathRecognition() override {
        for (const Reference object : {alphabet, grammar, recognizer, input})
            release(object);
    }

    // Adds a character that is known already, with one label of score 1. The input takes the box
    // as left, top, width and height, not as four edges.
    void addCharacter(const char* label, const PenBox& box) {
        const Reference candidates = create(type::labeledCandidates);
        const _kxString text = kxText(label);
        table<LabeledCandidatesInterface>().add(engine, candidates, nullptr, &text, 1);
        EXPECT_TRUE(items.addCharacter(engine, input, candidates, box.left, box.top, box.width(),
                                       box.height()));
        release(candidates);
    }
    void add(const PenInk& ink) { addInk(&MathInputInterface::addStroke, input, ink); }

    // Expects nothing itself, so that tests can also provoke a failure; the reason is then in
    // error(). A callback that returns false cancels the run.
    bool run(kxProgressCallback* progress = nullptr, void* user = nullptr) {
        return table<MathRecognizerInterface>().run(engine, recognizer, input, progress, user);
    }

    /// The formula as "fraction(-,1,2)"; what stands side by side is joined.
    std::string read() {
        EXPECT_TRUE(run()) << std::hex << error();
        symbols.clear();
        // An empty input makes a run that succeeds but has no result, so this is asked before the
        // root is. A failed run ends here with an empty text too.
        return items.hasResult(engine, input) == 1 ? textOf(items.root(engine, input)) : "";
    }
    std::string read(const PenInk& ink) {
        items.clear(engine, input);
        add(ink);
        return read();
    }

    /// Notes in `symbols` which items make up each symbol, and releases the node.
    std::string textOf(Reference node) {
        std::string result;
        switch (kx.kxGetType(engine, node)) {
            case type::mathTerminalNode: {
                const auto& terminal = table<MathTerminalNodeInterface>();
                result = text([&](_kxString* label) {
                    return terminal.label(engine, node, terminal.selectedCandidate(engine, node),
                                          nullptr, label);
                });
                // Label and item numbers follow each other directly: "=13" is an equals sign made
                // of items 1 and 3. Numbers above 9 would be ambiguous.
                symbols += result;
                for (int32_t i = 0; i < terminal.itemCount(engine, node); ++i) {
                    _kxMathItem item = {};
                    EXPECT_TRUE(terminal.item(engine, node, i, &item));
                    symbols += std::to_string(item.item);
                }
                symbols += ' ';
                break;
            }
            // Rival readings of the same ink; the walk follows the selected one and leaves the
            // others alone.
            case type::mathChoiceNode: {
                const auto& choice = table<MathChoiceNodeInterface>();
                result = textOf(
                    choice.alternative(engine, node, choice.selectedAlternative(engine, node)));
                break;
            }
            case type::mathRuleNode: {
                const auto& rule = table<MathRuleNodeInterface>();
                const std::string name =
                    text([&](_kxString* name) { return rule.name(engine, node, nullptr, name); });
                // These two rules add no meaning of their own, so their children are joined
                // without name or commas. Any other rule becomes name(child,child): a fraction
                // with the children "-", "1" and "2" gives "fraction(-,1,2)".
                const bool isPlain = name == "identity" || name == "horizontal pair";
                for (int32_t i = 0; i < rule.childCount(engine, node); ++i)
                    result += (i == 0 || isPlain ? "" : ",") + textOf(rule.child(engine, node, i));
                if (!isPlain)
                    result = name + '(' + result + ')';
                break;
            }
            default:
                ADD_FAILURE() << "no node";
        }
        // The call that reads a node also releases it. The caller hands its reference over and
        // must not use it afterwards.
        release(node);
        return result;
    }

    const MathInputInterface& items = table<MathInputInterface>();
    std::string symbols;  ///< of the formula read last: "=01 x2 "
    const Reference input = create(type::mathInput);
    const Reference recognizer = create(type::mathRecognizer);
    const Reference alphabet = loadResource("math-ak");
    const Reference grammar = loadResource("math-grm");
};

/// A text with the size and place of its letters.
PenInk written(const std::string& text, float x, float baseline, float xHeight = 20) {
    // Each call has a writer of its own, so x and baseline are absolute and pieces can be placed
    // in any order. y grows downwards: a numerator has a smaller baseline than its bar.
    return Writer({.alphabet = "math-ak", .x = x, .baseline = baseline, .xHeight = xHeight})
        .write(text);
}

/// A straight line, or a root sign with a roof of any length.
PenInk drawn(const std::vector<float>& coordinates) {
    // The coordinates are x and y in turn, and straight lines join the points into one stroke.
    return {Writer().draw(coordinates)};
}

}  // namespace

TEST_F(MathRecognition, ReadsRows) {
    // Symbols in a row are joined by the plain rules alone, so the text read equals the text
    // written.
    for (const char* formula : {"12+3=", "x-4×y÷2=0.5", "1,5/i", "+-×÷=/π.,", "0123456789",
                                "ABCDEFGHIJKLMNOPQRSTUVWXYZ", "abcdefghijklmnopqrstuvwxyz"})
        EXPECT_EQ(read(written(formula, 50, 100)), formula);
}

TEST_F(MathRecognition, ReadsWhatStandsAboveBelowAndAround) {
    const PenInk bar = drawn({50, 100, 150, 101});
    // A hook, the way down to 65,104, up to 80,55, and the roof to x = 220. Ink at x 90 stands
    // under it, "+2" at 230 is outside, and a small 3 at 55,72 sits in the crook as the index.
    const PenInk root = drawn({50, 85, 58, 80, 65, 104, 80, 55, 220, 55});
    // Place and size decide the rule. Beside an x of height 20 on baseline 100, a 12 high "23" on
    // baseline 78 is a superscript, and a "1" on 112 a subscript. Brackets become a fence in
    // pairs; the one in "(1+2" has no partner and stays a character.
    const struct {
        const char* formula;
        std::vector<PenInk> ink;
    } cases[] = {
        {"fraction(-,1+2,x)", {written("1+2", 60, 90), bar, written("x", 90, 130)}},
        {"3-fraction(-,1,2)=",
         {written("3-", 0, 110), written("1", 90, 90), bar, written("2", 90, 140),
          written("=", 160, 110)}},
        {"overscript(-,1)", {written("1", 90, 90), bar}},
        {"underscript(-,2)", {bar, written("2", 90, 140)}},
        {"sqrt(√,x-1)+2", {root, written("x-1", 90, 100), written("+2", 230, 100)}},
        {"presuperscript(sqrt(√,8),3)", {written("3", 55, 72, 8), root, written("8", 100, 100)}},
        {"superscript(x,23)-1",
         {written("x", 50, 100), written("23", 80, 78, 12), written("-1", 110, 100)}},
        {"subscript(x,1)+y",
         {written("x", 50, 100), written("1", 80, 112, 12), written("+y", 95, 100)}},
        {"subsuperscript(a,1,n)",
         {written("a", 50, 100), written("1", 80, 112, 12), written("n", 80, 78, 12)}},
        {"superscript(fence(fence(1+x,(,))-2,(,)),n)",
         {written("((1+x)-2)", 50, 100), written("n", 265, 68, 12)}},
        {"superscript(2,fence(n+1,(,)))", {written("2", 50, 100), written("(n+1)", 75, 75, 12)}},
        {"(1+2", {written("(1+2", 50, 100)}},
        {"1.5", {written("1", 50, 100), drawn({65, 100, 66, 100}), written("5", 70, 100)}},
        {"underoverscript(S,i=1,n)x",
         {written("S", 50, 100, 30), written("i=1", 48, 130, 12), written("n", 60, 45, 12),
          written("x", 90, 95)}},
    };
    for (const auto& c : cases) {
        PenInk all;
        for (const PenInk& ink : c.ink)
            all.insert(all.end(), ink.begin(), ink.end());
        EXPECT_EQ(read(all), c.formula);
    }
}

TEST_F(MathRecognition, ReadsAgainWhatGrows) {
    add(written("2", 80, 100));
    add(drawn({50, 94, 70, 94}));
    EXPECT_EQ(read(), "-2");
    addCharacter("7", {20, 70, 36, 100});
    EXPECT_EQ(read(), "7-2");
    add(drawn({50, 86, 70, 86}));
    EXPECT_EQ(read(), "7=2");
    EXPECT_EQ(symbols, "72 =13 20 ");
    items.clear(engine, input);
    EXPECT_EQ(items.hasResult(engine, input), 0);
}

TEST_F(MathRecognition, TellsWhatItLacks) {
    EXPECT_EQ(read(), "") << "no items";
    float x = 0, y = 0;
    EXPECT_FALSE(items.addStroke(engine, input, &x, 4, &y, 4, 0));
    add(written("1", 50, 100));
    const auto& attachment = table<AttachmentInterface>();
    const struct {
        Reference resource;
        int32_t error;
    } cases[] = {{alphabet, error::missingMathAlphabetKnowledge},
                 {grammar, error::missingMathGrammar}};
    // Reading first gives a result for the failing run to discard. Attaching the resource again
    // leaves the next case with one thing missing, not two.
    for (const auto& c : cases) {
        EXPECT_EQ(read(), "1");
        attachment.detach(engine, recognizer, c.resource);
        EXPECT_FALSE(run());
        EXPECT_EQ(error(), c.error);
        EXPECT_EQ(items.hasResult(engine, input), 0);
        attachment.attach(engine, recognizer, c.resource);
    }
    EXPECT_FALSE(run([](uint32_t done, uint32_t, void*) { return done < 50; }));
    EXPECT_EQ(error(), error::canceled);
    EXPECT_EQ(items.hasResult(engine, input), 0);
}

TEST_F(MathRecognition, UsesOnlyTheRulesOfTheGrammar) {
    // Static, because the loading callback below has no captures and so can't reach a local
    // variable; without captures it converts to a plain function pointer.
    static const char* rest;
    const auto& attachment = table<AttachmentInterface>();
    attachment.detach(engine, recognizer, grammar);
    add(written("x", 50, 100));
    add(written("2", 80, 78, 12));
    // The raised 2 would be a superscript under the full grammar. With the pair rule alone it is
    // joined to "x2"; with identity alone nothing can join two symbols, so the run succeeds
    // without a result.
    const struct {
        const char* grammar;
        const char* formula;
    } cases[] = {{"KELRES 1 5002 small\nR horizontal\\u{20}pair\nEND\n", "x2"},
                 {"KELRES 1 5002 tiny\nR identity\nEND\n", ""}};
    for (const auto& c : cases) {
        rest = c.grammar;
        const Reference small = kx.kxLoadObject(
            engine,
            [](void* buffer, size_t size, void*) {
                // Hands out at most `size` characters and moves `rest` on by as many, so the next
                // call continues there. At the end of the text the count is 0.
                const size_t count = std::string_view(rest).copy(static_cast<char*>(buffer), size);
                rest += count;
                return count;
            },
            nullptr);
        EXPECT_TRUE(attachment.attach(engine, recognizer, small));
        EXPECT_EQ(read(), c.formula);
        // Detached before the next round, so that each case runs with its own grammar alone.
        attachment.detach(engine, recognizer, small);
        release(small);
    }
}
