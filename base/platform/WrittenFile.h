#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <stop_token>

// Servers that were opened in the desktop's file manager get a new file only after it was closed. When they
// are full, or refuse files of its size, the program gets no error: the new file is then missing, empty or
// cut off.

// Waits until the disk has all of an open file. Returns false when something got lost. Servers that can't be
// asked to do this are trusted.
bool FlushToDisk(int file);
// The same, but returns false as soon as the user cancels, even while the disk is slow or hangs.
bool FlushUnlessStopped(int file, const std::stop_token& cancel);
// Opens a file for reading that was just written, as soon as its server has it. Returns -1 when there is
// none, with the reason in errno.
int OpenWrittenFile(const XpString& path);
// Checks that a file that was just written is there, with at least this length. XpErrFileDiskFull when its
// server has refused it.
XpResult CheckWrittenFile(const XpString& path, int64_t length);
