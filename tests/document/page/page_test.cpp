/*
 * Exercises a single page: its first state, its layout, saving, the messages to listeners, undo
 * and redo, and the ink beneath it. The fixture makes a document with a page and puts a probe on
 * that page, so that tests change ink through the probe and check the effect through the page.
 * Results are compared as text, either the probe's description of the whole page or the messages a
 * listener has gathered, which take hands over and empties. Saves may end later than the call that
 * began them, so tests wait for them before they look at messages or files.
 */
#include "document/documenttest.h"
#include "document/page/pagemutex.h"
#include "document/storable/primitives.h"
#include "support/enginehook.h"

using namespace engineapi;
using namespace nivu;
using support::PageProbe;
using support::straightStroke;

namespace {

class Pages : public DocumentTest {
protected:
    // Runs before the members are destroyed, so a save that is still under way cannot report to a
    // listener that is gone.
    ~Pages() override { finishSaves(); }

    /// Without the saves that an undo begins.
    Texts changesIn(PageNotes& listener) {
        // The wait comes first, so that the message of such a save has arrived and can be taken
        // out; otherwise it could turn up in a later comparison.
        finishSaves();
        Texts texts = listener.take();
        std::erase(texts, "temp 1");
        return texts;
    }

    // The order matters: the page comes from the document and the probe from the page, and the
    // listener, declared first, is destroyed after them.
    PageNotes notes;
    Document document = withPages("a");
    Page page = document.page(0);
    PageProbe probe{page};
};

}  // namespace

TEST_F(Pages, ANewPageHasItsSizeDatesAndBackgroundAndNothingToUndo) {
    EXPECT_TRUE(page.width() == 210 && page.height() == 297);
    EXPECT_GT(page.creationDate(), 1e9);
    EXPECT_TRUE(page.modificationDate() == page.creationDate() &&
                page.readDate() == page.creationDate());
    // The sizes are hexadecimal floats, which are exact: 0x1.a4p+7 is 1.640625 times 128, or 210,
    // and 0x1.29p+8 is 1.16015625 times 256, or 297.
    EXPECT_EQ(probe.describe(),
              "\nDefault 4294967295 \nBackground 0 seyes 0x1.a4p+7 0x1.29p+8 application/json "
              "\norder tags ");
    EXPECT_FALSE(page.canUndo() || page.undo() || page.canRedo() || page.redo());
}

TEST_F(Pages, APatternReplacesThePatternAndNothingElse) {
    page.addListener(&notes);
    EXPECT_TRUE(page.setBackgroundImage(2, 4, nullptr));
    // The next call replaces this pattern, so the text below has no 8 in it, just the image of 2
    // by 4 and the pattern of 1 by 1.
    EXPECT_TRUE(probe.part().setLinePattern(8, 8, LinePattern(LinePattern::Todo)));
    EXPECT_TRUE(probe.part().setLinePattern(1, 1, LinePattern(LinePattern::None)));
    page.setWidth(5);
    EXPECT_TRUE(page.setBackgroundColor(Color(7)));
    // A page that has its layout ignores this: the colour stays 7 and no size of 9 appears.
    page.initializeLayout(9, 9, LinePattern(LinePattern::Todo), Color::Red);
    probe.erase(probe.selectAll());
    EXPECT_EQ(probe.describe(),
              "\nDefault 7 \nBackground 0 seyes 0x1p+1 0x1p+2 - seyes 0x1p+0 0x1p+0 "
              "application/json \norder tags ");
    EXPECT_EQ(notes.take(), Texts(2, "modified 0 0 5 0 ids 0"));
    EXPECT_FALSE(page.canUndo());
}

