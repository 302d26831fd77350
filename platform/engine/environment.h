#pragma once

#include "hwr/engineapi.h"

namespace kelantor {

/// The one environment of the process, which every engine's reference leads to. It is there before
/// the first engine and stays to the end.
const engineapi::EngineRecord& environmentRecord();

}  // namespace kelantor
