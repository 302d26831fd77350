/*
 * Drives a kx::Sequencer with one update request at a time and checks the calls it makes on its
 * listener, whether it takes the request, and how many strokes stay pending. Requests go through
 * the fixture's send(), which empties the log first, so the log holds the calls of the latest
 * request alone. Reading the field is a request too and wipes both the log and the accepted flag,
 * so these have to be checked before field() is called. One table holds requests that lead on from
 * a state, the other those that are ignored there; the last tests follow stroke counts and a
 * forced recognition.
 */
#include "im/sequencer.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

namespace {

using kx::InkField;
using kx::InkItem;
using kx::Sequencer;
using enum kx::UpdateRequest::Type;

/// Writes the calls down.
class Calls : public kx::SequencerListener {
public:
    void sequencerConfigured(Sequencer*, kx::InputMethod::Error, const nivu::String&) override {
        add("configured");
    }
    void sequencerTagsUpdate(const InkField&, bool forced) override {
        add(forced ? "forcedTag" : "tag");
    }
    void sequencerTagsDispatch(const nivu::List<InkItem>& strokes) override {
        add("dispatch", strokes.size());
    }
    void sequencerScheduleTagsUpdate(int milliseconds) override { add("timer", milliseconds); }
    void sequencerPauseTagsUpdate(int milliseconds) override { add("pause", milliseconds); }
    void sequencerResumeTagsUpdate() override { add("resume"); }
    void sequencerCancelRecoUpdate() override { add("cancelReco"); }
    void sequencerCancelTaggingTimers() override { add("cancelTimers"); }
    void sequencerUpdate(bool idle) override { add(idle ? "idleUpdate" : "update"); }
    void sequencerStateChange(Sequencer::SequencerState, Sequencer::SequencerState now,
                              const kx::ProcessingInfo& info) override {
        // Indexed by the state's value, so the order has to be that of SequencerState. A state
        // added or moved there would put a wrong name into the log or read past the end.
        static constexpr const char* names[] = {"Stopped",  "Idle",   "Recognizing",
                                                "Checking", "Paused", "Tagging"};
        add(std::string("-> ") + names[now]);
        // Stored at state changes only: a request that leaves the state alone leaves the figures
        // of an earlier change here.
        lastInfo = info;
    }

    std::string text;
    kx::ProcessingInfo lastInfo;

private:
    void add(const std::string& call) { text += (text.empty() ? "" : " ") + call; }
    void add(const std::string& call, int value) { add(call + " " + std::to_string(value)); }
};

class SequencerTest : public testing::Test {
protected:
    kx::UpdateRequest send(kx::UpdateRequest::Type type, const InkField& field = InkField(),
                           int retagMs = 0) {
        kx::UpdateRequest request;
        request.type = type;
        request.field = field;
        request.pauseMs = 40;
        request.retagDelayMs = retagMs;
        // A PenUp carries exactly one stroke, which lets the tests reckon pending strokes in
        // PenUps.
        if (type == PenUp)
            request.strokes = {pen.stroke()};
        calls.text.clear();
        // Passed by pointer because the answer comes back in the request: field() reads what
        // FieldGet has put there.
        accepted = sequencer.processRequest(&request);
        return request;
    }
    InkField field() { return send(FieldGet).field; }

