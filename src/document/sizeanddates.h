#pragma once

#include <array>
#include <atomic>

#include "document/metadataholder.h"

namespace nivu {

/// The five numbers that a document and a page keep in their metadata, each under keys of its own.
/// Any thread may call it.
class SizeAndDates : public MetadataHolder {
public:
    bool setWidth(float width) { return set(Width, width); }
    float width() const { return static_cast<float>(get(Width)); }
    bool setHeight(float height) { return set(Height, height); }
    float height() const { return static_cast<float>(get(Height)); }
    bool setCreationDate(double date) { return set(CreationDate, date); }
    double creationDate() const { return get(CreationDate); }
    bool setModificationDate(double date) { return set(ModificationDate, date); }
    double modificationDate() const { return get(ModificationDate); }
    bool setReadDate(double date) { return set(ReadDate, date); }
    double readDate() const { return get(ReadDate); }

protected:
    enum Number : std::size_t { Width, Height, CreationDate, ModificationDate, ReadDate, Count };
    using Keys = std::array<const char*, Count>;
    /// Whether a getter asks the engine, or gives what was last read or written through this
    /// object.
    enum class Getters { Ask, Remember };

    SizeAndDates(const Keys& keys, Getters getters) : keys(keys), getters(getters) {}

    double read(Number number, double absent = 0) const {
        return known[number] = numberForKey(keys[number], absent);
    }
    double remembered(Number number) const { return known[number]; }

    const Keys keys;

private:
    double get(Number number) const {
        return getters == Getters::Ask ? read(number) : remembered(number);
    }
    bool set(Number number, double value) {
        known[number] = value;
        return setMetadataValueForKey(Metadata(value), keys[number]);
    }

    const Getters getters;
    mutable std::array<std::atomic<double>, Count> known{};
};

}  // namespace nivu
