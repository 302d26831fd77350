/*
 * Indexes ink and searches the index with word patterns and pairs of them. make runs a text input
 * through the indexer and keeps the resulting index in the fixture; find runs a finder with that
 * index and a query, and turns the hits into one string to compare. Queries are used up by find
 * and pair, so a caller that needs one twice has to acquire it again.
 */
#include <span>

#include "engine.h"
#include "support/memory.h"

using namespace engineapi;
using support::Memory;
using support::PenBox;
using support::PenInk;
using support::Writer;

namespace {

struct InkIndex : EngineTest {
    InkIndex() { EXPECT_TRUE(attachment.attach(engine, indexer, alphabet)); }
    ~InkIndex() override {
        for (const Reference object : {alphabet, indexer, index})
            release(object);
    }

    bool run(Reference target, kxProgressCallback* progress = nullptr) {
        return table<RunInterface>().run(engine, target, progress, nullptr);
    }

    /// Replaces the index by one of this ink, with known characters behind it when `known` gives
    /// readings for them.
    void make(const PenInk& ink, const std::vector<std::vector<std::string>>& known = {}) {
        const auto& operations = table<TextInputInterface>();
        const Reference input = create(type::textInput);
        EXPECT_TRUE(operations.startUnit(engine, input, unit::text));
        addInk(&TextInputInterface::addStroke, input, ink);
        float x = ink.empty() ? 0 : PenBox(ink).right + 60;
        for (const std::vector<std::string>& readings : known) {
            const Reference candidates = create(type::labeledCandidates);
            for (const std::string& reading : readings) {
                const _kxString label = kxText(reading);
                table<LabeledCandidatesInterface>().add(engine, candidates, nullptr, &label, 0.9F);
            }
            EXPECT_TRUE(operations.addCharacter(engine, input, candidates, x, 80, 15, 20));
            release(candidates);
            x += 20;
        }
        EXPECT_TRUE(operations.endUnit(engine, input, unit::text));
        EXPECT_TRUE(table<SourceInterface>().setSource(engine, indexer, input));
        EXPECT_TRUE(run(indexer)) << std::hex << error();
        release(index);
        index = table<IndexerInterface>().index(engine, indexer);
        // The input is emptied after the index has been taken, so later searches show that the
        // index stands without it.
        EXPECT_TRUE(operations.clear(engine, input, nullptr));
        release(input);
    }

    Reference word(const std::string& pattern) {
        const _kxString text = kxText(pattern);
        const _kxWordQueryInitializer initializer = {nullptr, &text, false, false, true};
        return kx.kxCreateObjectEx(engine, type::wordQuery, &initializer, sizeof initializer);
    }
    // Takes over both references and gives them up even when no pair comes of it, so the caller is
    // left with the returned one alone.
    Reference pair(Reference left, Reference right) {
        const _kxQueryPairInitializer initializer = {left, right};
        const Reference pair =
            kx.kxCreateObjectEx(engine, type::queryPair, &initializer, sizeof initializer);
        release(left);
        release(right);
        return pair;
    }

    /// Each hit as "label:first component-last component", one after the other.
    std::string find(Reference query) {
        const Reference finder = create(type::finder);
        EXPECT_TRUE(attachment.attach(engine, finder, index));
        EXPECT_TRUE(attachment.attach(engine, finder, query));
        // Gives up the caller's query once it is attached. The finder and the result are released
        // in the same way, each as soon as the next object has been taken from it.
        release(query);
        EXPECT_TRUE(run(finder)) << std::hex << error();
        const Reference result = table<FinderInterface>().result(engine, finder);
        release(finder);
        const Reference hit = table<SearchResultInterface>().occurrences(engine, result);
        release(result);
        const auto& hits = table<OccurrenceIteratorInterface>();
        std::string found;
        for (; !hits.isAtEnd(engine, hit); hits.next(engine, hit)) {
            found += found.empty() ? "" : " ";
            found += text([&](_kxString* s) { return hits.label(engine, hit, nullptr, s); });
            EXPECT_GT(hits.score(engine, hit), 0.5F) << found;
            EXPECT_LE(hits.score(engine, hit), 1) << found;
            // Room for four ranges; the call sets count to those it used. A hit of a pair has one
            // for each word, as in hello ace:0-4:5-7.
            _kxRangeElement elements[4];
            _kxInputRange range = {elements, 4};
            EXPECT_TRUE(hits.inputRange(engine, hit, &range));
            for (const _kxRangeElement& element : std::span(elements, range.count))
                found += ":" + std::to_string(element.firstComponent) + "-" +
                         std::to_string(element.lastComponent);
        }
        release(hit);
        return found;
    }
    std::string find(const std::string& pattern) { return find(word(pattern)); }