TEST_F(Pages, OnAnUnboundHandleEveryOperationGivesNothing) {
    // Unbound by default, by an index past the end and by a negative one.
    for (Page unbound : {Page(), document.page(99), document.page(-1)}) {
        unbound.addListener(&notes);
        Metadata value(1.0);
        Map<String, Metadata*> all;
        unbound.getAllMetadata(all);
        unbound.initializeLayout(1, 1, LinePattern(LinePattern::None), Color::Red);
        // The chain goes on only while the results are false, so when it passes, each of the
        // operations has been called.
        EXPECT_FALSE(
            unbound.setWidth(1) || unbound.setReadDate(1) ||
            unbound.setMetadataValueForKey(value, "a") || unbound.getMetadataForKey(value, "a") ||
            unbound.setBackgroundColor(Color::Red) || unbound.setBackgroundImage(1, 1, nullptr) ||
            unbound.save() || unbound.saveToTemp() || unbound.canUndo() || unbound.undo() ||
            unbound.redo() || PageMutex(unbound).locked());
        EXPECT_TRUE(unbound.width() == 0 && unbound.creationDate() == 0 &&
                    unbound.strokeCount() == 0 && all.isEmpty());
        EXPECT_EQ(unbound.addObject("a", "b"), "");
        EXPECT_TRUE(unbound.close());
        unbound.removeListener(&notes);
    }
    EXPECT_EQ(notes.take(), Texts{});
}

TEST_F(Pages, ARemovedPageCanBeReadAndLockedButNotChanged) {
    probe.write(straightStroke({0, 0}, {1, 1}));
    document.removeFirstPage();
    // Locking twice must not block the same thread. Both locks last to the end of the test, so the
    // refusals below happen on a locked page.
    const PageMutex outer(page), inner(page);
    EXPECT_TRUE(outer.locked() && inner.locked());
    EXPECT_EQ(probe.walk().size(), 1u);
    EXPECT_EQ(probe.write(straightStroke({0, 0}, {1, 1})), -1);
    EXPECT_FALSE(page.setWidth(1) || page.save() || page.undo() || probe.erase(probe.selectAll()));
}

TEST_F(Pages, ASavedPageHasItsNewDateInTheFileToo) {
    page.addListener(&notes);
    // A directory in the place of the file lets the save begin but not succeed: the call returns
    // true, and the failure arrives later as "saved 0".
    std::filesystem::create_directory(folder / "a");
    EXPECT_TRUE(page.save());
    finishSaves();
    std::filesystem::remove(folder / "a");
    // An old date shows that saving sets a new one, which the handle and the file must then share.
    page.setModificationDate(1);
    EXPECT_TRUE(page.save());
    finishSaves();
    EXPECT_GT(page.modificationDate(), 1e9);
    EXPECT_EQ(loaded("a").page(0).modificationDate(), page.modificationDate());
    EXPECT_FALSE(document.isModified());
    EXPECT_TRUE(page.saveToTemp());
    finishSaves();
    EXPECT_EQ(notes.take(), (Texts{"saved 0", "saved 1", "temp 1"}));
}

TEST_F(Pages, PointsAreCopiedAsFarAsTheStrokeGoes) {
    probe.write(straightStroke({1, 2}, {3, 4}));
    EXPECT_FALSE(probe.part().strokeAt(1));
    const Object stroke(engine, probe.part().strokeAt(0));
    _kxPoint points[3] = {};
    // The count of 1000 is more than the array has room for, so copying has to end with the two
    // points of the stroke; the third stays zero.
    probe.part().pointsForStroke(stroke.get(), 1000, points);
    EXPECT_TRUE(points[1].x == 3 && points[1].y == 4 && points[2].x == 0);
}

TEST_F(Pages, ADeletionAndItsUndoReachTheListenersOfEveryHandle) {
    Page other = document.page(0);
    PageNotes otherNotes;
    page.addListener(&notes);
    other.addListener(&otherNotes);
    probe.part().setInk(probe.ink.get());  // delivered twice, heard once
    const long id = probe.write(straightStroke({1, 8}, {5, 2}, 45));
    probe.write(LinePrimitive(10, 10, false, 20, 30, false));
    EXPECT_TRUE(probe.erase(probe.selectId(999)));
    EXPECT_EQ(notes.take(), Texts{});

    probe.erase(probe.selectId(id));
    // The first undo brings the stroke back, the second, through the other handle, takes the line
    // away, and the redo restores it. With the deletion before them this gives two messages for
    // the stroke and two for the line.
    EXPECT_TRUE(page.undo() && other.undo() && page.redo());
    const std::string stroke = "modified 1 2 5 8 ids 0", line = "modified 10 10 20 30 ids 0";
    EXPECT_EQ(changesIn(notes), (Texts{stroke, stroke, line, line}));
    EXPECT_EQ(changesIn(otherNotes), (Texts{stroke, stroke, line, line}));

    support::EngineHook hook;
    // Points reported as not in place have to be read another way, and the box must come out the
    // same.
    hook.operations<StrokeInterface>(engine).isInPlace = [](Reference, Reference) { return 0; };
    probe.erase(probe.selectId(id));
    EXPECT_EQ(notes.take(), Texts{stroke}) << "read in chunks";
}

