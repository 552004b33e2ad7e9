#pragma once

#include "XpResult.h"

#include <cstdint>

int64_t XpGetCurrentTime(); // seconds since 1970

// The version in the numbering of the system that the program's minimum is stated in (10.3), which
// every system that this build starts on meets.
XpResult XpGetOSVersion(int* platform, int* major, int* minor);

// For a program that is about to end and has nothing more to save: should threads of it wait for a disk that
// no longer answers, it ends after so many seconds all the same.
void XpEndProcessWithin(unsigned seconds);
