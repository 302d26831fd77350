/*
 * Checks the containers and values that share their data until one of them changes, along with the
 * cache, the list and the flags. Label is a small sample class that combines a shared payload with
 * a cached value, and several tests use it to see when a payload is copied. The tests at the end
 * repeat this on several threads at once, where copies of one value are read and changed without a
 * lock.
 */
#include <gtest/gtest.h>

#include <functional>
#include <thread>
#include <vector>

#include "core/cache.h"
#include "core/copyonwrite.h"
#include "core/flags.h"
#include "core/list.h"
#include "core/log.h"
#include "core/map.h"
#include "core/string.h"
#include "support/onthreads.h"

using nivu::Cache;
using nivu::List;
using nivu::Map;
using nivu::String;

namespace {

// The cached length travels with the text when the payload is copied, so it has to be cleared
// whenever the text changes.
struct LabelData {
    String text;
    Cache<int> length;
};

class Label : public nivu::CopyOnWriteData<LabelData> {
public:
    const String& text() const { return data->text; }
    int length() const {
        // Computed at the first reading, even through a const label, and kept until setText()
        // clears it.
        return data->length.get([this] { return data->text.length(); });
    }
    void setText(const String& text) {
        // Must come before the writes, or they would show in every label that shares the payload.
        // The cache is cleared afterwards, since a detached copy brings the old length along.
        detach();
        data->text = text;
        data->length.clear();
    }
    const LabelData* payload() const { return data.get(); }
};

TEST(CopyOnWriteData, CopiesOnlyWhatIsSharedWhenItChanges) {
    Label changed;
    const Label untouched;
    // Labels that were never changed share one empty payload, which the change below must leave
    // empty.
    EXPECT_TRUE(changed.sharesDataWith(untouched));
    changed.setText("a");
    EXPECT_EQ(untouched.text(), "");
    EXPECT_EQ(Label().text(), "");

    // The address tells whether a copy was made: a payload with a single owner is changed in place
    // and stays where it is.
    const LabelData* const ownedAlone = changed.payload();
    changed.setText("b");
    EXPECT_EQ(changed.payload(), ownedAlone);

    const Label copy = changed;
    EXPECT_EQ(copy.payload(), ownedAlone);
    changed.setText("c");
    EXPECT_EQ(copy.text(), "b");
}

TEST(Cache, IsComputedOnceAndCopiedWithItsPayload) {
    int computed = 0;
    const auto compute = [&computed] { return ++computed; };
    Cache<int> cache;
    EXPECT_EQ(cache.peek(), nullptr);
    EXPECT_EQ(cache.get(compute), 1);
    EXPECT_EQ(cache.get(compute), 1);
    // The copy takes the computed value with it, so clearing the original leaves the copy at 1
    // while the original computes 2.
    Cache<int> copy = cache;
    cache.clear();
    EXPECT_EQ(copy.get(compute), 1);
    EXPECT_EQ(cache.get(compute), 2);
    copy = Cache<int>();
    EXPECT_EQ(copy.peek(), nullptr);
}

// Inserting a key again adds a second entry behind the first, and value() keeps returning the
// older one. remove() takes away just the first match: from a=1, b=2, a=3 it leaves b=2, a=3.
TEST(Map, KeepsEveryEntryAndFindsTheFirst) {
    Map<String, int> map;
    EXPECT_EQ(map.value("a"), 0);
    map.insert("a", 1);
    map.insert("b", 2);
    const Map<String, int> before = map;
    map.insert("a", 3);
    EXPECT_EQ(map.size(), 3);
    EXPECT_EQ(map.value("a"), 1);
    map.remove("a");
    map.remove("absent");
    EXPECT_EQ(map.value("a"), 3);
    EXPECT_EQ(map.keys(), (std::vector<String>{"b", "a"}));
    EXPECT_EQ(before.size(), 2);
    EXPECT_EQ(before.value("a"), 1);
    map.clear();
    EXPECT_FALSE(map.contains("b"));
}

// A count of -1 means everything to the end, while -2 gives nothing. A position of -1 is treated
// as 0, and a count that reaches past the end is cut.
TEST(List, Mid) {
    const List<int> list = {1, 2, 3};
    const struct {
        int position, count;
        List<int> expected;
    } cases[] = {{1, -1, {2, 3}}, {0, 2, {1, 2}}, {2, 9, {3}}, {3, 1, {}},
                 {9, -1, {}},     {0, 0, {}},     {0, -2, {}}, {-1, 1, {1}}};
    for (const auto& c : cases)
        EXPECT_EQ(list.mid(c.position, c.count), c.expected) << c.position << ", " << c.count;
}

// Insertion positions outside the list are moved to the nearer end, but removal outside it does
// nothing; 6 is the size here, one past the last index. Extending a list by itself must read the
// old elements while it grows.
TEST(List, InsertsRemovesAndExtendsWithinItsEnds) {
    List<int> list = {2};
    list.insert(-1, 1);
    list.insert(9, 3);
    list.extend(list);
    EXPECT_EQ(list, (List<int>{1, 2, 3, 1, 2, 3}));
    list.remove(6);
    list.remove(-1);
    list.remove(0);
    EXPECT_EQ(list, (List<int>{2, 3, 1, 2, 3}));
}

// Elements that compare equal keep their order: 12 stays before 11. A comparison that is always
// true puts each element before the earlier ones and so reverses the list; std::sort would not
// allow such a comparison.
TEST(List, SortsByInsertion) {
    const auto byTens = [](int a, int b) { return a / 10 < b / 10; };
    EXPECT_EQ((List<int>{21, 12, 20, 11, 5}.sort(byTens)), (List<int>{5, 12, 11, 21, 20}));
    const auto always = [](int, int) { return true; };
    EXPECT_EQ((List<int>{1, 2, 3}.sort(always)), (List<int>{3, 2, 1}));
}

TEST(Flags, AreASetOfBits) {
    enum Option { First = 0x1, Second = 0x2, Last = 0x80000000 };
    using Options = nivu::Flags<Option>;
    Options options = Options(First) | Last;
    EXPECT_EQ(options.word(), 0x80000001u);
    EXPECT_TRUE(options.has(Last));
    EXPECT_FALSE(options.has(Second));
    options.add(Second).remove(First);
    // Both sides are 0x80000002.
    EXPECT_EQ(options, ~Options(First) & Options(0x80000003u));
    EXPECT_TRUE(Options().isEmpty());
}

TEST(SharedValuesThreads, ChangeWithoutDisturbingOneAnother) {
    for (int round = 0; round < 40; ++round) {
        // The last thread to change its copy is the only owner left and changes it in place.
        const String text = String("shared").repeated(5);
        Map<int, String> map;
        map.insert(0, text);
        std::vector<String> texts(4, text + "!");
        // All four copies share their data with the original, so the inserts have to detach at the
        // same moment.
        std::vector<Map<int, String>> maps(4, map);
        support::onThreads([&](int thread) {
            texts[thread] += String::number(thread);
            maps[thread].insert(thread + 1, texts[thread]);
            EXPECT_EQ(texts[thread], text + "!" + String::number(thread));
            EXPECT_EQ(maps[thread].value(thread + 1), texts[thread]);
        });
        // The original must not have received any thread's entry.
        EXPECT_EQ(map.size(), 1);
    }
}

TEST(SharedValuesThreads, FirstReadingOfACacheMayHappenAnywhere) {
    for (int round = 0; round < 40; ++round) {
        Label label;
        label.setText("é");
        // Captured by value, yet the threads still share one payload whose cache is empty, so they
        // race to fill it.
        support::onThreads([label](int thread) {
            Label mine = label;
            if (thread % 2 == 1)
                mine.detach();  // copies the cache while others fill it
            EXPECT_EQ(mine.length(), 1);
        });
    }
}

// The type is local to this test, so nothing has made its empty payload before and the four
// threads compete to be first.
TEST(SharedValuesThreads, EmptyPayloadIsMadeOnce) {
    struct Unused {
        int value = 7;
    };
    std::vector<const Unused*> seen(4);
    support::onThreads([&](int thread) { seen[thread] = nivu::emptyPayload<Unused>().get(); });
    EXPECT_EQ(seen, std::vector<const Unused*>(4, seen[0]));
    EXPECT_EQ(seen[0]->value, 7);
}

}  // namespace
