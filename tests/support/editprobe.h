/*
 * Gives tests of the edit oracle both ends: a recognizer with a fixed answer to feed it, and a
 * listener that keeps what it reports. Each callback adds its name to one growing list and
 * overwrites the values that it carries. Values that a callback doesn't carry stay as an earlier
 * one left them, so a test should look at the last name before it trusts a range or a location.
 */
#pragma once

#include <string>
#include <vector>

#include "im/edit/editlistener.h"
#include "support/scriptedinputmethod.h"

namespace support {

/// Reads whatever it is given as one text.
class OneTextRecognizer : public ScriptedRecognizer {
public:
    // The base is built before the text member, so its script comes from a static function that
    // needs no finished object.
    explicit OneTextRecognizer(const nivu::String& text) : ScriptedRecognizer(none()), text(text) {}

    // Just the ink items of the field are passed on; what it was read as before plays no part.
    kx::InkField recognize(const kx::InkField& field) override {
        return kx::InkField::fromItemList(field.items(), text);
    }

    // Open to tests, so that the next recognition can give another text.
    nivu::String text;

private:
    static const Script& none() {
        static const Script script;
        return script;
    }
};

/// What an oracle reported last, and the names of all that it reported.
class EditProbe : public kx::EditListener {
public:
    // In the order of the reports, and never cleared here; a test that looks at one step clears it
    // before.
    std::vector<std::string> calls;
    kx::InputMethod::Error error = kx::InputMethod::Error::None;
    // Left alone by configured, delay, timeout and flowSync.
    kx::InkField field;
    // From the last report on a range, such as erase or underline; an insert after it changes the
    // location and leaves this.
    kx::InkRange range;
    kx::InkLocation location;
    // Set by gestures alone.
    nivu::String label;
    int pendingStrokeCount = 0;
    int delay = 0;  ///< until tagging is due again, or the decision

    // The oracle and the string are dropped; the error is kept even when it is None, so a good
    // configuration wipes out an earlier error.
    void oracleConfigured(kx::EditOracle*, kx::InputMethod::Error newError,
                          const nivu::String&) override {
        error = newError;
        calls.push_back("configured");
    }
    // The one report that sets the stroke count. The delay is shared with oracleDelay, so the
    // later of the two wins.
    void oracleTagsUpdate(const kx::InkField& newField, int count, int retagDelayMs) override {
        pendingStrokeCount = count;
        delay = retagDelayMs;
        hear("tags", newField);
    }
    void oracleAppend(const kx::InkField& newField) override { hear("append", newField); }
    void oracleGesture(const kx::InkField& newField, const nivu::String& newLabel,
                       const kx::InkLocation& newLocation) override {
        label = newLabel;
        hear("gesture", newField, newLocation);
    }
    void oracleSingleTap(const kx::InkField& newField, const kx::InkLocation& at) override {
        hear("singleTap", newField, at);
    }
    void oracleInsert(const kx::InkField& newField, const kx::InkLocation& at) override {
        hear("insert", newField, at);
    }
    void oracleJoin(const kx::InkField& newField, const kx::InkLocation& at) override {
        hear("join", newField, at);
    }
    void oracleErase(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("erase", newField, on);
    }
    void oracleOverwrite(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("overwrite", newField, on);
    }
    void oracleSelection(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("selection", newField, on);
    }
    void oracleUnderline(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("underline", newField, on);
    }
    void oracleJunction(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("junction", newField, on);
    }
    void oraclePerpendicular(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("perpendicular", newField, on);
    }
    void oracleAngle(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("angle", newField, on);
    }
    void oracleParallel(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("parallel", newField, on);
    }
    void oracleLength(const kx::InkField& newField, const kx::InkRange& on) override {
        hear("length", newField, on);
    }
    void oracleDelay(int milliseconds) override {
        delay = milliseconds;
        calls.push_back("delay");
    }
    void oracleTimeout() override { calls.push_back("timeout"); }
    // The marker is kept in the name alone: marker 3 is found as "flowSync 3".
    void oracleFlowSync(int marker) override {
        calls.push_back("flowSync " + std::to_string(marker));
    }

private:
    void hear(const char* call, const kx::InkField& newField) {
        calls.push_back(call);
        field = newField;
    }
    // The place's type picks the overload, so a range can't end up as a location. Both of these
    // end in the one above, which records the name.
    void hear(const char* call, const kx::InkField& newField, const kx::InkRange& newRange) {
        range = newRange;
        hear(call, newField);
    }
    void hear(const char* call, const kx::InkField& newField, const kx::InkLocation& newLocation) {
        location = newLocation;
        hear(call, newField);
    }
};

}  // namespace support
