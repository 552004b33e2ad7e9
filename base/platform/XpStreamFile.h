#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>

// Opens a file for reading in any order, or a copy of it where its server or camera only sends it from start
// to end. Returns null when that fails, with the reason in `result`, which may be null.
std::FILE* XpOpenStream(const XpString& path, XpResult* result = nullptr);

// Whether the stream is that of a file, rather than of memory.
bool XpIsFileStream(std::FILE* stream);

// Reads from the stream's file without using the stream's position or buffer, so that several threads can
// read different parts at the same time. XpErrFileEndOfFile when not all of the bytes are there.
XpResult XpReadStreamFile(std::FILE* stream, int64_t offset, void* bytes, size_t count);
