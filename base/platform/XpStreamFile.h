#pragma once

#include "XpResult.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>

// Whether the stream is that of a file, rather than of memory.
bool XpIsFileStream(std::FILE* stream);

// Reads from the stream's file, whatever its position and buffer, so that several threads can read different
// parts at the same time. XpErrFileEndOfFile when not all of the bytes are there.
XpResult XpReadStreamFile(std::FILE* stream, int64_t offset, void* bytes, size_t count);
