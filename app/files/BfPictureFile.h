#pragma once

#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpImageIo.h"
#include "XpJpegSegments.h"
#include "XpResult.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <optional>

// How developed pictures become JPEG and TIFF files, for saves and the batch. No document is needed.

// A picture, and what else goes into its file.
struct BfPictureFile
{
    const XpPixmapBase* pixmap = nullptr;       // as developed, not turned
    XpSharedPtr<XpTiffTagManager> sourceTags;   // of the file that it was developed from; may be empty
    std::optional<uint32_t> stars;              // in place of those in the tags, which may be older
    XpForeignSegments foreign;                  // of that file, when it is a JPEG file
    XpString trailerSource;                     // the JPEG file whose trailer (XpJpegTrailer.h) is added
    XpColorSpace colorSpace = XpColorSpaceSrgb; // of the pixels
    int orientation = 0;                        // the quarter turns, to the left, that show it upright
    bool isIntoSource = false;                  // the target is the file that it was developed from
    // In pixels of the pixmap; empty for all of it. The part inside is written when `trim` is set, else the
    // whole picture in the rectangle's size.
    XpRect rectangle;
    bool trim = false;
};

// Whether the target is a link to a file of another kind, such as a raw file or a settings file of the user,
// which would be lost.
bool BfLeadsToOtherKind(const XpString& target);
// Finds out before the long development what would stop a save at its very end: a write-protected file or
// folder, or such a link (XpErrFileExists).
XpResult BfCheckTarget(const XpString& target);

// These write the file beside its target, which it replaces in one step when it is complete and on the disk.
// After a failure the target is as before (but see XpReplaceFile) and nothing else is left. XpErrCancelled
// when `progress`, which may be null, has returned anything but 0; it is asked for the last time right before
// the target is replaced.

// From an XpPixmapYCbCr8; quality 1 to 100.
XpResult BfWriteJpegFile(const XpString& target, const BfPictureFile& picture, int quality,
                         XpImageIoProgressCallback* progress);
// From an XpPixmapRGB8 for 8 bits per sample, or an XpPixmapRGB16 for 16.
XpResult BfWriteTiffFile(const XpString& target, const BfPictureFile& picture, int bitsPerSample,
                         XpImageIoProgressCallback* progress);

// The JPEG quality, 1 to 100, behind one of the qualities that users choose from: 0 low, 1 medium, 3 best,
// anything else high.
int BfGetJpegQuality(int qualityIndex);
