#pragma once

#include "XpImageIo.h"

// JPEG pictures: files, and those inside raw files. They always come upright and in sRGB.
class XpImageIoJpeg : public XpImageIo
{
public:
    // Centres pictures in a dark grey frame of these proportions; a side of 0 stands for no frame.
    void SetFrame(XpSize frame) { m_frame = frame; }

    using XpImageIo::GetICCProfileAsBytes;
    using XpImageIo::Load;
    using XpImageIo::LoadThumbnail;
    Picture Load(XpAbstractFile* file, int64_t offset, xpint32 divisor, XpImageIoProgressCallback* progress,
                 bool convert, bool orient) override;
    // Returns the thumbnail in the picture's tags, without the black bars that it may have.
    Picture LoadThumbnail(XpAbstractFile* file, int64_t offset) override;
    std::unique_ptr<XpMemoryFile> GetICCProfileAsBytes(XpAbstractFile* file, int64_t offset) override;
    // XpErrImageTagMissing when the picture has no tags.
    XpResult CheckFormat(XpAbstractFile* file, int64_t offset) override;

    // Adds the resolution to tags that lack it, from the JFIF segment: many scans have it only there. Makes
    // the tags when there are none.
    static void AddOuterResolution(XpAbstractFile* file, XpSharedPtr<XpTiffTagManager>* tags);

protected:
    XpResult ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw) override;

private:
    struct Description;

    Picture Decode(XpAbstractFile* file, int64_t offset, xpint32 divisor, XpImageIoProgressCallback* progress,
                   Description* description);

    XpSize m_frame;
};
