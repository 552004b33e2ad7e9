#pragma once

#include "XpImageIo.h"
#include "XpJpegSegments.h"

// Writes JPEG files: the picture with the tags of its source, a thumbnail and a colour profile, and behind it
// a preview for screens. An index of both pictures tells where the preview is, and so does the maker note if
// there is one.
class XpImageIoJpegYCbCr
{
public:
    // The pixels are sRGB unless `adobeRgb`, or Save gets a profile that says otherwise. The quality is that
    // of the JPEG library, 1 to 100. The software's name goes into the file.
    XpImageIoJpegYCbCr(bool adobeRgb, int quality, const XpString& softwareName)
        : m_adobeRgb(adobeRgb), m_quality(quality), m_softwareName(softwareName)
    {
    }

    // Writes an XpPixmapYCbCr8. `output` is empty and open for reading and writing; the caller closes it.
    // `sourceTags`, `progress`, `profile` and `resizeTo` may be null. `crop`: the part to be written, all 0
    // for the whole picture; afterwards it covers the written picture. `quarterTurns`: counter-clockwise, for
    // the Orientation tag; 4 keeps the source's. `trimmed`: the picture is only a part of its source, so what
    // the maker note says about the whole frame is removed. `sourceSegments`: what the source holds of other
    // programs beside its tags. `isIntoSource`: the picture replaces its source (see UpdateExportTags).
    XpResult Save(const XpPixmapBase* pixmap, const XpSharedPtr<XpTiffTagManager>& sourceTags,
                  XpAbstractFile* output, XpImageIoProgressCallback* progress, XpRect* crop, int quarterTurns,
                  XpAbstractFile* profile, bool trimmed, const XpRect* resizeTo,
                  const XpForeignSegments& sourceSegments = {}, bool isIntoSource = false);

private:
    bool m_adobeRgb;
    int m_quality;
    XpString m_softwareName;
};
