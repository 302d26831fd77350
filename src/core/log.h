#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <memory>
#include <ostream>
#include <sstream>
#include <string>
#include <type_traits>

#include "core/flags.h"

// The debug log, filtered by type, and the text forms of the core's values in it.

namespace nivu {

class Char;
class Point;
class Rect;
class String;
class TimeStamp;

std::ostream& operator<<(std::ostream& stream, const String& text);
std::ostream& operator<<(std::ostream& stream, const Char& character);
/// Coordinates are cut towards zero.
std::ostream& operator<<(std::ostream& stream, const Point& point);
std::ostream& operator<<(std::ostream& stream, const Rect& rect);
/// Relative to the log's time reference.
std::ostream& operator<<(std::ostream& stream, const TimeStamp& stamp);

/// One line of the debug log, open while a copy of it lives and printed when the last one ends.
///
/// A record whose type is not in the filter is inert: it costs next to nothing and prints
/// nothing. One thread at a time writes to a record; its copies may end on any.
class Log {
public:
    enum Type : unsigned int {
        InputMethods = 0x1,
        InkFields = 0x2,
        EngineLoading = 0x8,
        Drawing = 0x10,
        Setup = 0x20,
        Runs = 0x40,
        Engines = 0x80,
        Inputs = 0x100,
        StrokeLoss = 0x200,
        Tools = 0x800,
        Archives = 0x1000,
        Pens = 0x2000,
        Constraints = 0x4000
    };

    explicit Log(Type type) {
        if (isActive(type))
            open(type);
    }
    Log(const Log& other);
    Log& operator=(const Log&) = delete;
    virtual ~Log() {
        if (record)
            close();
    }

    /// Blanks after each following item, beginning with one now.
    virtual Log& space();
    virtual Log& nospace();
    /// A blank, unless blanks are off.
    virtual Log& maybeSpace();
    bool isSpacing() const { return record && record->autoSpace; }

    /// Writes the item's text form. Texts of the system's own types are those of the inserters
    /// above; a bool is "true" or "false".
    template <class T>
    Log& operator<<(const T& item) {
        write(item);
        return *this;
    }

    static void enable(Flags<Type> types = 0xFF);
    static void disable(Flags<Type> types = 0xFFFF);
    static Flags<Type> getFilter();
    /// Whether a record of this type would be live on this thread now.
    static bool isActive(Flags<Type> types) {
        return types.has(activeFilter.load()) && isUnmuted(types);
    }

    /// Keeps records of some types silent on this thread while it lives.
    class Mute {
    public:
        explicit Mute(Flags<Type> types);
        ~Mute();
        Mute(const Mute&) = delete;
        Mute& operator=(const Mute&) = delete;

    private:
        Flags<Type> before;
    };

    static bool isTimingsEnabled();
    static void enableTimings(bool enabled);
    /// Also moves the time reference to now.
    static void setTimings(bool enabled);
    /// Milliseconds from the time reference to the stamp.
    static std::int64_t elapsed(const TimeStamp& stamp);

    /// Where recognisers write a copy of each engine input; empty when they shall not.
    static void enableSerialization(const String& path);
    static void disableSerialization();
    static bool serializationEnabled();
    static String getSerializationFilePath();

    /// Prints at once, whatever the filter.
    static void trace(const char* format, va_list arguments);

protected:
    /// Lets go of the record; gives its text when this was the last copy, else nothing.
    std::string takeText();

    template <class T>
    void write(const T& item) {
        if (!record)
            return;
        if constexpr (std::is_same_v<T, bool>)
            record->stream << (item ? "true" : "false");
        else
            record->stream << item;
        maybeSpace();
    }

private:
    struct Priv {
        std::ostringstream stream;
        std::atomic<int> copies = 1;
        Type type;
        bool autoSpace = true;
    };

    static bool isUnmuted(Flags<Type> types);
    void open(Type type);
    void close();
    /// Lets go of the record; gives it when this was the last copy.
    std::unique_ptr<Priv> release();

    static std::atomic<std::uint32_t> activeFilter;

    Priv* record = nullptr;  ///< null when inert
};

/// Prints when the type is in the filter.
void logFmt(Log::Type type, const char* format, ...) __attribute__((format(printf, 2, 3)));

}  // namespace nivu
