#pragma once

#include "document/metadata.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// What documents and pages share: their metadata, a JSON object in the engine, read and written
/// as `Metadata`. Any thread may call it. Values nest at most 64 levels deep.
class MetadataHolder {
public:
    MetadataHolder();
    virtual ~MetadataHolder();
    MetadataHolder(const MetadataHolder&) = delete;
    MetadataHolder& operator=(const MetadataHolder&) = delete;

    /// The owner's metadata object, or null; the caller releases it.
    virtual _kxReference* acquireEngineMetadata() const = 0;

    /// A JSON value that the caller releases. Null when any value in it is null, of an unknown type
    /// or nested too deeply.
    _kxReference* createMetada(const Metadata& value) const;

    /// A null object, here and below, is the owner's metadata object.
    bool setMetadataValueForKey(const Metadata& value, const String& key,
                                _kxReference* object = nullptr);
    /// Leaves `out` as it is when the key is absent.
    bool getMetadataForKey(Metadata& out, const String& key) const;
    /// Appends a new value for each member that is not null.
    void getAllMetadata(Map<String, Metadata*>& out, _kxReference* object = nullptr) const;
    bool getMetadataFromJSonObject(Metadata& out, _kxReference* value) const;

protected:
    double numberForKey(const String& key, double absent = 0) const;

    _kxReference* const engine;  ///< null when there is none
};

/// Logs how many objects the engine has and allows, behind the prefix.
void logEngineObjects(const char* prefix);

}  // namespace nivu
