#include "core/log.h"

#include <atomic>
#include <iomanip>
#include <mutex>
#include <utility>

#include "core/char.h"
#include "core/portable.h"
#include "core/rect.h"
#include "core/string.h"
#include "core/timestamp.h"

namespace nivu {

namespace {

constinit std::atomic<bool> timings{false};
constinit thread_local std::uint32_t mutedTypes = 0;

/// Wall clock in milliseconds.
std::atomic<std::int64_t>& timeRef() {
    static std::atomic<std::int64_t> reference{TimeStamp().milliseconds()};
    return reference;
}
// Time counts from the loading of the library, not from the first record.
[[maybe_unused]] const auto& timeRefAtLoad = timeRef();

struct Serialization {
    std::mutex mutex;
    String serializationFilePath;
};

/// Never destroyed: workers may still ask at exit.
Serialization& serialization() {
    static auto* shared = new Serialization;
    return *shared;
}

}  // namespace

std::ostream& operator<<(std::ostream& stream, const String& text) {
    return stream << '"' << text.string() << '"';
}

std::ostream& operator<<(std::ostream& stream, const Char& character) {
    // Up to its first zero byte: a null character must not cut the log line.
    return stream << '\'' << String(character).c_str() << '\'';
}

std::ostream& operator<<(std::ostream& stream, const Point& point) {
    return stream << '(' << toInt(point.x()) << ',' << toInt(point.y()) << ')';
}

std::ostream& operator<<(std::ostream& stream, const Rect& rect) {
    return stream << '(' << toInt(rect.getX()) << ',' << toInt(rect.getY()) << ' '
                  << toInt(rect.getWidth()) << 'x' << toInt(rect.getHeight()) << ')';
}

std::ostream& operator<<(std::ostream& stream, const TimeStamp& stamp) {
    return stream << "[ " << std::setw(8) << Log::elapsed(stamp) << " ms ] ";
}

constinit std::atomic<std::uint32_t> Log::activeFilter{0};

Log::Log(const Log& other) : record(other.record) {
    if (record)
        ++record->copies;
}

Log& Log::space() {
    if (record) {
        record->autoSpace = true;
        record->stream << ' ';
    }
    return *this;
}

Log& Log::nospace() {
    if (record)
        record->autoSpace = false;
    return *this;
}

Log& Log::maybeSpace() {
    if (record && record->autoSpace)
        record->stream << ' ';
    return *this;
}

void Log::enable(Flags<Type> types) {
    activeFilter |= types.word();
}

void Log::disable(Flags<Type> types) {
    activeFilter &= ~types.word();
}

Flags<Log::Type> Log::getFilter() {
    return activeFilter.load();
}

Log::Mute::Mute(Flags<Type> types) : before(mutedTypes) {
    mutedTypes |= types.word();
}

Log::Mute::~Mute() {
    mutedTypes = before.word();
}

bool Log::isTimingsEnabled() {
    return timings;
}

void Log::enableTimings(bool enabled) {
    timings = enabled;
}

void Log::setTimings(bool enabled) {
    timeRef() = TimeStamp().milliseconds();
    timings = enabled;
}

std::int64_t Log::elapsed(const TimeStamp& stamp) {
    return stamp - TimeStamp(timeRef());
}

void Log::enableSerialization(const String& path) {
    std::lock_guard<std::mutex> lock(serialization().mutex);
    serialization().serializationFilePath = path;
}

void Log::disableSerialization() {
    enableSerialization(String());
}

bool Log::serializationEnabled() {
    return !getSerializationFilePath().isEmpty();
}

String Log::getSerializationFilePath() {
    std::lock_guard<std::mutex> lock(serialization().mutex);
    return serialization().serializationFilePath;
}

void Log::trace(const char* format, va_list arguments) {
    if (isTimingsEnabled()) {
        std::ostringstream prefix;
        prefix << TimeStamp();
        jf_printf("%s", prefix.str().c_str());
    }
    jf_vprintf(format, arguments);
}

std::string Log::takeText() {
    const std::unique_ptr<Priv> last = release();
    return last ? last->stream.str() : std::string();
}

bool Log::isUnmuted(Flags<Type> types) {
    return (getFilter() & ~Flags<Type>(mutedTypes)).has(types);
}

void Log::open(Type type) {
    record = new Priv;
    record->type = type;
    if (isTimingsEnabled())
        record->stream << TimeStamp();
}

void Log::close() {
    const std::unique_ptr<Priv> last = release();
    if (last && isActive(last->type))
        jf_printf("%s\n", last->stream.str().c_str());
}

std::unique_ptr<Log::Priv> Log::release() {
    Priv* const released = std::exchange(record, nullptr);
    return std::unique_ptr<Priv>(released && --released->copies == 0 ? released : nullptr);
}

void logFmt(Log::Type type, const char* format, ...) {
    if (!Log::isActive(type))
        return;
    va_list arguments;
    va_start(arguments, format);
    Log::trace(format, arguments);
    va_end(arguments);
}

}  // namespace nivu