    const AttachmentInterface& attachment = table<AttachmentInterface>();
    const Reference alphabet = loadResource("en_US-ak-cur");
    const Reference indexer = create(type::indexer);
    Reference index = nullptr;
};

}  // namespace

TEST_F(InkIndex, FindsWordsInTheOrderOfWriting) {
    // Strokes:           0-4   5-7 8  9-11   12-14
    make(Writer().write("hello ace a hello\nace"));
    // A pattern is held against one word at a time and has to cover it: ce misses ace, *e finds
    // it, and *ace*ace* finds nothing although ace occurs twice.
    const struct {
        const char *pattern, *found;
    } cases[] = {
        {"*hello*", "hello:0-4 hello:9-13"},
        {"*ell*", "hello:0-4 hello:9-13"},
        {"*h*l*o*", "hello:0-4 hello:9-13"},
        {"ace", "ace:5-7 ace:14-16"},
        {"a", "a:8-8"},
        {"a*", "ace:5-7 a:8-8 ace:14-16"},
        {"*e", "ace:5-7 ace:14-16"},
        {"ce", ""},
        {"*ace*ace*", ""},
        {"*ink*", ""},
        {"ell*", ""},
        {"*", "hello:0-4 ace:5-7 a:8-8 hello:9-13 ace:14-16"},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(find(c.pattern), c.found) << c.pattern;
    // The words of a pair have to follow each other directly, also across a line break, and hits
    // do not overlap: in hello ace a hello ace, two stars give hello ace and a hello, and the last
    // ace stays alone.
    EXPECT_EQ(find(pair(word("*hello*"), word("*ace*"))), "hello ace:0-4:5-7 hello ace:9-13:14-16");
    EXPECT_EQ(find(pair(pair(word("a*"), word("a*")), word("h*"))), "ace a hello:5-7:8-8:9-13");
    EXPECT_EQ(find(pair(word("*"), word("*"))), "hello ace:0-4:5-7 a hello:8-8:9-13");
    EXPECT_EQ(find(pair(word("*ace*"), word("*hello*"))), "");
}

TEST_F(InkIndex, LooksAtAllReadingsButNotAtCaseAndAccents) {
    // Three characters, the first with two readings: bte is found through B, and no reading gives
    // ate. The label shows the readings as they were given, with their case and accents.
    make({}, {{"É", "B"}, {"T"}, {"é"}});
    for (const char* pattern : {"été", "ETE", "*Te\u0301*", "e*E"})
        EXPECT_EQ(find(pattern), "ÉTé:0-2") << pattern;
    EXPECT_EQ(find("bte"), "BTé:0-2");
    EXPECT_EQ(find("ate"), "");
}

TEST_F(InkIndex, IsStoredWhole) {
    // The readings include a backslash and a space, and a space also separates the fields of a
    // stored record.
    make(Writer().write("hello ink"), {{"\\", " "}, {"n"}});
    Memory stored;
    EXPECT_TRUE(kx.kxStoreObject(engine, index, Memory::write, &stored));
    const std::string found = find("*n*");
    release(index);
    index = kx.kxLoadObject(engine, Memory::read, &stored);
    ASSERT_TRUE(index);
    EXPECT_EQ(find("*n*"), found);
    for (size_t size = 0; size < stored.bytes.size(); ++size) {
        Memory cut = {stored.bytes.substr(0, size)};
        EXPECT_FALSE(kx.kxLoadObject(engine, Memory::read, &cut)) << size;
    }
}

TEST_F(InkIndex, HostileOnesAreRefused) {
    const auto load = [&](const std::string& records) {
        const size_t begin = 0;
        Memory memory = {"KELRES 1 9006 -\n" + records + "END\n", begin};
        return kx.kxLoadObject(engine, Memory::read, &memory);
    };
    for (const char* records :
         {"I 0 0 0 0 0 0\n", "C a 1\n", "W 1\n", "W\nI 0 0 0 0 0\n", "W\nI 0 0 0 0 0 0 0\n",
          "W\nI 0 0 0 0 0 40000\n", "W\nI -1 0 0 0 0 0\n", "W\nI 0 0 0 1 0 0\n",
          "W\nI 0 1 0 0 0 0\n", "W\nC a\n", "W\nC a inf\n", "Q\n"}) {
        EXPECT_FALSE(load(records)) << records;
        EXPECT_EQ(error(), error::prematureEndOfData) << records;
    }
    // These records are refused for a limit, not with the error of the malformed ones above.
    std::string everywhere = "W\n";
    for (int i = 0; i < 40; ++i)
        everywhere += "I 0 0 0 0 32767 0\n";
    EXPECT_FALSE(load(everywhere));
    EXPECT_EQ(error(), error::limitExceeded);
    index = load("W\nW\nC ink 1\nW\nC ink 1\nI 0 0 9 0 9 0\n");
    EXPECT_EQ(find("ink"), "ink:0-9") << "words without ink are nowhere";
}

TEST_F(InkIndex, TellsWhatIsMissing) {
    EXPECT_FALSE(run(indexer));
    EXPECT_EQ(error(), error::missingSource);
    EXPECT_FALSE(table<IndexerInterface>().index(engine, indexer));
    make({});
    EXPECT_EQ(find("*"), "") << "an empty index";
    make(Writer().write("ink"));
    const Reference finder = create(type::finder), query = word("*ink*");
    EXPECT_FALSE(run(finder));
    EXPECT_EQ(error(), error::missingIndex);
    EXPECT_TRUE(attachment.attach(engine, finder, index));
    EXPECT_FALSE(run(finder));
    EXPECT_EQ(error(), error::missingQuery);
    EXPECT_TRUE(attachment.attach(engine, finder, query));
    for (const uint32_t last : {0, 1, 100}) {
        // Static, because a lambda that becomes a function pointer cannot capture a local. With
        // stop at 0 the first report cancels; with 100 the run goes on until 100 is reported, and
        // has to end as canceled even then.
        static uint32_t stop;
        stop = last;
        EXPECT_FALSE(run(finder, [](uint32_t done, uint32_t, void*) { return done < stop; }));
        EXPECT_EQ(error(), error::canceled);
        EXPECT_FALSE(table<FinderInterface>().result(engine, finder));
    }
    EXPECT_TRUE(attachment.detach(engine, indexer, alphabet));
    EXPECT_FALSE(run(indexer));
    EXPECT_EQ(error(), error::missingAlphabetKnowledge);
    release(finder);
    release(query);
}

TEST_F(InkIndex, RefusesQueriesWithoutEnd) {
    Reference query = word("a");
    // Each round pairs the query with itself, so its words double: 2, 4, 8, up to 4096 after
    // twelve rounds. Creation has to refuse somewhere on the way, which ends the loop. The extra
    // reference is needed because pair releases both sides.
    for (int i = 0; i < 12 && query; ++i) {
        const Reference other = kx.kxAcquireObject(engine, query);
        query = pair(query, other);
    }
    EXPECT_FALSE(query);
}