    support::Pen pen;
    Calls calls;
    // Keeps to the address of calls, which is therefore declared before it, so that it is built
    // first and destroyed last.
    Sequencer sequencer{&calls};
    bool accepted = false;
};

/// What the worker sends carries the field as it stands, but a recognition leaves nothing pending.
TEST_F(SequencerTest, EveryRequestLeadsToItsNextStep) {
    using Requests = std::vector<kx::UpdateRequest::Type>;
    const Requests recognizing = {Start, PenUp, TaggingDone};
    const Requests checking = {Start, PenUp, TaggingDone, RecoDone};
    const Requests paused = {Start, PenUp, TaggingPause};
    const auto after = [](Requests first, const Requests& then) {
        first.insert(first.end(), then.begin(), then.end());
        return first;
    };
    // A row sends `before`, then `request`, and names the calls of that last one alone. The 40 in
    // "pause 40" is the pauseMs of send(). After a PenDown the timer is 10000 even where the row
    // asks for 1500.
    const struct {
        Requests before;
        kx::UpdateRequest::Type request;
        int retagMs;
        const char* calls;
    } cases[] = {
        {{}, Start, 0, "-> Idle"},
        {{PenUp}, Start, 0, "tag -> Tagging"},
        {{Start}, PenDown, 0, "cancelTimers"},
        {{Start, PenDown}, PenAbort, 0, "tag -> Tagging"},
        {{Start}, PenUp, 0, "tag -> Tagging"},
        {{Start}, FieldPut, 0, "tag -> Tagging"},
        {{Start}, TaggingTimeout, 0, "tag -> Tagging"},
        {{Start, PenUp}, Stop, 0, "-> Stopped"},
        {{Start, PenUp}, PenUp, 0, ""},
        {{Start, PenUp}, FieldPut, 0, "forcedTag"},
        {{Start, PenUp}, TaggingPause, 0, "pause 40 -> Paused"},
        {{Start, PenUp, PenUp}, TaggingPause, 0, "tag"},
        {{Start, PenUp, PenDown}, TaggingPause, 0, "timer 10000 -> Idle"},
        {{Start, PenUp}, TaggingDone, 0, "dispatch 0 update -> Recognizing"},
        {recognizing, Stop, 0, "cancelReco -> Stopped"},
        {recognizing, PenUp, 0, ""},
        {recognizing, FieldPut, 0, "cancelReco tag -> Tagging"},
        {recognizing, RecoDone, 0, "-> Checking"},
        {checking, PenUp, 0, ""},
        {checking, FieldPut, 0, ""},
        {checking, CheckingDone, 0, "tag -> Tagging"},
        {after(checking, {PenDown}), CheckingDone, 0, "timer 10000 -> Idle"},
        {after(checking, {CheckingDone}), TaggingDone, 0, "idleUpdate -> Idle"},
        {after(checking, {CheckingDone}), TaggingDone, 1500, "timer 1500 update -> Idle"},
        {after(checking, {CheckingDone, PenDown}), TaggingDone, 0, "update -> Idle"},
        {after(checking, {CheckingDone, PenDown}), TaggingDone, 1500, "timer 10000 update -> Idle"},
        {paused, Stop, 0, "cancelTimers -> Stopped"},
        {paused, PenDown, 0, "cancelTimers timer 10000 -> Idle"},
        {paused, PenAbort, 0, ""},
        {paused, PenUp, 0, "cancelTimers tag -> Tagging"},
        {paused, FieldPut, 0, "cancelTimers tag -> Tagging"},
        {paused, TaggingTimeout, 0, "resume -> Tagging"},
    };
    for (const auto& c : cases) {
        // All rows share one sequencer, so each begins from Stopped. They also rely on Stop
        // leaving no stroke pending: the row {Start}, PenUp ends with one, yet the FieldPut row
        // after it needs Start to reach Idle.
        send(Stop);
        Requests requests = c.before;
        requests.push_back(c.request);
        // field() is itself a send(), but as an argument it is done before the outer send() clears
        // the log.
        for (auto request : requests)
            send(request, request == RecoDone ? InkField() : field(), c.retagMs);
        EXPECT_TRUE(accepted);
        EXPECT_EQ(calls.text, c.calls) << "case " << &c - cases;
    }
}

TEST_F(SequencerTest, RequestsOutOfTurnChangeNothing) {
    const struct {
        std::vector<kx::UpdateRequest::Type> before, ignored;
    } cases[] = {
        {{}, {InvalidRequest, Stop, TaggingTimeout, TaggingDone, RecoDone, CheckingDone}},
        {{Start}, {Start, TaggingPause, TaggingDone, RecoDone, CheckingDone}},
        {{Start, PenUp}, {Start, TaggingTimeout, RecoDone, CheckingDone}},
        {{Start, PenUp, TaggingDone}, {TaggingPause, TaggingDone, TaggingTimeout, CheckingDone}},
        {{Start, PenUp, TaggingPause}, {TaggingPause, TaggingDone, RecoDone}},
    };
    for (const auto& c : cases) {
        send(Stop);
        for (auto request : c.before)
            send(request, field());
        // Counted before the ignored requests, which carry an empty field: none of them may
        // replace what is pending.
        const int pending = field().pendingStrokes().size();
        for (auto request : c.ignored) {
            send(request);
            EXPECT_FALSE(accepted) << request;
            EXPECT_EQ(calls.text, "");
        }
        EXPECT_EQ(field().pendingStrokes().size(), pending);
    }
}

TEST_F(SequencerTest, StrokesOfABusyTimeStandOnceAmongThePendingOnes) {
    send(Start);
    send(PenUp);
    const InkField tagged = field();
    send(PenUp);  // while tagging
    EXPECT_EQ(field().pendingStrokes().size(), 2);
    // Hands back the field of one stroke taken before the second PenUp. The late stroke is the one
    // dispatched, and the field still counts 2, not 3.
    send(TaggingDone, tagged);
    EXPECT_EQ(calls.text, "dispatch 1 update -> Recognizing");
    EXPECT_EQ(calls.lastInfo.pendingStrokeCount, 1);
    EXPECT_EQ(calls.lastInfo.recognitionStrokeCount, 1);
    EXPECT_EQ(field().pendingStrokes().size(), 2);
    send(PenUp);  // while recognising
    EXPECT_EQ(field().pendingStrokes().size(), 3);
    // The default empty field says that nothing is left to recognise. The count goes from 3 to 1
    // after one more PenUp, and to 2 only once CheckingDone has come.
    send(RecoDone);
    send(PenUp);  // while the listener looks at the result
    EXPECT_EQ(field().pendingStrokes().size(), 1);
    send(CheckingDone);
    EXPECT_EQ(field().pendingStrokes().size(), 2);
}

TEST_F(SequencerTest, ForcedRecognitionNeedsNoStroke) {
    InkField forced = support::field("a");
    kx::InkLayout layout;
    layout.setModifiers(kx::InkLayout::ForceReco);
    forced.setInkLayout(layout);
    send(Start);
    send(FieldPut, forced);
    // With an empty field and no ForceReco this request would lead to Idle, as in the first table.
    // The modifier travels in the field, so the worker's answer has to carry it too.
    send(TaggingDone, forced);
    EXPECT_EQ(calls.text, "dispatch 0 update -> Recognizing");
    EXPECT_EQ(calls.lastInfo.segmentItemCount, 1);
}

}  // namespace
