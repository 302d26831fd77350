/*
 * Exercises logging from streamed items to the entries that come out. Most tests open a
 * CollectedLog, write through Log, logFmt, jf_printf or a trace stream, and compare the collected
 * entries with the expected text. A Log gathers its items and writes them when its last copy ends,
 * which is why many tests put it in an inner scope. The filter, timings and serialization path are
 * static state of Log, so a test that changes them must restore them or leave that to a guard
 * object.
 */
#include "core/log.h"

#include <atomic>
#include <limits>
#include <thread>

#include "core/char.h"
#include "core/portable.h"
#include "core/rect.h"
#include "core/string.h"
#include "core/timestamp.h"
#include "core/tracestream.h"
#include "gtest/gtest.h"
#include "support/collectedlog.h"

using nivu::Log;
using support::CollectedLog;

namespace {

/// Timings on for one test.
struct Timings {
    // The setting is static, so the destructor has to reset it even when an ASSERT leaves the test
    // early; otherwise later tests would see the timing prefix.
    Timings() { Log::setTimings(true); }
    ~Timings() { Log::setTimings(false); }
};

}  // namespace

TEST(Log, WritesEachItemsTextForm) {
    // Items are followed by a space unless nospace() is on, and space() adds the missing one at
    // once: 1 without a space, then space(), 2 and 3 give "1 2 3 ". A null C string ends the text,
    // so "lost" does not appear.
    const struct {
        void (*write)(Log&);
        const char* expected;
    } cases[] = {
        {[](Log& log) { log << "a" << 5 << 'b'; }, "a 5 b "},
        {[](Log& log) {
             // Percent signs must come out as written, so streamed text may not be used as a
             // format.
             log << "100%"
                 << "%s%n";
         },
         "100% %s%n "},
        {[](Log& log) { log << true << 1.5f << 1e20 << 65535u; }, "true 1.5 1e+20 65535 "},
        {[](Log& log) { log << nivu::String("word") << nivu::Char("é"); }, "\"word\" 'é' "},
        {[](Log& log) { log << nivu::Char() << "after"; }, "'' after "},
        {[](Log& log) { log << nivu::Point(1.9f, -1.9f); }, "(1,-1) "},
        {[](Log& log) { log << nivu::Rect(0, 0, 10, 20); }, "(0,0 10x20) "},
        {[](Log& log) { log.nospace() << 1 << 2; }, "12"},
        {[](Log& log) { (log.nospace() << 1).space() << 2 << 3; }, "1 2 3 "},
        {[](Log& log) { log << "kept" << static_cast<const char*>(nullptr) << "lost"; }, "kept "},
    };
    for (const auto& c : cases) {
        CollectedLog collected(Log::InputMethods);
        {
            // The inner scope ends the Log, and with it writes the entry, before the entries are
            // compared.
            Log log(Log::InputMethods);
            c.write(log);
        }
        const std::vector<support::LogEntry> line = {{3, "NIVU", c.expected + std::string("\n")}};
        EXPECT_EQ(collected.entries(), line);
    }
}

TEST(Log, PrintsOnceWhenTheLastCopyEnds) {
    CollectedLog collected(Log::Runs);
    {
        Log first(Log::Runs);
        // The temporary copy ends with this statement but shares its text with first, so nothing
        // is written yet and "inner" stays ahead of "outer".
        Log(first) << "inner";
        first << "outer";
        EXPECT_EQ(collected.text(), "");
    }
    EXPECT_EQ(collected.text(), "inner outer \n");
}

TEST(Log, DropsWhatTheFilterLeavesOut) {
    CollectedLog collected(Log::Runs);
    Log(Log::Engines) << "never live";
    nivu::logFmt(Log::Engines, "%s", "never live");
    {
        Log log(Log::Runs);
        log << "live no more";
        // The filter counts again when the Log ends: text gathered while the type was enabled is
        // dropped here.
        Log::disable(Log::Runs);
    }
    EXPECT_EQ(collected.text(), "");
    // Without an argument, all eight filter bits are set, so Engines gets through below.
    Log::enable();
    EXPECT_EQ(Log::getFilter(), 0xFF);
    nivu::logFmt(Log::Engines, "%d%%", 5);
    EXPECT_EQ(collected.text(), "5%");
}

TEST(Log, TimingsPrecedeTheText) {
    CollectedLog collected(Log::Runs);
    const nivu::TimeStamp before;
    const Timings timings;
    EXPECT_LE(Log::elapsed(before), 0);
    const nivu::TimeStamp last(std::numeric_limits<std::int64_t>::max());
    // One step past the largest 64-bit stamp must still count as one more, so the result may not
    // be clamped there.
    EXPECT_EQ(Log::elapsed(last.shifted(1)), Log::elapsed(last) + 1);
    Log(Log::Runs) << "x";
    nivu::logFmt(Log::Runs, "y");
    const auto entries = collected.entries();
    // Log puts prefix and text into one entry, while logFmt writes its prefix as an entry of its
    // own: one plus two makes three.
    ASSERT_EQ(entries.size(), 3u);
    // The number is padded on the left. Characters 8 and 9 hold its varying end and are skipped,
    // which works while the time fits into two characters.
    EXPECT_EQ(entries[0].text.substr(0, 8), "[       ");
    EXPECT_EQ(entries[0].text.substr(10), " ms ] x \n");
    EXPECT_EQ(entries[1].text.substr(10), " ms ] ");
    EXPECT_EQ(entries[2].text, "y");
}

