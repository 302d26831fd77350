#pragma once

#include "documents/files.h"

namespace kelantor {

/// The document of a file that `isDocumentFile`; fails on anything but a whole, sound one.
Ref<Object> loadDocument(InputFile& file, std::string path);

}  // namespace kelantor
