/*
 * Checks that input, recognition, callbacks and new configurations can overlap on several threads
 * without losing or doubling ink, and without a wait that hangs or ends too early. Scripts choose
 * how many strokes a recognition takes, or make it wait or find a gesture, while listeners and
 * drivers hold the worker at a chosen moment. The tests join their writers first, then wait, and
 * read the field last, since only then has everything sent been dealt with.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <random>
#include <thread>
#include <vector>

#include "im/cursive/cursiveinputmethod.h"
#include "im/isolated/isolatedinputmethod.h"
#include "support/inkbuilders.h"
#include "support/onthreads.h"
#include "support/scriptedinputmethod.h"

namespace {

using kx::InkField;
using kx::InkItem;
using support::Script;
using support::ScriptedInputMethod;

InkItem newStroke() {
    // Shared by the writing threads, hence atomic. Each stroke gets an x of its own, beginning
    // with 1, so two strokes do not coincide.
    static std::atomic<int> count = 0;
    const auto x = static_cast<float>(++count);
    return support::stroke({{x, 0}, {x, 10}});
}

/// Now and then waits, takes only some of the strokes, or finds a gesture.
std::function<Script::Decision(const InkField&, bool)> moody() {
    // The generator lives in the lambda and starts from a fixed seed, so the draws repeat from run
    // to run while the timing of the threads does not. It has no lock and relies on one call at a
    // time.
    return [random = std::mt19937(7)](const InkField& field, bool resumed) mutable {
        Script::Decision decision;
        const int pending = field.pendingStrokes().size();
        // Has to return before the modulo below, which would divide by zero with nothing pending.
        if (pending == 0) {
            decision.retagMs = random() % 4 == 0 ? 1 : 0;
            return decision;
        }
        // Takes at least one stroke and at most what is there: with 3 pending the remainder is 0
        // to 2, so 1 to 3 strokes.
        decision.strokes = 1 + static_cast<int>(random() % pending);
        // A resumed recognition may not wait again, so each wait is followed by progress and the
        // input method can become idle.
        if (!resumed && random() % 4 == 0)
            decision.kind = Script::Decision::Wait;
        else if (random() % 8 == 0)
            decision.kind = Script::Decision::Erase;
        return decision;
    };
}

class GestureCounter : public kx::InputMethodListener {
public:
    // Counts the strokes that the gesture used up and makes no edit, so no other ink disappears
    // and the sum in the test holds. The cast is valid only for listeners of a ScriptedInputMethod
    // with its default driver.
    void eraseGesture(kx::InputMethod* inputMethod, const kx::InkRange&) override {
        auto* scripted = static_cast<ScriptedInputMethod<>*>(inputMethod);
        usedStrokes += scripted->driver().usedStrokes().size();
    }
    void flowSync(kx::InputMethod*, int) override { ++markers; }

    std::atomic<int> usedStrokes = 0;
    std::atomic<int> markers = 0;
};

TEST(InputMethodThreads, NoStrokeIsLostWhileSeveralWriteAndWait) {
    constexpr int count = 300;
    // Declared before the input method, so it is destroyed after it and callbacks find it alive.
    GestureCounter listener;
    ScriptedInputMethod inputMethod(Script{moody()});
    inputMethod.setListener(&listener);
    inputMethod.setConfig(kx::InputMethodConfig());

    std::vector<std::thread> threads;
    for (int writer = 0; writer < 2; ++writer)
        threads.emplace_back([&] {
            for (int i = 0; i < count; ++i)
                inputMethod.addStroke(newStroke());
        });
    threads.emplace_back([&] {
        // The third writer uses the pen, with one point for each stroke, and sends a flow marker
        // after each. There is one such thread because the points of several pens would mix.
        for (int i = 0; i < count; ++i) {
            inputMethod.penDown();
            inputMethod.penMove({0, static_cast<float>(i)});
            inputMethod.penUp();
            inputMethod.setFlowMarker(i);
        }
    });
    for (int waiter = 0; waiter < 2; ++waiter)
        threads.emplace_back([&] {
            // Waits in the midst of the writing must return too, although new input keeps coming.
            for (int i = 0; i < 20; ++i) {
                inputMethod.waitReco();
                inputMethod.waitIdle();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    // Useful only after the joins: now no more input can come, and idle means that everything has
    // been handled.
    inputMethod.waitIdle();

    const InkField field = inputMethod.field();
    EXPECT_TRUE(field.pendingStrokes().isEmpty());
    // Two writers and the pen give 3 * 300 = 900 strokes, each either still in the field or used
    // up by a gesture. Flow markers are not in the sum; they have gone back to the listener, which
    // counts 300.
    EXPECT_EQ(field.items().size() + listener.usedStrokes, 3 * count);
    EXPECT_EQ(listener.markers, count);
}

TEST(InputMethodThreads, PensOnSeveralThreadsMixTheirPointsAndHarmNothing) {
    ScriptedInputMethod inputMethod;
    inputMethod.setConfig(kx::InputMethodConfig());
    // The pen is shared, so one thread may end a stroke that another has begun. The number of
    // strokes cannot be foretold and is not checked.
    support::onThreads([&](int thread) {
        for (int stroke = 0; stroke < 200; ++stroke) {
            inputMethod.penDown();
            for (int i = 0; i < 50; ++i)
                inputMethod.penMove({static_cast<float>(thread), static_cast<float>(stroke)});
            inputMethod.penUp();
        }
    });
    inputMethod.waitIdle();

    const nivu::List<InkItem> strokes = inputMethod.field().items();
    EXPECT_FALSE(strokes.isEmpty());
    // Each point must be one that was sent, with the thread number as x and the stroke number as
    // y. A torn or stale value would probably fall outside these ranges.
    for (const InkItem& stroke : strokes) {
        const nivu::Path path = stroke.path();
        for (const nivu::Point& point : path.points())
            ASSERT_TRUE(point.x() >= 0 && point.x() < 4 && point.y() >= 0 && point.y() < 200)
                << point;
    }
}

TEST(InputMethodThreads, FieldsPutAtAnyTimeReplaceWhatWasThere) {
    ScriptedInputMethod inputMethod(Script{moody()});
    inputMethod.setConfig(kx::InputMethodConfig());
    std::thread writer([&] {
        for (int i = 0; i < 500; ++i)
            inputMethod.addStroke(newStroke());
    });
    InkItem last;
    for (int i = 0; i < 200; ++i) {
        last = newStroke();
        // Each field holds one new stroke that is already the word "p". The writer keeps adding
        // strokes meanwhile, and they may join a field or be replaced with it.
        inputMethod.setField(support::withWord(InkField(), last, "p"));
    }
    writer.join();
    inputMethod.waitIdle();
    // Looks for the last field's stroke among the recognised ink. How many of the writer's strokes
    // remain depends on timing and is left open.
    EXPECT_TRUE(inputMethod.field().topLevelSegment().inkRange().contains(kx::InkRange(last)));
}

TEST(InputMethodThreads, AFieldPutWhileItsStrokesWaitLosesAndDoublesNone) {
    // The fixed times put the flow marker, at 1500, between the strokes at 1000 and 2000, so the
    // order can be checked later.
    const InkItem first = support::stroke({{0, 0}, {0, 10}}, 1000),
                  second = support::stroke({{5, 0}, {5, 10}}, 2000);
    nivu::Transform scrolled;
    scrolled.translate(30, -80);
    const struct {
        const char* name;
        size_t afterSteps;  ///< of the worker, since the field was read
        std::function<InkField(const InkField&)> change;
    } cases[] = {
        {"as it was", 0, [](const InkField& field) { return field; }},
        {"as it was, late", 1, [](const InkField& field) { return field; }},
        {"moved", 0, [&](const InkField& field) { return field.mapped(scrolled); }},
        {"moved, late", 1, [&](const InkField& field) { return field.mapped(scrolled); }},
        {"without its strokes", 0, [](const InkField&) { return InkField(); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<nivu::List<InkItem>> waiting;
        InkField read;
        // The script is needed to build the input method that it calls, so the pointer is filled
        // in afterwards, before any stroke is added.
        kx::InputMethod* writing = nullptr;
        Script script;
        // The first call reads the field, and the call numbered 1 + afterSteps puts it back,
        // changed. With 0 both happen in the same call; with 1 the first stroke has been taken in
        // between, so the field that is put back is out of date.
        script.decide = [&](const InkField& field, bool) {
            waiting.push_back(field.pendingStrokes());
            if (waiting.size() == 1)
                read = writing->field();
            if (waiting.size() == 1 + c.afterSteps)
                writing->setField(c.change(read));
            Script::Decision decision;
            // One stroke at a time, so the second is still waiting when the first is done.
            decision.strokes = 1;
            return decision;
        };
        support::RecordingListener listener;
        ScriptedInputMethod inputMethod(script);
        writing = &inputMethod;
        inputMethod.setListener(&listener);
        inputMethod.setConfig(kx::InputMethodConfig());
        inputMethod.addStrokes(
            {first, InkItem::createFlowMarker(7, nivu::TimeStamp(1500)), second});
        inputMethod.waitIdle();

        // Both strokes are recognised once in every case, even when an empty field was put in
        // while they were waiting.
        EXPECT_EQ(inputMethod.field().selectedLabel(), "xx");
        for (const nivu::List<InkItem>& strokes : waiting)
            EXPECT_TRUE(std::ranges::is_sorted(strokes, {}, &InkItem::timeStamp));
        EXPECT_EQ(listener.count("flowSync 7"), 1);
    }
}

/// Does something in the first update.
class FirstUpdate : public kx::InputMethodListener {
public:
    explicit FirstUpdate(std::function<void()> job) : job(std::move(job)) {}

    void update(kx::InputMethod*) override {
        // Empties the job before running it, so an update that comes later, or during the job,
        // finds nothing to do.
        if (job)
            std::exchange(job, nullptr)();
    }

private:
    std::function<void()> job;
};

TEST(InputMethodThreads, AStrokeThatComesBetweenTwoReadingsInOneCallbackIsThereOnce) {
    const InkItem old = support::stroke({{0, 0}, {0, 10}}, 1000),
                  arriving = support::stroke({{5, 0}, {5, 10}}, 2000);
    nivu::Transform scrolled;
    scrolled.translate(30, -80);
    // Drops the first pending stroke, which is the old one. A field with both keeps the arriving
    // stroke, and one with the old stroke alone keeps none.
    const auto withoutOld = [](InkField field) {
        field.setPendingStrokes(field.pendingStrokes().mid(1));
        return field;
    };
    // The first field was read before the other stroke arrived and cannot contain it, yet that
    // stroke must survive. The old stroke was in both fields, so leaving it out of the answer
    // removes it and the label is "x".
    const struct {
        const char* name;
        std::function<InkField(const InkField& first, const InkField& second)> answer;
        const char* label;
    } cases[] = {
        {"the first", [](auto& first, auto&) { return first; }, "xx"},
        {"the first, moved", [&](auto& first, auto&) { return first.mapped(scrolled); }, "xx"},
        {"the second", [](auto&, auto& second) { return second; }, "xx"},
        {"the second, moved", [&](auto&, auto& second) { return second.mapped(scrolled); }, "xx"},
        {"the first without its stroke", [&](auto& first, auto&) { return withoutOld(first); },
         "x"},
        {"the second without the old stroke, moved",
         [&](auto&, auto& second) { return withoutOld(second).mapped(scrolled); }, "x"},
    };
    for (const auto& c : cases) {
        ScriptedInputMethod inputMethod;
        FirstUpdate listener([&] {
            const InkField first = inputMethod.field();
            // The join makes sure that the stroke has arrived before the second reading. It also
            // means that addStroke must not wait for the end of the callback, or both threads
            // would stand still.
            std::jthread([&] { inputMethod.addStroke(arriving); }).join();
            inputMethod.setField(c.answer(first, inputMethod.field()));
        });
        inputMethod.setListener(&listener);
        inputMethod.setConfig(kx::InputMethodConfig());
        inputMethod.addStroke(old);
        inputMethod.waitIdle();
        EXPECT_EQ(inputMethod.field().selectedLabel(), c.label) << c.name;
    }
}

TEST(InputMethodThreads, AFlowMarkerThatIsSentAgainComesBackAgain) {
    support::RecordingListener listener;
    ScriptedInputMethod inputMethod;
    inputMethod.setListener(&listener);
    inputMethod.setConfig(kx::InputMethodConfig());
    // Made once and sent three times, so the input method must not take the repeated item for a
    // duplicate.
    const InkItem marker = InkItem::createFlowMarker(7);
    for (int times = 1; times <= 3; ++times) {
        inputMethod.addStroke(marker);
        inputMethod.waitIdle();
        EXPECT_EQ(listener.count("flowSync 7"), times);
    }
}

/// Another stroke is written just when the worker has been told to wait, and before it knows.
class OvertakenDriver : public support::ScriptedDriver {
public:
    using ScriptedDriver::ScriptedDriver;

    // Lets a stroke from another thread try to overtake the pause, then passes the pause on. The
    // wait has a limit because the stroke may be held up until this call returns, and waiting for
    // it without end could then block both.
    void sequencerPauseTagsUpdate(int milliseconds) override {
        // The future is not valid until it is first assigned, so this happens on the first pause
        // alone.
        if (!overtaking.valid()) {
            overtaking = std::async(std::launch::async, [this] { addStroke(newStroke()); });
            overtaking.wait_for(std::chrono::milliseconds(20));
        }
        ScriptedDriver::sequencerPauseTagsUpdate(milliseconds);
    }

    // Must be a member: the destructor of a future from std::async waits for its task, so a local
    // one would hold up the pause until the stroke is in.
    std::future<void> overtaking;
};

TEST(InputMethodThreads, TheWorkerHearsOfStateChangesInTheirOrder) {
    Script script;
    script.decide = [](const InkField& field, bool resumed) {
        Script::Decision decision;
        // Waits with exactly one stroke pending. As soon as the worker sees the second stroke, the
        // script goes on and takes ink.
        if (!resumed && field.pendingStrokes().size() == 1)
            decision.kind = Script::Decision::Wait;
        return decision;
    };
    ScriptedInputMethod<OvertakenDriver> inputMethod(script);
    inputMethod.setConfig(kx::InputMethodConfig());
    inputMethod.addStroke(newStroke());
    inputMethod.waitReco();
    // The first waitReco makes sure that a pause has set the future, and this line that the second
    // stroke has been added. The next waitReco then covers both strokes, hence "xx".
    inputMethod.driver().overtaking.wait();
    inputMethod.waitReco();
    EXPECT_EQ(inputMethod.field().selectedLabel(), "xx");
}

/// Takes its time over the first idle update.
class SlowListener : public kx::InputMethodListener {
public:
    // Passes over updates while strokes are pending. The flag is set before the sleep, so the test
    // can write while this update is still running.
    void update(kx::InputMethod* inputMethod) override {
        if (isTold || !inputMethod->field().pendingStrokes().isEmpty())
            return;
        isTold = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }

    std::atomic<bool> isTold = false;
};

TEST(InputMethodThreads, WhoWaitsIsNotContentWithAnUpdateOfBefore) {
    SlowListener listener;
    ScriptedInputMethod inputMethod;
    inputMethod.setListener(&listener);
    inputMethod.setConfig(kx::InputMethodConfig());
    inputMethod.addStroke(newStroke());
    // Spins until the slow update has begun. The second stroke then arrives during its 20 ms, and
    // the end of that older update must not satisfy waitIdle.
    while (!listener.isTold)
        std::this_thread::yield();
    inputMethod.addStroke(newStroke());
    inputMethod.waitIdle();
    EXPECT_EQ(inputMethod.field().selectedLabel(), "xx");
}

/// Copies the text on each update; the one that brings it takes as long as the test says.
class SlowCopyist : public kx::InputMethodListener {
public:
    void update(kx::InputMethod* inputMethod) override {
        const nivu::String text = inputMethod->field().selectedLabel();
        // Lets the rest run once for the text: setting the promise or taking its future a second
        // time would throw.
        if (text.isEmpty() || text == copy)
            return;
        begun.set_value();
        mayEnd.get_future().wait();
        // The string has no lock. Writing it at the very end means that a waiter who returns too
        // soon reads an empty text.
        copy = text;
    }

    std::promise<void> begun, mayEnd;
    nivu::String copy;
};

TEST(InputMethodThreads, WhoWaitsReadsWhatTheLastUpdateWrote) {
    for (const auto wait : {&kx::InputMethod::waitIdle, &kx::InputMethod::waitReco}) {
        SlowCopyist listener;
        ScriptedInputMethod inputMethod;
        inputMethod.setListener(&listener);
        inputMethod.setConfig(kx::InputMethodConfig());
        inputMethod.addStroke(newStroke());
        listener.begun.get_future().wait();

        auto read = std::async(std::launch::async, [&] {
            (inputMethod.*wait)();
            return listener.copy;
        });
        // The update is held, so the wait must still be going on after 50 ms. The check does not
        // end the test on failure, because the update has to be released in any case.
        EXPECT_EQ(read.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
        // Has to come before read.get(), or the test would wait for a thread that waits for this
        // very value.
        listener.mayEnd.set_value();
        EXPECT_EQ(read.get(), "x");
    }
}

TEST(InputMethodThreads, TheEngineMayLoseItsLastUserWhileAnotherIsConfigured) {
    kx::InputMethodConfig unusable;  // leaves no recogniser that would keep the engine
    unusable.setFreezeTimeout(1);
    kx::InputMethodConfig cursive;
    cursive.addResource(ENGINE_RESOURCES "/en_US-ak-cur.res");

    std::atomic<bool> done = false;
    // Keeps trying a configuration that fails while the main thread configures and destroys
    // cursive input methods. The engine may thus lose its last user just when the other thread
    // asks for it.
    std::thread configurer([&] {
        for (kx::IsolatedInputMethod isolated; !done;)
            isolated.setConfig(unusable);
    });
    // The input method ends with each pass and gives up its use of the engine, which makes 40
    // chances for the two threads to meet.
    for (int i = 0; i < 40; ++i) {
        kx::CursiveInputMethod inputMethod;
        inputMethod.setConfig(cursive);
        EXPECT_FALSE(inputMethod.failed());
    }
    done = true;
    configurer.join();
}

TEST(InputMethodThreads, StoppingCancelsARecognitionThatForgetsTheFirstCancellation) {
    std::atomic<int> pauses = 0;
    Script script;
    script.meanwhile = [&] { ++pauses; };
    // The scripted recognition stops at the second cancellation, so cancelling once and then
    // waiting for the worker would not end.
    script.cancellations = 2;
    ScriptedInputMethod inputMethod(script);
    inputMethod.setConfig(kx::InputMethodConfig());
    inputMethod.addStroke(newStroke());
    while (pauses < 5)  // the last one is inside the recognition
        std::this_thread::yield();
    // Has to stop the running recognition before it can return. The field is empty afterwards, so
    // the unfinished stroke does not pass into the new configuration.
    inputMethod.setConfig(kx::InputMethodConfig());
    EXPECT_TRUE(inputMethod.field().isEmpty());
}

TEST(InputMethodThreads, TheEndOfTheWorkerReleasesWhoWaits) {
    // Two ways to end the worker: a new configuration and the destruction of the input method.
    const std::function<void(std::unique_ptr<ScriptedInputMethod<>>&)> ends[] = {
        [](auto& inputMethod) { inputMethod->setConfig(kx::InputMethodConfig()); },
        [](auto& inputMethod) { inputMethod.reset(); },
    };
    for (const auto& end : ends) {
        auto inputMethod = std::make_unique<ScriptedInputMethod<>>();
        // The waits go through a copy, because the second way destroys the original while the
        // threads may still be inside the call.
        kx::InputMethod copy(*inputMethod);
        inputMethod->setConfig(kx::InputMethodConfig());
        // With the pen down the input method does not come to rest, so only the end of the worker
        // can release the two waits.
        inputMethod->penDown();  // and never up
        std::thread waitingForIdle([&] { copy.waitIdle(); });
        std::thread waitingForReco([&] { copy.waitReco(); });
        end(inputMethod);
        // These joins are the check itself: a waiter who is not released would hang the test here.
        waitingForIdle.join();
        waitingForReco.join();
    }
}

TEST(InputMethodThreads, ANewConfigurationMayComeWhileOthersCall) {
    ScriptedInputMethod inputMethod;
    std::atomic<bool> done = false;
    // Calls whatever may touch the driver or the configuration while these are being replaced. The
    // results are ignored; what counts is that each call returns.
    std::thread caller([&] {
        while (!done) {
            inputMethod.setFlowMarker(1);
            inputMethod.enableGestures(kx::InputMethod::Gesture::All);
            inputMethod.gestureType();
            inputMethod.gestureStrokes();
            inputMethod.config();
        }
    });
    for (int i = 0; i < 50; ++i)
        inputMethod.setConfig(kx::InputMethodConfig());
    done = true;
    caller.join();
    // After 50 configurations the input method must still recognise a stroke, and the label holds
    // that one alone.
    inputMethod.addStroke(newStroke());
    inputMethod.waitReco();
    EXPECT_EQ(inputMethod.field().selectedLabel(), "x");
}

}  // namespace
