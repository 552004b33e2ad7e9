#pragma once

#include "FileHandle.h"
#include "WriterResult.h"

namespace quor_velmic {

// Converts a first-generation raw file, also one that ends before its picture does. The result has no name
// and vanishes when it is closed.
[[nodiscard]] WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted,
                                                  bool* isCutOff = nullptr);

} // namespace quor_velmic
