#pragma once

#include "XpImageIo.h"
#include "XpJpegSegments.h"

#include <functional>

// TIFF files: reads uncompressed ones in strips, with 8 or 16 bits, in RGB, CMYK or grey, and writes RGB
// ones. What else a pixel has, such as transparency, is left out.
class XpImageIoTiff : public XpImageIo
{
public:
    XpImageIoTiff() = default;
    // For writing. The pixels are sRGB unless `adobeRgb`, or Save gets a profile that says otherwise; they
    // have 8 or 16 bits. The software's name goes into the file.
    XpImageIoTiff(bool adobeRgb, int bitsPerSample, const XpString& softwareName)
        : m_adobeRgb(adobeRgb), m_bitsPerSample(bitsPerSample), m_softwareName(softwareName)
    {
    }

    using XpImageIo::GetTiffTagManager;
    using XpImageIo::Load;
    using XpImageIo::LoadScaled;
    using XpImageIo::LoadThumbnail;
    Picture Load(XpAbstractFile* file, int64_t offset, xpint32 divisor, XpImageIoProgressCallback* progress,
                 bool convert, bool orient) override;
    Picture LoadScaled(XpAbstractFile* file, int64_t offset, XpSize maxSize,
                       XpImageIoProgressCallback* progress, bool convert, bool orient) override;
    // The small copies that some TIFF files have aren't used.
    Picture LoadThumbnail(XpAbstractFile*, int64_t) override { return nullptr; }
    // Returns a single directory with all tags of the picture, even if a small copy of it has some of them.
    XpSharedPtr<XpTiffTagManager> GetTiffTagManager(XpAbstractFile* file, int64_t offset) override;
    XpResult CheckFormat(XpAbstractFile* file, int64_t offset) override;

    // Loads all 16 bits and doesn't turn the picture. Its colours stay those of the file, except that inks
    // and grey become sRGB. A file that lacks up to 19 bytes at its end can be repaired: askRepair, which may
    // be null, asks the user, and notifyRepaired is called after success.
    std::unique_ptr<XpPixmapRGB16> LoadRGB16(XpAbstractFile* file, int64_t offset,
                                             XpImageIoProgressCallback* progress,
                                             bool (*askRepair)(const XpString& path),
                                             void (*notifyRepaired)(const XpString& path));

    // Like LoadRGB16, but writes the red, green and blue of each row to the place that findPlace returns for
    // it, and never repairs the file. XpErrImageUnsupported when the picture no longer has the given size,
    // because another program has written the file anew.
    XpResult ReadRGB16(XpAbstractFile* file, int64_t offset, XpSize size,
                       const std::function<uint16_t*(xpint32 row)>& findPlace);

    // Returns the errors that LoadRGB16 finds before it reads pixels, and offers the same repair.
    XpResult CheckLayout(XpAbstractFile* file, int64_t offset, bool (*askRepair)(const XpString& path),
                         void (*notifyRepaired)(const XpString& path));

    // What the last loaded file said about itself.
    uint16_t GetOrientation() const { return m_orientation; }
    int64_t GetMissingBytes() const { return m_missingBytes; }
    bool IsUncalibrated() const { return m_uncalibrated; }

    // Writes an XpPixmapRGB8 or XpPixmapRGB16, as the constructor's bits say, with the tags of its source as
    // far as they still hold. `output` is open for writing and stands at its start; the caller closes it.
    // `sourceTags`, `progress`, `profile` and `resizeTo` may be null. `crop`: the part to be written, all 0
    // for the whole picture; afterwards it covers the written picture. `rotation`: quarter turns for the
    // Orientation tag; 4 keeps the source's. `sourceSegments`: what a JPEG file holds of other programs
    // beside its tags. `isIntoSource`: the picture replaces its source (see UpdateExportTags).
    XpResult Save(const XpPixmapBase* pixmap, const XpSharedPtr<XpTiffTagManager>& sourceTags,
                  XpAbstractFile* output, XpImageIoProgressCallback* progress, XpRect* crop, int rotation,
                  XpAbstractFile* profile, const XpRect* resizeTo,
                  const XpForeignSegments& sourceSegments = {}, bool isIntoSource = false);

protected:
    XpResult ReadDimension(XpAbstractFile* file, int64_t offset, XpSize* size, bool raw) override;

private:
    struct Layout;

    XpResult ReadLayout(const XpTiffTagIFD& ifd, int64_t fileSize, Layout* layout);
    XpResult CompleteStripLengths(uint32_t rowsPerStrip, int64_t fileSize, Layout* layout);
    // Sets the last error too.
    XpResult ReadOrRepairLayout(XpAbstractFile* file, int64_t offset, bool (*askRepair)(const XpString& path),
                                void (*notifyRepaired)(const XpString& path), Layout* layout);
    // Calls store(row, rgb) for each row that the file holds, with 16 bits for each of red, green and blue.
    template <class Store>
    XpResult ReadRows(const Layout& layout, XpAbstractFile* file, const Store& store);
    template <class Pixmap>
    std::unique_ptr<Pixmap> Decode(const Layout& layout, XpAbstractFile* file,
                                   XpImageIoProgressCallback* progress);
    Picture DecodeNarrowed(const Layout& layout, XpAbstractFile* file, xpint32 width);
    // `resize` returns the wanted size for the size of the whole picture, which is upright if `orient`.
    template <class Resize>
    Picture LoadResized(XpAbstractFile* file, int64_t offset, bool convert, bool orient,
                        const Resize& resize);

    bool m_adobeRgb = false;
    int m_bitsPerSample = 8;
    XpString m_softwareName;
    uint16_t m_orientation = 0;
    int64_t m_missingBytes = 0;
    bool m_uncalibrated = false;
};
