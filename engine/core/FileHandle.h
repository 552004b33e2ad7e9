#pragma once

#include <cstdio>
#include <memory>

namespace quor_velmic {

struct CloseFile
{
    void operator()(FILE* file) const { fclose(file); }
};

// A file that is only read, so that an error while it is closed doesn't matter.
using FileHandle = std::unique_ptr<FILE, CloseFile>;

} // namespace quor_velmic
