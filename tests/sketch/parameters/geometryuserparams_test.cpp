/*
 * Checks the data that geometry attaches to ink items: an item ID, further associated IDs, a
 * brush, a type and a split flag. The fixture builds such data and attaches it to a stroke
 * together with a listener, through which the item then derives, stores and rereads it. The tests
 * cover what each kind of copy keeps, how incomplete bytes are read and when two items may merge.
 * The last one changes the data on one thread while another reads it.
 */
#include "sketch/parameters/geometryuserparams.h"

#include <gtest/gtest.h>

#include <thread>

#include "ink/inkitem.h"

namespace geometry {
namespace {

using Params = GeometryUserParams;
using Ids = std::vector<long>;

class GeometryUserData : public testing::Test {
protected:
    /// With nothing left at its default.
    static nivu::SharedPtr<Params> written() {
        nivu::ParameterizedBrush brush(nivu::Brushes().getBrushes().at(3));
        brush.setBrushColor(nivu::Color::Orange);
        brush.setWidth(2.5f);
        const auto params = std::make_shared<Params>(brush, 5);
        // The ID 5 is already set, so adding 7 makes the associated list {5, 7}.
        params->associateToItemID(7);
        params->setType(Params::ConstraintItem);
        params->setSplited(true);
        return params;
    }

    // Null is allowed: the item then has only the listener, which is enough to read stored bytes
    // later.
    kx::InkItem itemWith(const nivu::SharedPtr<kx::InkItemUserParams>& params) {
        kx::InkItem item = kx::InkItem::createStroke(nivu::Path({{0, 0}, {5, 5}}));
        item.setUserParams(params, &listener);
        return item;
    }

    static const Params& paramsOf(const kx::InkItem& item) {
        // The cast to a reference throws std::bad_cast for data of another class, so a test cannot
        // go on with the wrong kind.
        return dynamic_cast<const Params&>(*item.userParams());
    }

    std::vector<char> bytesOf(const nivu::SharedPtr<kx::InkItemUserParams>& params) {
        return listener.fromUserParamsToBytes(kx::InkItem(), params);
    }