TEST(Log, MutesNestAndEnd) {
    CollectedLog collected(Log::InkFields | Log::Runs);
    {
        const Log::Mute outer(Log::InkFields);
        { const Log::Mute inner(Log::InkFields | Log::Runs); }
        Log(Log::InkFields) << "muted";
        Log(Log::Runs) << "heard";
        // A mute leaves the filter itself untouched. The inner mute's end has freed Runs, but
        // InkFields stays silent until outer ends too.
        EXPECT_TRUE(Log::getFilter().has(Log::InkFields));
    }
    Log(Log::InkFields) << "again";
    EXPECT_EQ(collected.text(), "heard \nagain \n");
}

TEST(LogThreads, SettingsHoldWhateverOthersDo) {
    CollectedLog collected(Log::InkFields);
    // Two threads of 500 rounds add one per round, so a total of 1000 shows that every mute took
    // effect in its own thread.
    std::atomic<int> muted{0};
    const auto work = [&](Log::Type own, const char* path) {
        return [&muted, own, path] {
            for (int i = 0; i < 500; ++i) {
                Log::enable(own);
                Log::enableSerialization(path);
                // Both paths have 26 bytes, so the length holds whichever thread wrote last;
                // another value would mean a half-written path.
                EXPECT_EQ(Log::getSerializationFilePath().byteCount(), 26);
                Log::enableTimings(i % 2);
                {
                    const Log::Mute mute(Log::InkFields);
                    muted += !Log::isActive(Log::InkFields);
                }
                // The other thread may be inside its mute at this moment, so a mute may count only
                // for the thread that made it.
                EXPECT_TRUE(Log::isActive(Log::InkFields));
                Log(Log::InkFields) << "line";
                Log::disable(own);
            }
            // The last round has disabled the type; enabling it again lets the final filter show
            // that no thread's change was lost.
            Log::enable(own);
        };
    };
    std::thread a(work(Log::Runs, "/somewhere/on/the/device/a"));
    std::thread b(work(Log::Engines, "/somewhere/on/the/device/b"));
    a.join();
    b.join();
    EXPECT_EQ(muted, 1000);
    EXPECT_EQ(Log::getFilter(), Log::InkFields | Log::Runs | Log::Engines);
    EXPECT_EQ(collected.entries().size(), 1000u);
    EXPECT_TRUE(Log::serializationEnabled());
    Log::disableSerialization();
    Log::enableTimings(false);
    EXPECT_FALSE(Log::serializationEnabled());
}

TEST(Portable, WritesOneEntryWhateverItsLength) {
    // The added digit makes texts of 1, 1024, 1025 and 5001 characters, on both sides of 1024.
    for (const int length : {0, 1023, 1024, 5000}) {
        CollectedLog collected;
        const std::string text(static_cast<size_t>(length), 'x');
        EXPECT_EQ(jf_printf("%s%d", text.c_str(), 7), length + 1);
        ASSERT_EQ(collected.entries().size(), 1u);
        EXPECT_EQ(collected.text(), text + "7");
    }
}

TEST(Portable, AssertionNamesItsPlace) {
    CollectedLog collected;
    nivu::reportAssertion("src/ink/inkfield", 2969);
    EXPECT_EQ(collected.text(), "\nsrc/ink/inkfield(2969): assertion detected\n");
}

TEST(TraceStream, WritesWhatIsFlushedAsOneEntry) {
    CollectedLog collected;
    {
        nivu::trace_streambuf buffer;
        std::ostream stream(&buffer);
        // The first flush writes "50% 1", the second finds nothing and adds no entry. The 1025
        // characters overflow the buffer, so one entry follows at once and the rest when the
        // buffer is destroyed.
        stream << "50% " << 1 << std::flush << std::flush << std::string(1025, 'x');
        EXPECT_EQ(collected.entries().size(), 2u);
    }
    ASSERT_EQ(collected.entries().size(), 3u);
    EXPECT_EQ(collected.text(), "50% 1" + std::string(1025, 'x'));
}

TEST(TraceStream, HandsOnByteByByteWithoutABuffer) {
    struct Chunks : nivu::buffer_streambuf {
        Chunks() : buffer_streambuf(0) {}
        void writeString(const std::string& chunk) override { written += chunk + '|'; }
        std::string written;
    } buffer;
    // As a signed char, \xFF equals -1, the usual end-of-file value, and must still be passed on
    // as a byte.
    std::ostream(&buffer) << "ab\xFF" << std::flush;
    EXPECT_EQ(buffer.written, "a|b|\xFF|");
}
