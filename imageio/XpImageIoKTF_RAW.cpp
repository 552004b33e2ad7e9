#include "XpImageIoKTF_RAW.h"

#include "XpCropRotate.h"
#include "XpFile.h"
#include "XpImageIoJpeg.h"
#include "XpOrientation.h"
#include "XpPathText.h"
#include "XpResize.h"
#include "XpSrgbConversion.h"

namespace {

enum Tag : uint16_t
{
    TAG_WIDTH = 256,
    TAG_HEIGHT = 257,
    TAG_MODEL = 272,
    TAG_RAW_DIRECTORIES = 330,
    TAG_JPEG_OFFSET = 513,
    // Of the maker note. The sizes are height, then width.
    TAG_MODEL_NUMBER = 0xB001,
    TAG_FULL_SIZE = 0xB02B,
    TAG_PREVIEW_SIZE = 0xB02C,
};

constexpr XpSize thumbnailSize{160, 120};

XpSize ReadSize(const XpTiffTagIFD& ifd)
{
    uint32_t width = 0;
    uint32_t height = 0;
    (void)ReadIntegerTag(ifd, TAG_WIDTH, &width);
    (void)ReadIntegerTag(ifd, TAG_HEIGHT, &height);
    return {xpint32(width), xpint32(height)};
}

XpSize ReadMakerSize(const XpTiffTagIFD* makerNote, uint16_t tag)
{
    if (!makerNote)
        return {};
    return {xpint32(makerNote->GetLong(tag, false, 1)), xpint32(makerNote->GetLong(tag, false, 0))};
}

bool IsEmpty(XpSize size)
{
    return size.w == 0 || size.h == 0;
}

// Returns the size of the picture. The raw directories of some cameras give that of the sensor instead.
XpSize ReadFullSize(const XpTiffTagManager& tags)
{
    const XpTiffTagIFD& ifd = *tags.GetIFD(0);
    XpSize size = ReadSize(ifd);
    if (!IsEmpty(size)) {
        const XpString model = ifd.GetAscii(TAG_MODEL);
        return model == "KPC-T410" ? XpSize{3264, 2448} : model == "KPC-M2" ? XpSize{3072, 2304} : size;
    }
    const auto* directories = dynamic_cast<const XpTiffTagDataIFD*>(ifd.FindTag(TAG_RAW_DIRECTORIES));
    if (!directories)
        return {};
    const XpTiffTagIFD* makerNote = tags.GetMakerNoteIFD();
    if (directories->GetIFDCount() == 1) {
        size = ReadSize(*directories->GetIFD(0));
        const uint16_t model = makerNote ? makerNote->GetShort(TAG_MODEL_NUMBER) : 0;
        if (model == 2)
            size = {3888, 2592};
        else if (model == 256)
            size = {3872, 2592};
    }
    const XpSize fullSize = ReadMakerSize(makerNote, TAG_FULL_SIZE);
    return IsEmpty(fullSize) ? size : fullSize;
}

// Removes the bars that thumbnails have beside pictures of other proportions than theirs.
XpResult CropThumbnail(XpPixmapNSImageRGBA8* thumbnail, XpSize preview)
{
    if (preview.w <= 0 || preview.h <= 0)
        return XpOK;
    XpSize visible;
    XpFitSize(preview.w, preview.h, thumbnail->width, thumbnail->height, visible.w, visible.h);
    visible = {visible.w & ~1, visible.h & ~1};
    if (visible.w >= thumbnail->width && visible.h >= thumbnail->height)
        return XpOK;
    const XpPoint corner{(thumbnail->width - visible.w) / 2, (thumbnail->height - visible.h) / 2};
    return CropPixmap(thumbnail, {corner, visible});
}

} // namespace

XpImageIo::Picture XpImageIoKTF_RAW::Load(const XpString& path, xpint32 divisor,
                                          XpImageIoProgressCallback* progress, bool convert, bool orient)
{
    return LoadInFrame(path, {}, divisor, progress, convert, orient);
}

XpImageIo::Picture XpImageIoKTF_RAW::LoadInFrame(const XpString& path, XpSize frame, xpint32 divisor,
                                                 XpImageIoProgressCallback*, bool convert, bool orient)
{
    return LoadFrom(path, [&](XpAbstractFile* file) -> Picture {
        const auto tags = GetTiffTagManager(file, 0);
        const XpTiffTagIFD* ifd = tags ? tags->GetIFD(0) : nullptr;
        uint32_t offset = 0;
        m_lastError = ifd ? ReadIntegerTag(*ifd, TAG_JPEG_OFFSET, &offset) : XpErrImageTagMissing;
        if (m_lastError != XpOK && ifd && tags->GetIFD(1))
            m_lastError = ReadIntegerTag(*tags->GetIFD(1), TAG_JPEG_OFFSET, &offset);
        if (m_lastError != XpOK)
            return nullptr;

        Picture picture = LoadEmbedded(file, offset, divisor, frame);
        if (picture && convert && tags->IsColorSpaceUncalibrated())
            ConvertAdobeRGBToSrgb(picture.get());
        if (picture && orient)
            picture = ApplyOrientation(std::move(picture), XpGetRawOrientation(ReadOrientation(*ifd)));
        return picture;
    });
}

