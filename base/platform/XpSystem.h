#pragma once

#include <cstdint>

int64_t XpGetCurrentTime(); // seconds since 1970

// First thing in a program: whoever has started it may have closed the standard streams, whose numbers would
// go to the next files, and what is said aloud into these.
void XpOpenStandardStreams();

// For a program that is about to end and has nothing more to save: should threads of it wait for a disk that
// no longer answers, it ends after so many seconds all the same.
void XpEndProcessWithin(unsigned seconds);
