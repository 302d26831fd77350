#pragma once

#include <memory>

#include "hwr/recognizer.h"
#include "im/inputmethod.h"

namespace kx {

class InputMethodRecognizer;

/// What a recogniser reports: its configuration to who configures, the rest on the worker thread.
class InputMethodRecognizerListener {
public:
    virtual void recognizerConfigured(InputMethodRecognizer* recognizer, InputMethod::Error error,
                                      const nivu::String& message) = 0;
    virtual void recognizerProgress(int done, int total) = 0;
    virtual void recognizerResult(const InkField& merged) = 0;

protected:
    ~InputMethodRecognizerListener() = default;
};

/// An input method's use of an engine recogniser. Runs on the worker thread; only `cancel` may come
/// from elsewhere.
class InputMethodRecognizer {
public:
    enum Mode { Cursive = 1, Isolated = 2, Calculator = 4 };

    /// Configuration and listener outlive the recogniser.
    InputMethodRecognizer(const nivu::String& name, Mode mode, const InputMethodConfig* config,
                          InputMethodRecognizerListener* listener);
    virtual ~InputMethodRecognizer();
    InputMethodRecognizer(const InputMethodRecognizer&) = delete;
    InputMethodRecognizer& operator=(const InputMethodRecognizer&) = delete;

    /// Loads the configured resources; reports the outcome once to the listener.
    virtual bool init();
    /// Empty when cancelled or without an engine.
    virtual InkField recognize(const InkField& field);
    /// The result merged into the field that was given to recognition.
    virtual InkField merge(const InkField& given, const InkField& result) const = 0;
    InkField autoTagAlien(const InkField& field);
    void cancel();
    nivu::TRVResource* getAk() const;

    /// `data` is the `InputMethodRecognizerListener*`.
    static void progressCallback(int done, int total, void* data);

    const nivu::String& id() const { return name; }
    InputMethodRecognizerListener* resultListener() const { return listener; }

protected:
    /// False when the file can't be loaded.
    bool loadAndAttach(const nivu::String& path);
    void attachLexicon();

    nivu::String name;
    Mode mode;
    const InputMethodConfig* config;
    InputMethodRecognizerListener* listener;
    bool joinedEngine = false;  ///< this object counts as a user of the shared engine
    std::unique_ptr<Recognizer> engineRecognizer;  ///< made by the derived class

private:
    /// The detail goes with an error.
    InputMethod::Error configure(nivu::String& detail);
    void applySettings();
    InputMethod::Error attachResource(const nivu::String& path);
    bool suits(Recognizer::Mode engineMode) const;
};

std::ostream& operator<<(std::ostream& stream, const InputMethodRecognizer& recognizer);

}  // namespace kx
