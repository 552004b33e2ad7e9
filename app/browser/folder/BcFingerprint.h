#pragma once

#include "XpString.h"

// Tells which picture a file holds, under whatever name. All texts are empty for a missing file.
struct BcFingerprint
{
    XpString state;      // of the file: while that stays, so does the picture
    XpString content;    // of some pixels: whoever writes tags, stars or settings into the file leaves them
    XpString taken;      // when, and with which camera: stays when the pixels are edited
    XpString frame;      // of those taken in that second: stays too, and is empty when the file doesn't tell
    int64_t written = 0; // the second since which the file holds it
    int64_t seen = 0;    // the second in which all this was read
};

BcFingerprint BcReadFingerprint(const XpString& path);
// Only the content.
XpString BcReadPixels(const XpString& path);
