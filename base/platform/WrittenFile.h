#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <stop_token>

// The servers that the desktop's file manager shows get a new file only after it was closed. When they are
// full, or take no file of its size, nobody hears of it: the new file is then missing, empty or cut.

// Waits until the disk has all of an open file. True also where it can't be asked for that, as on some
// servers: they are trusted. False when something got lost.
bool FlushToDisk(int file);
// False as soon as the user stops, also while the disk is slow or hangs.
bool FlushUnlessStopped(int file, const std::stop_token& cancel);
// Opens it for reading as soon as the server has it. -1 with the error number when there is none.
int OpenWrittenFile(const XpString& path);
// Whether a file of this length has come where it was written to. XpErrFileDiskFull when its server has
// refused it.
XpResult CheckWrittenFile(const XpString& path, int64_t length);
