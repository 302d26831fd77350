/*
 * Runs an input method against an application that acts at random, while the worker's tasks are
 * handled one at a time on the test's own thread, so that the seed drives the interleaving.
 * Application plays the user, the listener and the source of the recogniser's script. Its write()
 * mixes its own actions with worker steps, and callbacks reached during a step may act as well.
 * Strokes and flow markers are booked by number as they are made. At the end of a page
 * comeToRest() has to drain the worker before checkInk() compares the books with the field.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <utility>

#include "im/inputmethodthread.h"
#include "support/inkbuilders.h"
#include "support/scriptedinputmethod.h"

namespace {

using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InputMethodThread;
using kx::UpdateRequest;
using support::Script;

/// The worker's loop step by step, on the thread of the test.
struct Steps : InputMethodThread {
    // Naming the members through Steps gives access to protected ones, yet the pointers belong to
    // InputMethodThread, so they apply to a worker that is not a Steps.
    static bool hasWork(InputMethodThread& worker) { return (worker.*&Steps::hasTask)(); }
    static void work(InputMethodThread& worker) { (worker.*&Steps::handleTask)(); }
    static bool timerRuns(InputMethodThread& worker) { return worker.*&Steps::waitMs != 0; }
    static void fireTimer(InputMethodThread& worker) { (worker.*&Steps::postTimeout)(); }
    static void stop(InputMethodThread& worker) { (worker.*&Steps::postStop)(); }
};

/// Its worker has no thread.
class SteppedDriver : public support::ScriptedDriver {
public:
    using ScriptedDriver::ScriptedDriver;

    // The base call comes first because the new worker takes the oracle and the recognizer that
    // the driver holds afterwards. Nothing here starts a thread, so tasks wait for Steps.
    void setConfig(const kx::InputMethodConfig& newConfig) override {
        ScriptedDriver::setConfig(newConfig);
        thread = std::make_unique<InputMethodThread>(name, oracle.get(), recognizer.get());
        lastUpdateWasIdle = true;
    }
    void sequencerUpdate(bool idle) override {
        lastUpdateWasIdle = idle;
        ScriptedDriver::sequencerUpdate(idle);
    }
    // Checks the last report as well as the present state: a driver that is idle but last
    // announced itself busy is not at rest.
    bool isAtRest() {
        UpdateRequest request;
        request.type = UpdateRequest::FieldGet;
        return sequencerRequest(&request) && request.idle && lastUpdateWasIdle;
    }
    InputMethodThread& worker() { return *thread; }

private:
    bool lastUpdateWasIdle = true;
};

/// Every item of a page has a number, which its ink tells.
int numberOf(const InkItem& item) {
    // liftPen() and newStroke() put the number into the first x; scrolled() shifts only y, so the
    // number survives.
    return static_cast<int>(item.path().elementAt(0).x());
}

std::set<int> numbersOf(const nivu::List<InkItem>& items) {
    std::set<int> numbers;
    for (const InkItem& item : items)
        numbers.insert(numberOf(item));
    return numbers;
}

/// An application that does anything at any time, and keeps the books.
class Application : public kx::InputMethodListener {
public:
    explicit Application(unsigned int seed) : random(seed), inputMethod(script()) {
        inputMethod.setListener(this);
        restart();
    }

    void takeNewPage() {
        inputMethod.setField(InkField());
        forget();
        busy = true;
    }

    void write(int actions) {
        for (int i = 0; i < actions; ++i) {
            if (stopped)
                restart();
            if (chance(50))
                act();
            else
                work();
        }
        if (stopped)
            restart();
    }

    /// Lifts the pen and lets the worker finish; false when it does not.
    bool comeToRest() {
        // From here on act() returns at once, so callbacks add no new work while the queue drains.
        busy = false;
        if (penIsDown)
            liftPen();
        // The bound turns a worker that keeps finding work for itself into a failure instead of an
        // endless loop.
        for (int steps = 0; steps < 1000; ++steps)
            if (!work())
                return inputMethod.driver().isAtRest();
        return false;
    }

    void checkInk() {
        const InkField field = inputMethod.field();
        EXPECT_TRUE(field.pendingStrokes().isEmpty());
        std::map<int, int> found;
        for (const InkItem& item : field.items())
            ++found[numberOf(item)];
        // With strokes 1 to 3 written, 2 used by a gesture and 3 replaced, the field must hold 1
        // once and 2 not at all, while 3 may be there once or be gone. A replaced stroke is judged
        // loosely even if it was also used, since an older field may bring it back.
        for (int number : written) {
            if (replaced.contains(number))
                EXPECT_LE(found[number], 1) << "stroke " << number;
            else
                EXPECT_EQ(found[number], used.contains(number) ? 0 : 1) << "stroke " << number;
        }
        for (const auto& [marker, times] : markers)
            EXPECT_EQ(times, 1) << "flow marker " << marker;
    }

    void eraseGesture(kx::InputMethod* method, const InkRange& range) override {
        used.merge(numbersOf(inputMethod.driver().usedStrokes()));
        act();
        // The field is read after act() and directly before the default handling, so the books
        // match what that handling finds. A word that the range merely touches counts as used with
        // its whole ink.
        for (const kx::Segment& word : inputMethod.field().segments())
            if (word.inkRange().intersects(range))
                used.merge(numbersOf(word.items()));
        InputMethodListener::eraseGesture(method, range);
        act();
    }
    void update(kx::InputMethod*) override { act(); }
    void flowSync(kx::InputMethod*, int marker) override {
        ++markers[marker];
        act();
    }

private:
    bool chance(unsigned int percent) { return random() % 100 < percent; }

    Script script() {
        return {[this](const InkField& field, bool resumed) { return decide(field, resumed); },
                [this] { act(); }};
    }

    Script::Decision decide(const InkField& field, bool resumed) {
        Script::Decision decision;
        const int pending = field.pendingStrokes().size();
        EXPECT_TRUE(std::ranges::is_sorted(field.pendingStrokes(), {}, &InkItem::timeStamp));
        // Returning here also keeps the modulo below from dividing by zero.
        if (pending == 0) {
            decision.retagMs = chance(30) ? 10 : 0;
            return decision;
        }
        // A first decision waits in 30% of cases and erases in 21% (30% of the remaining 70). A
        // resumed one cannot wait again, so waiting comes to an end.
        if (!resumed && chance(30))
            decision.kind = Script::Decision::Wait;
        else if (chance(30))
            decision.kind = Script::Decision::Erase;
        decision.strokes = 1 + static_cast<int>(random() % pending);
        // Words that begin with a stroke from put() are spared; each other word has a chance of
        // one in ten.
        for (const kx::Segment& word : field.segments())
            if (!puts.contains(numberOf(word.items().first())) && chance(10))
                decision.erased.append(word.inkRange());
        return decision;
    }

    /// One step of the worker; false when it waits for nothing but new tasks.
    bool work() {
        InputMethodThread& worker = inputMethod.driver().worker();
        // The timer fires only when no task is left, and the task it posts is then handled in the
        // same step.
        if (!Steps::hasWork(worker)) {
            if (!Steps::timerRuns(worker))
                return false;
            Steps::fireTimer(worker);
        }
        Steps::work(worker);
        return true;
    }

    // Called from write() and from the callbacks. It acts in 40% of calls; a stop needs case 14
    // and then 5%, which is about one call in 750.
    void act() {
        if (!busy || stopped || chance(60))
            return;
        switch (random() % 15) {
            case 0:
            case 1:
            case 2:
                return penIsDown ? liftPen() : lowerPen();
            case 3:
                return penIsDown ? abortStroke() : lowerPen();
            case 4:
            case 5:
            case 6:
                return addStrokes(static_cast<int>(random() % 3));
            case 7:
                // The entry exists before the marker is set, so a marker that is never reported
                // stays at 0 and fails the check.
                markers[next] = 0;
                return inputMethod.setFlowMarker(next++);
            case 8:
            case 9:
                return put(inputMethod.field());
            case 10:
                // Copied before put() makes its new stroke: with 1 and 2 written, these two may
                // vanish, but the new stroke 3 must stay.
                replaced = written;
                return put(InkField());
            case 11:
                return put(scrolled(inputMethod.field()));
            case 12:
                kept = inputMethod.field();
                return;
            case 13:
                // The kept field may lack later strokes and may bring back used ones, hence the
                // looser check. The exchange empties kept, so a field is put back once.
                replaced = written;
                return put(scrolled(std::exchange(kept, InkField())));
            default:
                if (chance(95))
                    return;
                // Whoever stops a worker waits for it to end and does nothing else meanwhile.
                Steps::stop(inputMethod.driver().worker());
                stopped = true;
        }
    }

    void lowerPen() {
        inputMethod.penDown();
        penIsDown = true;
    }

    void liftPen() {
        inputMethod.penMove({static_cast<float>(next), 0});
        inputMethod.penUp();
        written.insert(next++);
        penIsDown = false;
    }

    void abortStroke() {
        // The number is not used up and not booked. If the aborted ink stayed in the field, a next
        // stroke with the same number would be found twice.
        inputMethod.penMove({static_cast<float>(next), 0});
        inputMethod.penAbort();
        penIsDown = false;
    }

    InkItem newStroke() {
        written.insert(next);
        const float x = static_cast<float>(next++);
        return support::stroke({{x, 0}, {x, 10}}, nivu::TimeStamp().milliseconds());
    }

    void addStrokes(int count) {
        nivu::List<InkItem> strokes;
        for (int i = 0; i < count; ++i)
            strokes.append(newStroke());
        inputMethod.addStrokes(strokes);
        penIsDown = false;
    }

    InkField scrolled(const InkField& field) {
        nivu::Transform up;
        up.translate(0, chance(50) ? -80 : 0);
        return field.mapped(up);
    }

    void put(const InkField& field) {
        // Must precede newStroke(), which advances next: with next at 12, both this entry and the
        // stroke get 12.
        puts.insert(next);
        inputMethod.setField(support::withWord(field, newStroke(), "p"));
    }

    void restart() {
        inputMethod.setConfig(kx::InputMethodConfig());
        stopped = penIsDown = false;
        forget();
    }

    // The counter next and puts are left alone, so numbers stay unique across pages and restarts.
    void forget() {
        written.clear();
        used.clear();
        replaced.clear();
        markers.clear();
        kept = InkField();
    }

    std::mt19937 random;
    int next = 1;
    std::set<int> written;
    std::set<int> puts;      ///< written into a field that was put
    std::set<int> used;      ///< by gestures
    std::set<int> replaced;  ///< by a field without them
    std::map<int, int> markers;
    InkField kept;  ///< read at some time, to be put back later
    bool penIsDown = false;
    bool busy = true;
    bool stopped = false;
    // Declared last, so it is built after the books and the generator that its callbacks use, and
    // destroyed before them.
    support::ScriptedInputMethod<SteppedDriver> inputMethod;
};

// One application lives through the 60 pages of its seed, so state left by one page can disturb
// the next.
TEST(Interleavings, InputMethodComesToRestAndLosesNoStroke) {
    for (unsigned int seed = 1; seed <= 50; ++seed) {
        Application application(seed);
        for (int page = 1; page <= 60; ++page) {
            SCOPED_TRACE("seed " + std::to_string(seed) + ", page " + std::to_string(page));
            application.takeNewPage();
            application.write(60);
            ASSERT_TRUE(application.comeToRest());
            application.checkInk();
            // The checks in checkInk() do not end the test themselves; this stops at the first bad
            // page, which the trace names.
            ASSERT_FALSE(HasFailure());
        }
    }
}

}  // namespace
