#pragma once

#include "XpJpegSegments.h"

class XpAbstractFile;
class XpImageIoProgressCallback;

// What stands behind the pictures of a JPEG file: the film of a moving picture, or captions of some programs.
// Whoever looks for it counts from the end of the file.

// Copies it, as it is, to the end of another file. Further pictures, with which cameras and we follow the
// first one, stay behind. XpErrCancelled when `progress`, which may be null, answers anything but 0.
XpResult AppendJpegTrailer(XpAbstractFile* source, XpAbstractFile* target,
                           XpImageIoProgressCallback* progress);

// For a copy without the film: its segments don't promise one any more.
void ForgetFilm(XpForeignSegments* segments);
