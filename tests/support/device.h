#pragma once

#include <iosfwd>

#include "support/pen.h"

namespace support {

/// What tells the system of a stroke. A test's pens draw ideal ones: evenly spaced, to a fraction
/// of a pixel. A device tells whole pixels at a steady rate, from a hand that slows down at corners
/// and rests at the end, so that points repeat there.
///
///     for (const Device device : everyDevice)
///         writing.put(told(writer.scratchOut(word), device));
enum class Device { Ideal, At60Hertz, At240Hertz };

inline constexpr Device everyDevice[] = {Device::Ideal, Device::At60Hertz, Device::At240Hertz};

PenStroke told(const PenStroke& drawn, Device device);
PenInk told(const PenInk& drawn, Device device);

std::ostream& operator<<(std::ostream& out, Device device);

}  // namespace support
