// Time stamps, and the debug log with its switches.

%{
#include "core/log.h"
#include "core/timestamp.h"
#include "ink/inkdebug.h"
%}

%rename(KxTimeStamp) nivu::TimeStamp;

namespace nivu {

/// A point in time, in milliseconds since 1970.
class TimeStamp {
public:
    %enumeration(nivu::TimeStamp, Type, WallClock = 0, ThreadCpuTime = 1)

    /// The present time. An int is a clock: for a time of your own write 1000L.
    TimeStamp(Type clock = preset);
    TimeStamp(long milliseconds);
    TimeStamp(const TimeStamp &other);

    long milliseconds() const;
    long millisecondsTo(const TimeStamp &other) const;
    long elapsed(Type clock = preset) const;
    TimeStamp shifted(long milliseconds) const;

    int hashCode() const;
    %equality(nivu::TimeStamp)
    %order(nivu::TimeStamp)
};

/// Tells what the library does: on a desk on the standard error stream, on Android in its log.
class Log {
public:
    %enumeration(nivu::Log, Type,
        InputMethods = 0x1, InkFields = 0x2, EngineLoading = 0x8, Drawing = 0x10, Setup = 0x20,
        Runs = 0x40, Engines = 0x80, Inputs = 0x100, StrokeLoss = 0x200, Tools = 0x800,
        Archives = 0x1000, Pens = 0x2000, Constraints = 0x4000)

    Log(Type type);
    Log(const Log &other);

    /// Any of Type, added up.
    static void enable(int types = preset);
    /// Any of Type, added up.
    static void disable(int types = preset);
    %extend { static int getFilter() { return nivu::Log::getFilter().word(); } }

    static void enableTimings(bool enabled);
    static void setTimings(bool enabled);
    static bool isTimingsEnabled();
    static long elapsed(const TimeStamp &stamp);

    static void enableSerialization(const nivu::String &path);
    static void disableSerialization();
    static bool serializationEnabled();
    static nivu::String getSerializationFilePath();
};

}  // namespace nivu

namespace kx {

class InkDebug : public nivu::Log {
public:
    InkDebug(nivu::Log::Type type);
    InkDebug(const InkDebug &other);
};

}  // namespace kx

// Java's text is never taken for a format.
%rename(logFmt) logText;
%inline %{
static void logText(nivu::Log::Type type, const char *text) {
    if (text) nivu::logFmt(type, "%s", text);
}
%}
