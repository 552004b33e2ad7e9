#pragma once

#include <cstdint>

int64_t XpGetCurrentTime(); // seconds since 1970

// Call this first in a program. It may have been started without standard streams: then the next files that
// it opens would get their numbers, and messages would be written into these files.
void XpOpenStandardStreams();

// Call this when the program is about to end and has nothing more to save. It then ends after this many
// seconds at the latest, even if a thread still waits for a disk that no longer answers.
void XpEndProcessWithin(unsigned seconds);