TEST_F(Pages, EachOutcomeOfTheEngineReachesItsOwnCallback) {
    // Static, because the replacement is a plain function pointer and its lambda cannot capture.
    static _kxDocumentAsyncCommand reported;
    support::EngineHook hook;
    hook.operations<PageInterface>(probe.engine).save = [](Reference engine, Reference,
                                                           kxCompletionCallback* done, void* user) {
        // Completes before save returns, so no wait is needed, and with a command other than the
        // one called, which shows that the command picks the callback.
        done(engine, reported, true, nullptr, user);
        return true;
    };
    page.addListener(&notes);
    const struct {
        _kxDocumentAsyncCommand command;
        Texts heard;
    } cases[] = {{_kxDocumentAsyncCommand::saveAs, {"savedAs 1"}},
                 {_kxDocumentAsyncCommand::discardChanges, {"discarded 1"}},
                 {_kxDocumentAsyncCommand::close, {}}};
    for (const auto& c : cases) {
        reported = c.command;
        page.save();
        EXPECT_EQ(notes.take(), c.heard);
    }
}

TEST_F(Pages, AListenerThatAnotherHasJustRemovedIsNotCalled) {
    PageNotes other;
    // Whichever listener is called first removes the other. The test sums the messages because it
    // does not rely on the order.
    notes.afterEach = [&] { page.removeListener(&other); };
    other.afterEach = [&] { page.removeListener(&notes); };
    page.addListener(&notes);
    page.addListener(&other);
    page.setBackgroundColor(Color::Red);
    EXPECT_EQ(notes.take().size() + other.take().size(), 1u);
}

TEST_F(Pages, ChangeSetsAreSilentAndTagUpdatesOnlyHeardUntilInkIsAdded) {
    page.addListener(&notes);
    EXPECT_TRUE(probe.setLabel(probe.addTag("ItemID"), "A"));
    // A tag has no area, so the box is still empty: its minimum is the largest float and its
    // maximum the most negative one.
    EXPECT_EQ(notes.take(),
              Texts{"modified 3.40282e+38 3.40282e+38 -3.40282e+38 -3.40282e+38 ids 1"});
    EXPECT_TRUE(probe.setLabel(probe.write(straightStroke({0, 0}, {1, 1})), "B"));
    probe.startChangeSet();
    probe.erase(probe.selectAll());
    probe.endChangeSet();
    EXPECT_EQ(notes.take(), Texts{});
    // The set was silent while it was made, but undoing it is heard, with the box of the stroke
    // that returns.
    page.undo();
    EXPECT_EQ(changesIn(notes), Texts{"modified 0 0 1 1 ids 0"});
}

