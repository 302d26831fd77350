// Stored ink: the binary archive, and ink test files.

%{
#include "jni/archivenatives.h"
#include "jni/proxyuserparams.h"
#include "utils/itfreader.h"
#include "utils/itfwriter.h"
%}

%feature("valuewrapper") kx::Archive;
%rename(Archive_empty) kx::Archive::Archive();
%rename(Archive_version) kx::Archive::Archive(unsigned int);
%rename(Archive_bytes) kx::Archive::Archive(JNIEnv *, jbyteArray);
%rename(Archive_bytes_version) kx::Archive::Archive(JNIEnv *, jbyteArray, unsigned int);

// The one text that comes as a KxString.
%apply SWIGTYPE & { const nivu::String &archivePath };

%nullText(kx::InkField &written, "Attempt to dereference null kx::InkField")
%nullText(kx::Segment &written, "Attempt to dereference null kx::Segment")
%nullText(kx::InkItem &written, "Attempt to dereference null kx::InkItem")

%define %reads(NAME, TYPE)
%extend {
    TYPE read##NAME(kx::InkItemUserParamsListener *listener, jobject javaListener) {
        return jni::transferNew<TYPE>(*$self, jni::proxyOf(listener, javaListener));
    }
}
%enddef

namespace kx {

/// Ink as bytes, in memory or in a file.
///
/// Make an empty one, write into it and keep its getBytes. Another over those bytes reads the same
/// values in the same order, with a listener that rebuilds the application's objects on the ink, or
/// null. What can't be read or written is a RuntimeException. Each has one direction: in one that
/// writes, the read methods write too, and the other way round.
class Archive {
public:
    %extend {
        Archive() { return new kx::Archive(kx::Archive::currentVersion); }
        Archive(JNIEnv *env, jbyteArray bytes) {
            return jni::newArchive(env, bytes, kx::Archive::currentVersion);
        }
        Archive(JNIEnv *env, jbyteArray bytes, unsigned int version) {
            return jni::newArchive(env, bytes, version);
        }
    }
    Archive(unsigned int version);
    /// Reads the file, or else empties it and writes it anew. A file takes one field.
    Archive(bool read, const nivu::String &archivePath);
    Archive(bool read, const nivu::String &archivePath, unsigned int version);
    Archive(const Archive &other);

    // The archive's direction decides whether these read or write.
    %reads(InkField, kx::InkField)
    %reads(Segment, kx::Segment)
    %reads(InkItem, kx::InkItem)
    %reads(Int, int)
    %extend {
        void writeInkField(kx::InkField &written) { jni::transfer(*$self, written); }
        void writeSegment(kx::Segment &written) { jni::transfer(*$self, written); }
        void writeInkItem(kx::InkItem &written) { jni::transfer(*$self, written); }
        void writeInt(int value) { jni::transfer(*$self, value); }

        jbyteArray getBytes(JNIEnv *env) { return jni::writtenBytes(env, *$self); }
        static unsigned int getMaxSupportedVersion() { return kx::Archive::currentVersion; }
    }
    int getByteCount() const;
    unsigned int getVersion() const;
    void setVersion(unsigned int version);

    %equals(kx::Archive)
    %javaHashCode(0)  // equality is that of the stream, of which nothing that Java sees stays
};

/// Reads a file of test ink: fields with their names, configurations and comments.
class ItfReader {
public:
    %enumeration(kx::ItfReader, Error,
        NoError = 0, CannotOpenFile = 1, CannotReadFile = 2, MissingStringValue = 3,
        MissingIntegerValue = 4, InvalidIntegerValue = 5, MissingFloatValue = 6,
        InvalidFloatValue = 7, MissingInputUnitName = 8, InvalidInputUnitName = 9,
        MissingResourceName = 10, MissingResourceDirName = 11, MissingWordValue = 14)

    ItfReader(const nivu::String &path);
    ItfReader(const ItfReader &other);

    bool failed() const;
    Error errorCode() const;
    int errorLine() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);

    const nivu::List<nivu::String> &fields() const;
    InkField field(const nivu::String &name = preset) const;
    InputMethodConfig config(const nivu::String &name = preset) const;
    nivu::String comment(const nivu::String &name = preset) const;
    nivu::List<kx::InkItem> strokes() const;
};

/// Writes a file of test ink, which keeps strokes and typed text, but not what was read.
class ItfWriter {
public:
    %enumeration(kx::ItfWriter, Property, TimeStamps = 0, FullResourcePaths = 1)
    %enumeration(kx::ItfWriter, Error, NoError = 0, CannotCreateFile = 1, CannotWriteFile = 2)

    ItfWriter();
    ItfWriter(const ItfWriter &other);

    void enableProperty(Property property);
    void disableProperty(Property property);
    void setField(const InkField &field, const nivu::String &name = preset);
    void setConfig(const InputMethodConfig &config, const nivu::String &name = preset);
    void setComment(const nivu::String &comment, const nivu::String &name = preset);
    void addStroke(const InkItem &stroke);
    void addStrokes(const nivu::List<kx::InkItem> &strokes);
    void write(const nivu::String &path);

    bool failed() const;
    Error errorCode() const;
    int errorLine() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);
};

}  // namespace kx
