#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>

// For reading in any order. A copy of the file where its server or camera sends it from start to end only.
// `result`, which may be null, tells why there is none: when asked later, the file may be there again.
std::FILE* XpOpenStream(const XpString& path, XpResult* result = nullptr);

// Whether the stream is that of a file, rather than of memory.
bool XpIsFileStream(std::FILE* stream);

// Reads from the stream's file, whatever its position and buffer, so that several threads can read different
// parts at the same time. XpErrFileEndOfFile when not all of the bytes are there.
XpResult XpReadStreamFile(std::FILE* stream, int64_t offset, void* bytes, size_t count);
