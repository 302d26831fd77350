/*
 * Checks that a debug record gathers streamed values, each followed by a blank, and that its
 * copies share one text, printed with a line end once they are gone unless it was pulled.
 */
#include "ink/inkdebug.h"

#include "core/point.h"
#include "gtest/gtest.h"
#include "support/collectedlog.h"

using kx::InkDebug;
using nivu::Log;
using support::CollectedLog;

namespace kx {

struct Blot {};
// Lives in the namespace of its type, so that argument-dependent lookup finds it from within the
// record.
std::ostream& operator<<(std::ostream& stream, const Blot&) {
    return stream << "blot";
}

}  // namespace kx

TEST(InkDebug, TakesInkValuesAmongTheOthers) {
    CollectedLog collected(Log::InkFields);
    InkDebug(Log::InkFields) << "a" << kx::Blot() << nivu::Point(3, 4) << kx::Blot();
    EXPECT_EQ(collected.text(), "a blot (3,4) blot \n");
}

TEST(InkDebug, PulledTextIsNotPrinted) {
    CollectedLog collected(Log::InkFields);
    {
        InkDebug record(Log::InkFields);
        record << "100%";
        {
            InkDebug copy(record);
            copy << 1;
            // While another copy still holds the record, a pull yields nothing and merely detaches
            // this copy, so what it streams afterwards is lost.
            EXPECT_EQ(copy.pullDebugString(), "");
            copy << "let go of";
        }
        EXPECT_EQ(record.pullDebugString(), "100% 1 ");
        EXPECT_EQ(InkDebug(Log::Runs).pullDebugString(), "");
    }
    EXPECT_EQ(collected.text(), "");
}

TEST(InkDebug, RecordPulledFromOneCopyIsPrintedByTheOther) {
    CollectedLog collected(Log::InkFields);
    {
        InkDebug record(Log::InkFields);
        record << "a";
        InkDebug(record).pullDebugString();
    }
    EXPECT_EQ(collected.text(), "a \n");
}
