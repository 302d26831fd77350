#pragma once

#include <memory>

#include "im/inputmethodconfig.h"
#include "ink/field/inkfield.h"

namespace kx {

struct ItfContents;

/// Reads an ink test file: named fields, each with its ink, configuration and comment.
///
///   1. Make it with the path; the whole file is read at once.
///   2. Ask `failed`. A faulty line stops the reading; what came before it is kept.
///   3. Configure an input method with `config(name)` and give it `field(name)`.
///
/// Reading sets the process's locale to "C". Copies share what was read, which never changes.
class ItfReader {
public:
    enum Error : int {
        NoError = 0,
        CannotOpenFile = 1,
        CannotReadFile = 2,
        MissingStringValue = 3,
        MissingIntegerValue = 4,
        InvalidIntegerValue = 5,
        MissingFloatValue = 6,
        InvalidFloatValue = 7,
        MissingInputUnitName = 8,
        InvalidInputUnitName = 9,
        MissingResourceName = 10,
        MissingResourceDirName = 11,
        MissingWordValue = 14
    };

    explicit ItfReader(const nivu::String& path);
    ItfReader(const ItfReader& other) = default;
    ItfReader& operator=(const ItfReader& other) = default;

    bool failed() const { return errorCode() != NoError; }
    Error errorCode() const;
    int errorLine() const;  ///< from 1; 0 when the error is not that of a line
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);

    /// The names in the order of the file. Of a name that stands twice, the first field counts; a
    /// name that is not there gives empty values below.
    const nivu::List<nivu::String>& fields() const;
    /// Its text and boxes, with the strokes of its active boxes pending, or all strokes when it has
    /// no such box. Shifted in time, so that its first stroke starts now.
    InkField field(const nivu::String& name = nivu::String()) const;
    /// Its resources are also looked for beside the file.
    InputMethodConfig config(const nivu::String& name = nivu::String()) const;
    /// The name "metadata" gives the comment before the first field.
    nivu::String comment(const nivu::String& name = nivu::String()) const;
    /// All strokes in the order of the file, timed from when it was read.
    nivu::List<InkItem> strokes() const;

private:
    std::shared_ptr<const ItfContents> contents;
};

}  // namespace kx
