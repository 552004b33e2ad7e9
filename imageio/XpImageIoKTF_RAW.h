#pragma once

#include "XpFileType.h"
#include "XpImageIo.h"

// The pictures that raw files carry beside their raw data: a large preview and a thumbnail, both JPEG. These
// are read through a path only.
class XpImageIoKTF_RAW : public XpImageIo
{
public:
    XpImageIoKTF_RAW() = default;
    explicit XpImageIoKTF_RAW(XpFileType fileType) : m_fileType(fileType) {}

    using XpImageIo::Load;
    using XpImageIo::LoadScaled;
    using XpImageIo::SetOrientation;
    Picture Load(const XpString& path, xpint32 divisor, XpImageIoProgressCallback* progress, bool convert,
                 bool orient) override;
    // Like Load, with the picture centred in a dark grey frame of these proportions.
    Picture LoadInFrame(const XpString& path, XpSize frame, xpint32 divisor,
                        XpImageIoProgressCallback* progress, bool convert, bool orient);
    Picture LoadScaled(const XpString& path, XpSize maxSize, XpImageIoProgressCallback* progress,
                       bool convert, bool orient) override;
    Picture LoadThumbnail(const XpString& path) override;
    // Always fails with XpErrImageNotImplemented.
    Picture LoadThumbnail(XpAbstractFile* file, int64_t offset) override;
    // XpErrImageNotImplemented for KTF files and PNX files of the first generation.
    XpResult SetOrientation(const XpString& path, int quarterTurns) override;
    XpResult CheckFormat(XpAbstractFile* file, int64_t offset) override;

    // Whether a PNX file is one of the first generation, which is converted before it is saved.
    static bool IsPnx10File(const XpString& path);

protected:
    XpTiffTagKind GetTiffTagKind() const override;
    XpResult ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw) override;
    void SetPath(const XpString& path) override { m_fileType = XpGetFileTypeCode(path); }

private:
    Picture LoadEmbedded(XpAbstractFile* file, uint32_t offset, xpint32 divisor, XpSize frame);

    XpFileType m_fileType{};
};
