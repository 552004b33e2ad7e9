#pragma once

#include "FileHandle.h"
#include "WriterResult.h"

namespace quor_velmic {

// Converts a first-generation raw file, even one that is cut off (`isCutOff`). The converted file has no name
// and vanishes when it is closed.
[[nodiscard]] WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted,
                                                  bool* isCutOff = nullptr);

} // namespace quor_velmic
