#pragma once

#include "core/map.h"
#include "im/inputmethodconfig.h"
#include "ink/field/inkfield.h"

namespace kx {

class ItfOutput;

/// Writes a page of test ink as text that `ItfReader` reads.
///
///   1. Give it fields, configurations and comments under their names, and loose strokes.
///   2. Call `write`, as often as you like, and ask `failed`.
///
/// The file keeps typed text, boxes, guidelines and strokes, to a tenth of a unit; it does not keep
/// what handwriting was read as. Lines are cut at 199 bytes.
class ItfWriter {
public:
    /// Both are on at first.
    enum Property : int {
        TimeStamps = 0,        ///< each stroke has its times in a comment line
        FullResourcePaths = 1  ///< else only what lies below a folder "resources"
    };
    enum Error : int { NoError = 0, CannotCreateFile = 1, CannotWriteFile = 2 };

    void enableProperty(Property property) { setProperty(property, true); }
    void disableProperty(Property property) { setProperty(property, false); }

    // Of several values under one name the first counts; the strokes of all fields are written.
    void setField(const InkField& field, const nivu::String& name = nivu::String());
    void setConfig(const InputMethodConfig& config, const nivu::String& name = nivu::String());
    void setComment(const nivu::String& comment, const nivu::String& name = nivu::String());
    /// These two ignore what is no pen stroke.
    void addStroke(const InkItem& stroke);
    void addStrokes(const nivu::List<InkItem>& strokes);

    /// Creates or empties the file. A name or resource path with a line break can't be written.
    void write(const nivu::String& path);

    // Of the last `write`.
    bool failed() const { return error != NoError; }
    Error errorCode() const { return error; }
    int errorLine() const { return failedLine; }  ///< the last that failed, from 1; else 0
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);

private:
    void setProperty(Property property, bool enabled);
    void addName(const nivu::String& name);
    void setError(int line, Error code, const nivu::String& message);
    void clearError() { setError(0, NoError, nivu::String()); }
    void writeFields(ItfOutput& output) const;
    void writeStrokes(ItfOutput& output) const;

    int failedLine = 0;
    Error error = NoError;
    nivu::String errorMessage;
    nivu::List<InkItem> looseStrokes;
    nivu::List<nivu::String> names;
    nivu::Map<nivu::String, InputMethodConfig> configs;
    nivu::Map<nivu::String, InkField> fields;
    nivu::Map<nivu::String, nivu::String> comments;
    bool withTimeStamps = true;
    bool withFullResourcePaths = true;
};

}  // namespace kx