TEST_F(Pages, UndoAndRedoRestoreItemsOrderTagsAndLayout) {
    const LinePrimitive line(0, 0, false, 9, 9, false);
    const PointPrimitive point(4, 4);
    std::vector<PageProbe::Written> items = {{&point, -1, true}, {&line}};
    // Made before the first state is taken, so that the layers cannot show up as a difference
    // later.
    for (const char* layer : {"Constraints", "Content"})
        Object(engine, PagePrivate::getOrCreateLayer(engine, probe.layout.get(), layer));
    const auto writeWithNewPen = [&] {
        probe.changePen();
        probe.write(line);
    };
    const std::function<void()> steps[] = {
        writeWithNewPen,
        writeWithNewPen,
        [&] { probe.write(point); },
        [&] { probe.erase(probe.selectId(probe.ids()[0])); },
        [&] { probe.rewrite(items); },
        [&] {
            probe.startChangeSet();
            probe.rewrite(items);
            probe.setLabel(items[1].id, "A");
            // An open change set blocks undo until it ends.
            EXPECT_FALSE(page.canUndo() || page.undo());
            probe.endChangeSet();
        },
        [&] { probe.erase(probe.selectAll()); },
    };
    // states[i] is the page after i steps, so seven steps give eight states. Undoing step i must
    // lead to states[i - 1] and redoing it to states[i], which also shows that each step is undone
    // as one.
    Texts states = {probe.describe()};
    for (const auto& step : steps) {
        step();
        states.push_back(probe.describe());
        probe.startChangeSet();  // changes nothing, and is no step
        probe.addTag("Constraint");
        probe.endChangeSet();
    }
    EXPECT_EQ(states.back(), states.front()) << "no tag and no layout item is left behind";
    for (size_t i = states.size() - 1; i > 0; --i) {
        EXPECT_TRUE(page.undo());
        EXPECT_EQ(probe.describe(), states[i - 1]) << "undone " << i;
    }
    EXPECT_FALSE(page.canUndo());
    for (size_t i = 1; i < states.size(); ++i) {
        EXPECT_TRUE(page.redo());
        EXPECT_EQ(probe.describe(), states[i]) << "redone " << i;
    }
    EXPECT_FALSE(page.canRedo());
    page.undo();
    // A new change after an undo drops what could have been redone.
    probe.write(point);
    EXPECT_FALSE(page.canRedo());
    EXPECT_FALSE(probe.endChangeSet());
}

TEST_F(Pages, RewritesKeepIdsAndLabelsAndLetNothingGrow) {
    const LinePrimitive line(0, 0, false, 9, 9, false);
    // An id of -1 asks for a new one. The rewrites share this vector, so later ones use the ids
    // that the first has filled in.
    std::vector<PageProbe::Written> items = {{&line, -1, true}, {&line}};
    const auto sizesAfter = [&](int rewrites) {
        while (rewrites-- > 0)
            probe.rewrite(items);
        document.save(false);
        return std::pair(bytesOf("a").size(), EngineFactory::getUserObjCount());
    };
    probe.rewrite(items);
    const Ids ids = probe.ids();
    probe.setLabel(ids[1], "AB");
    // The first 200 rewrites set the measure; 100 more must change neither the size of the file
    // nor the number of user objects.
    const auto before = sizesAfter(200);
    EXPECT_EQ(sizesAfter(100), before);
    EXPECT_EQ(probe.ids(), ids);
    EXPECT_EQ(probe.label(ids[1]), "AB");
    const auto drawn = probe.walk();
    ASSERT_EQ(drawn.size(), 2u);
    EXPECT_TRUE(drawn[0].layer == "Constraints" && drawn[0].constraint &&
                drawn[1].layer == "Content" && !drawn[1].constraint);
}

TEST_F(Pages, InkTakesAnItemOnceAndOnlyUnderItsOwnTags) {
    const PointPrimitive point(1, 1);
    const long id = probe.write(point);
    // The id accepts a second item, but a third gets a new and higher id.
    EXPECT_EQ(probe.write(point, id), id);
    EXPECT_GT(probe.write(point, id), id) << "an id takes two";
    EXPECT_EQ(probe.tagIds("pen").size(), 1u);

    const std::string before = probe.describe();
    const Object known(engine, probe.part().strokeAt(0));
    const Object fresh(engine, PointPrimitivePrivate(2, 2, -1).createEngineInkStroke(engine));
    // The first tag is valid, so the known stroke is refused for being in the ink already, and the
    // fresh one for the 999 alone. It must not be left half added, hence the id of -1 and the
    // unchanged description.
    const int64_t tags[] = {id, 999};
    EXPECT_FALSE(call<&InkInterface::addItem>(engine, probe.ink.get(), known.get(), tags, 1));
    EXPECT_FALSE(call<&InkInterface::addItem>(engine, probe.ink.get(), fresh.get(), tags, 2));
    EXPECT_EQ(IInkStorablePrivate::inkItemID(engine, probe.ink.get(), fresh.get()), -1);
    EXPECT_FALSE(probe.erase(PageProbe(withPages("b").page(0)).selectAll()));
    EXPECT_EQ(probe.describe(), before);
}
