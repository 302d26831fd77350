#pragma once

#include "im/inputmethodrecognizer.h"

namespace kx {

/// Reads a row of guide boxes, and merges the reading box by box.
class IsolatedRecognizer : public InputMethodRecognizer {
public:
    IsolatedRecognizer(const nivu::String& name, const InputMethodConfig* config,
                       InputMethodRecognizerListener* listener);

    /// Frozen and alien boxes, and those in which nothing was found, stay as they were given.
    InkField merge(const InkField& given, const InkField& result) const override;

private:
    nivu::List<InkField> charactersIn(const Segment& box, const nivu::List<Segment>& found) const;
};

}  // namespace kx