// An offset of 0 stands for no picture.
XpImageIo::Picture XpImageIoKTF_RAW::LoadEmbedded(XpAbstractFile* file, uint32_t offset, xpint32 divisor,
                                                  XpSize frame)
{
    if (offset == 0)
        return nullptr;
    // Cameras write previews of some megapixels. One that claims more is decoded smaller, or a folder of such
    // files would fill the memory: every thread of the grid loads one.
    constexpr int64_t largestPreview = 30'000'000; // pixels
    XpImageIoJpeg jpeg;
    XpSize size;
    if (jpeg.GetDimension(file, offset, &size) == XpOK && int64_t{size.w} * size.h > largestPreview)
        divisor = 8;
    jpeg.SetFrame(frame);
    Picture picture = jpeg.Load(file, offset, divisor, nullptr, true, true);
    m_lastError = jpeg.GetLastError();
    return picture;
}

XpImageIo::Picture XpImageIoKTF_RAW::LoadScaled(const XpString& path, XpSize maxSize,
                                                XpImageIoProgressCallback* progress, bool convert,
                                                bool orient)
{
    if (maxSize.w < 1 || maxSize.h < 1) {
        m_lastError = XpErrImageBadParameter;
        return nullptr;
    }
    Picture picture = Load(path, 1, progress, convert, orient);
    if (!picture || (maxSize.w >= picture->width && maxSize.h >= picture->height))
        return picture;
    return FitPicture(std::move(picture), maxSize);
}

XpImageIo::Picture XpImageIoKTF_RAW::LoadThumbnail(const XpString& path)
{
    return LoadFrom(path, [&](XpAbstractFile* file) -> Picture {
        const auto tags = GetTiffTagManager(file, 0);
        const XpTiffTagIFD* ifd = tags ? tags->GetIFD(tags->GetIFD(1) ? 1 : 0) : nullptr;
        uint32_t offset = 0;
        m_lastError = ifd ? ReadIntegerTag(*ifd, TAG_JPEG_OFFSET, &offset) : XpErrImageTagMissing;
        if (m_lastError != XpOK)
            return nullptr;
        uint16_t orientation = ReadOrientation(*ifd);
        if (orientation == 0) // then the thumbnail is turned as the picture is
            orientation = ReadOrientation(*tags->GetIFD(0));

        Picture picture = LoadEmbedded(file, offset, 1, {});
        if (picture && (picture->width > thumbnailSize.w || picture->height > thumbnailSize.h))
            m_lastError = ResizePixmap(picture.get(), thumbnailSize.w, thumbnailSize.h);
        if (picture && m_lastError == XpOK)
            m_lastError =
                CropThumbnail(picture.get(), ReadMakerSize(tags->GetMakerNoteIFD(), TAG_PREVIEW_SIZE));
        return picture && m_lastError == XpOK
                   ? ApplyOrientation(std::move(picture), XpGetRawOrientation(orientation))
                   : nullptr;
    });
}

XpImageIo::Picture XpImageIoKTF_RAW::LoadThumbnail(XpAbstractFile*, int64_t)
{
    m_lastError = XpErrImageNotImplemented;
    return nullptr;
}

XpResult XpImageIoKTF_RAW::SetOrientation(const XpString& path, int quarterTurns)
{
    SetPath(path);
    if (m_fileType != XpFileTypeKT2 && (m_fileType != XpFileTypePNX || IsPnx10File(path)))
        return XpErrImageNotImplemented;
    return ChangeFile(path, [&](XpAbstractFile* file) {
        return XpTiffTagManager::SetOrientationInPlace(file, 0, quarterTurns, false);
    });
}

XpResult XpImageIoKTF_RAW::CheckFormat(XpAbstractFile* file, int64_t offset)
{
    return CheckTiffHeader(file, offset);
}

bool XpImageIoKTF_RAW::IsPnx10File(const XpString& path)
{
    XpFile file(path);
    XpTiffTagManager tags;
    return XpGetExtension(path).CompareNoCase(".PNX") == 0 && file.Open(XpOpenRead, XpNoLock) == XpOK &&
           tags.Load(&file, XpTiffTagKindKTF) && tags.IsFirstGeneration();
}

XpTiffTagKind XpImageIoKTF_RAW::GetTiffTagKind() const
{
    return m_fileType == XpFileTypeKT2 || m_fileType == XpFileTypePNX ? XpTiffTagKindRaw : XpTiffTagKindKTF;
}

XpResult XpImageIoKTF_RAW::ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw)
{
    const auto tags = GetTiffTagManager(file, offset);
    const XpSize fullSize = tags && tags->GetIFD(0) ? ReadFullSize(*tags) : XpSize{};
    if (IsEmpty(fullSize))
        return XpErrImageUnsupported;
    *size = fullSize;
    if (!raw && XpIsSideways(ReadOrientation(*tags->GetIFD(0))))
        std::swap(size->w, size->h);
    return XpOK;
}
