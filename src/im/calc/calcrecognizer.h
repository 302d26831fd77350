#pragma once

#include "im/inputmethodrecognizer.h"

namespace kx {

/// Reads a calculation, always as a whole.
class CalcRecognizer : public InputMethodRecognizer {
public:
    CalcRecognizer(const nivu::String& name, const InputMethodConfig* config,
                   InputMethodRecognizerListener* listener);

    /// The new tree with the tags and pending strokes of the field that was given.
    InkField merge(const InkField& given, const InkField& result) const override;
    /// Null when none is attached.
    nivu::TRVResource* getGrammar() const;
};

}  // namespace kx