    // Items get its address. As a member of the fixture it outlives them, since they are local to
    // the tests.
    GeometryUserParamsListener listener;
};

TEST_F(GeometryUserData, FurtherPageObjectsAreAssociated) {
    Params params;
    params.associateToItemID(5);
    // The first ID becomes the item's own and is not counted as associated.
    EXPECT_EQ(params.associatedCount(), 0u);
    for (const long id : {7, 9, 7, 5})
        params.associateToItemID(id);
    EXPECT_EQ(params.getItemID(), 5);
    // The list starts with the own ID once a second one arrives: 7 gives {5, 7}, then 9 and 7 are
    // appended, repeats included. The final 5 is the own ID and adds nothing.
    EXPECT_EQ(params.getAssociated(), (Ids{5, 7, 9, 7}));
    // Clearing drops the own ID too, which is why 3 takes its place with an empty list.
    params.clearAssociated();
    params.associateToItemID(3);
    EXPECT_EQ(std::pair(params.getItemID(), params.getAssociated()), std::pair(3L, Ids()));
}

TEST_F(GeometryUserData, CopiesDerivedAndStoredOnesKeepBrushAndType) {
    const auto source = written();
    // Brush and type survive each way of copying and the split flag is reset each time, so only
    // the IDs are passed in.
    const auto expectCopy = [&](const Params& copy, long itemID, const Ids& associated) {
        EXPECT_EQ(copy.getItemID(), itemID);
        EXPECT_EQ(copy.getAssociated(), associated);
        EXPECT_TRUE(copy.getBrush() == source->getBrush());
        EXPECT_EQ(copy.type(), Params::ConstraintItem);
        EXPECT_FALSE(copy.getSplited());
    };
    expectCopy(Params(*source), 5, {5, 7});
    // Another ID replaces just the own one, whereas noItemID empties the associated list as well.
    expectCopy(Params(*source, 8L), 8, {5, 7});
    expectCopy(Params(*source, Params::noItemID), -1, {});
    // A null jobject selects a different constructor, which keeps the ID but not the associated
    // ones.
    expectCopy(Params(*source, jobject()), 5, {});
    expectCopy(paramsOf(itemWith(source).mapped(nivu::Transform(2, 2, 0, 0))), -1, {});
    kx::InkItem stored = itemWith(nullptr);
    // The bytes go into an item without data of its own, so what is read back can come only from
    // them.
    stored.setSerializedUserParams(itemWith(source).getSerializedUserParams());
    expectCopy(paramsOf(stored), -1, {});
}

TEST_F(GeometryUserData, WhatIsMissingForeignOrCutShortIsTheDefault) {
    const std::vector<char> standard = bytesOf(std::make_shared<Params>());
    ASSERT_EQ(standard.size(), 56u);
    // The literal contains zero bytes, so its length has to be given or the string would end at
    // the first of them.
    EXPECT_EQ(std::string(standard.data(), 8), std::string("\2\0\0\0\xA0\x20\xF0\xFF", 8));
    EXPECT_EQ(std::string(standard.data() + 20, 12), "dotsmall.png");
    const auto foreign = std::make_shared<kx::InkItemWidthColorUserParams>();
    EXPECT_EQ(bytesOf(nullptr), standard);
    EXPECT_EQ(bytesOf(foreign), standard);
    EXPECT_EQ(paramsOf(itemWith(foreign).mapped(nivu::Transform(2, 2, 0, 0))).type(),
              Params::NewItem);

    // Reads bytes and writes them again, so that one comparison covers all stored fields.
    const auto reread = [&](const std::vector<char>& bytes) {
        return bytesOf(listener.fromBytesToUserParams(kx::InkItem(), bytes));
    };
    const std::vector<char> whole = bytesOf(written());
    // Tries every shorter beginning, from no bytes to one byte too few. None may yield a partly
    // filled result.
    for (auto end = whole.begin(); end != whole.end(); ++end)
        EXPECT_EQ(reread({whole.begin(), end}), standard) << end - whole.begin();
    for (const int spoilt : {3, 19}) {  // the type, the length of the name
        std::vector<char> bytes = whole;
        // One bad byte discards the whole record, including the fields that are still readable.
        bytes[spoilt] = 0x7F;
        EXPECT_EQ(reread(bytes), standard);
    }
    std::vector<char> longer = whole;
    longer.push_back('x');
    // Bytes after the end of the record are ignored and not written again.
    EXPECT_EQ(reread(longer), whole);
}

TEST_F(GeometryUserData, OnlyItemsThatLookAlikeMerge) {
    const auto first = written();
    const auto mergedWith = [&](const nivu::SharedPtr<kx::InkItemUserParams>& second) {
        return listener.createMergedUserParams(itemWith(first), itemWith(second));
    };
    // Compares pointers: the merged item shares the first one's object and gets no copy. An empty
    // pointer means that the two may not merge.
    EXPECT_EQ(mergedWith(written()), first);
    EXPECT_FALSE(mergedWith(nullptr));
    EXPECT_FALSE(mergedWith(std::make_shared<kx::InkItemWidthColorUserParams>()));
    using Change = void (*)(Params&, nivu::ParameterizedBrush&);
    // Each case makes one difference. A width of 2.501 against 2.5 is already enough to prevent
    // merging.
    for (const Change change : std::initializer_list<Change>{
             [](Params&params, auto&) { params.setType(Params::ContentItem); },
             [](Params&, auto&brush) { brush.setWidth(2.501f); },
             [](Params&, auto&brush) { brush.setBrushColor(nivu::Color::Red); },
             [](Params&, auto&brush) { brush.configureBrush("QalamDash", 0); }}) {
        const auto second = written();
        nivu::ParameterizedBrush brush = second->getBrush();
        change(*second, brush);
        // The brush was changed in a copy, so it has to be set again. In the first case it is
        // unchanged and only the type differs.
        second->setBrush(brush);
        EXPECT_FALSE(mergedWith(second));
    }
}

using GeometryUserDataThreads = GeometryUserData;

TEST_F(GeometryUserDataThreads, AreChangedWhileAnotherThreadDerivesAndStoresThem) {
    const auto params = written();
    const kx::InkItem item = itemWith(params);
    // Copied before the thread starts, and only read afterwards by both threads.
    const nivu::ParameterizedBrush brushes[] = {params->getBrush(), nivu::ParameterizedBrush()};
    std::thread component([&] {
        for (int i = 0; i < 2000; ++i) {
            params->setBrush(brushes[i % 2]);
            params->associateToItemID(i);
            params->setSplited(i % 2);
            // Clearing every ninth round keeps the associated list from growing beyond nine
            // entries.
            if (i % 9 == 0)
                params->clearAssociated();
        }
    });
    for (int i = 0; i < 500; ++i) {
        // The brush is copied out before the temporary item, which owns the data, ends with this
        // statement.
        const nivu::ParameterizedBrush seen =
            paramsOf(item.mapped(nivu::Transform(2, 2, 0, 0))).getBrush();
        // Either brush is right, depending on timing, but a mixture of the two would mean that a
        // half-finished change was seen.
        EXPECT_TRUE(seen == brushes[0] || seen == brushes[1]);
        // Only a lower bound can be checked, as the bytes depend on the brush set at that moment.
        EXPECT_GE(item.getSerializedUserParams().size(), 56u);
    }
    // The thread uses locals by reference, and destroying it unjoined would end the program. The
    // loop above therefore uses EXPECT, which does not return early.
    component.join();
}

}  // namespace
}  // namespace geometry
