#pragma once

#include "FileHandle.h"
#include "WriterResult.h"

#include <string_view>

namespace quor_velmic {

// Whether a file of this camera software has to be converted before anybody can read it.
bool IsFirstGeneration(std::string_view software);

// Converts a first-generation raw file. The result has no name and vanishes when it is closed.
[[nodiscard]] WriterResult ConvertFirstGeneration(FILE* source, FileHandle& converted);

} // namespace quor_velmic
