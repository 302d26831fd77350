#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "hwr/recognizer.h"
#include "im/edit/editoracle.h"
#include "im/inputmethodlistener.h"
#include "im/inputmethodprivate.h"

namespace support {

/// What the scripted parts of an input method shall do. Set it before the input method is
/// configured; the functions run on its worker thread.
struct Script {
    /// What an oracle makes of the strokes that wait.
    struct Decision {
        enum Kind { Append, Wait, Erase };

        Kind kind = Append;
        int strokes = -1;     ///< how many of them are appended, or are the gesture; -1: all
        int delayMs = 1;      ///< for `Wait`
        kx::InkRange erased;  ///< for `Erase`
        int retagMs = 0;      ///< when tagging is due again; 0: not
    };

    /// `resumed` after a wait; a second one is not possible.
    std::function<Decision(const kx::InkField& field, bool resumed)> decide = nullptr;
    /// Called wherever the worker holds no lock, and so other threads may act.
    std::function<void()> meanwhile = nullptr;
    /// When above 0, a recognition ends only after so many cancellations.
    int cancellations = 0;

    void pause() const {
        if (meanwhile)
            meanwhile();
    }
};

/// The field with one more word, of one character.
kx::InkField withWord(const kx::InkField& field, const kx::InkRange& ink,
                      const nivu::String& label);

/// Reads every word that is not recognised yet as "x".
class ScriptedRecognizer : public kx::HandwritingRecognizer {
public:
    explicit ScriptedRecognizer(const Script& script) : script(script) {}

    bool init() override { return true; }
    void attachResource(nivu::TRVResource*) override {}
    void detachResources() override {}
    kx::InkField recognize(const kx::InkField& field) override;
    bool cancel() override { return cancelled = true; }
    void setMode(Mode newMode) override { mode = newMode; }
    void setProgressCallback(ProgressCallback newCallback, void* newUser) override;
    void setCoordinateResolution(float) override {}
    Mode getMode() const override { return mode; }
    kx::InkField autoTagAlien(const kx::InkField& field) override;
    nivu::TRVResource* getAlphabetKnowledge() const override;

protected:
    const Script& script;
    Mode mode = Cursive;
    std::atomic<bool> cancelled = false;
    ProgressCallback callback = nullptr;
    void* user = nullptr;
};

/// Fills in what a kind of input method adds to the rules: nothing.
template <class Oracle>
class UnratedOracle : public Oracle {
public:
    using Oracle::Oracle;

protected:
    void updateRatingsWithRelativeFeatures() override {}
    void updateRatingsWithAbsoluteFeatures() override {}
    void updateRatingsWithNumberOfIntersections(int) override {}
    void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect&, float) override {
    }
    void updateRatingsConsideringTimeOuts(float) override {}
    void updateFieldForRecognition(int) override {}
    void updatePendingStrokeLines() override {}
    std::vector<kx::EditFeatures> extractCharacterFeaturesList(const kx::InkField&) const override {
        return {};
    }
};

/// Does as the script says; each stroke is a word.
class ScriptedOracle : public UnratedOracle<kx::EditOracle> {
public:
    ScriptedOracle(const Script& script, const kx::InputMethodConfig* config,
                   kx::EditListener* listener);

    bool init() override;
    void processTagTask(const kx::InkField& field) override;
    void processResumeTask() override;
    void processDispatchTask(const nivu::List<kx::InkItem>& strokes) override;
    void notifyTagsOrDelay() override;

    const nivu::List<kx::InkItem>& usedStrokes() const { return used; }

protected:
    void updateFieldTags(int) override {}

private:
    void decide(bool resumed);

    const Script& script;
    Script::Decision decision;
    kx::InkField tagged;
    kx::InkField outgoing;
    nivu::List<kx::InkItem> used;
};

/// The driver of an input method whose recogniser and oracle follow a script. The erase edit
/// removes the words, every other one gives the field back.
class ScriptedDriver : public kx::InputMethodPrivate {
public:
    ScriptedDriver(const Script& script, kx::InputMethod* inputMethod);
    ~ScriptedDriver() override;

    void setConfig(const kx::InputMethodConfig& newConfig) override;
    /// Fields labelled "invalid" are not.
    bool validate(const kx::InkField& field) override;
    kx::InkField defaultEraseGesture(const kx::InkField& field, const kx::InkRange& range,
                                     bool) override;

    /// What was appended last, or was the last gesture. Only for callbacks.
    nivu::List<kx::InkItem> usedStrokes() const {
        return static_cast<const ScriptedOracle&>(*oracle).usedStrokes();
    }

protected:
    const Script& script;
};

template <class Driver = ScriptedDriver>
class ScriptedInputMethod : public kx::InputMethod {
public:
    explicit ScriptedInputMethod(Script script = Script()) : script(std::move(script)) {
        d = std::make_shared<Driver>(this->script, this);
    }
    ~ScriptedInputMethod() override { releaseDriver(); }

    Driver& driver() { return static_cast<Driver&>(*d); }

    Script script;  ///< not to be changed while the worker runs
};

/// Writes down what it is told: "configured 0", "update", "flowSync 7", "erase" and so on. Gestures
/// do their default edits.
class RecordingListener : public kx::InputMethodListener {
public:
    std::vector<std::string> calls() const;
    int count(const std::string& call) const;

    void configured(kx::InputMethod* inputMethod, kx::InputMethod::Error error) override;
    void spaceGesture(kx::InputMethod* inputMethod) override;
    void backspaceGesture(kx::InputMethod* inputMethod) override;
    void returnGesture(kx::InputMethod* inputMethod, const kx::InkLocation& location) override;
    void singleTapGesture(kx::InputMethod* inputMethod, const kx::InkLocation& location) override;
    void insertGesture(kx::InputMethod* inputMethod, const kx::InkLocation& location) override;
    void joinGesture(kx::InputMethod* inputMethod, const kx::InkLocation& location) override;
    void eraseGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void overwriteGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void selectionGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void underlineGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void junctionGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void perpendicularGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void angleGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void parallelGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void lengthGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override;
    void update(kx::InputMethod* inputMethod) override;
    void flowSync(kx::InputMethod* inputMethod, int marker) override;

private:
    void record(const std::string& call);

    mutable std::mutex mutex;  ///< guards the list
    std::vector<std::string> recorded;
};

}  // namespace support
