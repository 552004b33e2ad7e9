#pragma once

#include "XpJpegSegments.h"

class XpAbstractFile;
class XpImageIoProgressCallback;

// The trailer of a JPEG file is what follows the picture and its previews: the film of a motion photo, or
// captions of some programs. Others find it by its distance from the end of the file, so it must stay there.

// Copies the trailer unchanged to the end of another file. XpErrCancelled when `progress`, which may be null,
// answers anything but 0.
XpResult AppendJpegTrailer(XpAbstractFile* source, XpAbstractFile* target,
                           XpImageIoProgressCallback* progress);

// For a copy without the film: changes the segments so that they no longer announce one.
void ForgetFilm(XpForeignSegments* segments);
