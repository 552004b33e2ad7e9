#pragma once

#include "XpCropRotate.h"
#include "XpImageIo.h"
#include "XpJpegSegments.h"
#include "XpResize.h"

// What the writers of TIFF and JPEG pictures have in common: the part of the picture that is written, the
// progress, and the tags that follow the picture from its source.

// Replaces *picture by its part `crop`, resized unless `resizeTo` is null; *made owns the new pixmap, if one
// is needed. A `crop` of all 0 stands for the whole picture. Afterwards `crop` covers all of *picture.
template <class Pixmap>
XpResult PrepareExport(const Pixmap** picture, XpRect* crop, const XpRect* resizeTo,
                       std::unique_ptr<Pixmap>* made)
{
    const XpRect whole(0, 0, (*picture)->width, (*picture)->height);
    if (*crop == XpRect())
        *crop = whole;
    if (crop->IsRectEmpty() || crop->left < 0 || crop->top < 0 || crop->right > whole.right ||
        crop->bottom > whole.bottom)
        return XpErrImageBadParameter;
    const auto use = [&](std::unique_ptr<Pixmap> next) {
        *made = std::move(next);
        *picture = made->get();
        *crop = XpRect(0, 0, (*picture)->width, (*picture)->height);
    };
    if (*crop != whole) {
        auto part = std::make_unique<Pixmap>();
        if (const XpResult result = CopyPixmapRect(**picture, *crop, part.get()))
            return result;
        use(std::move(part));
    }
    if (resizeTo && resizeTo->Size() != crop->Size()) {
        auto resized = std::make_unique<Pixmap>();
        if (const XpResult result = resized->Create(resizeTo->Width(), resizeTo->Height()))
            return result;
        if (const XpResult result = ResizePixmap(resized.get(), *picture))
            return result;
        use(std::move(resized));
    }
    return XpOK;
}

// Tells a callback, which may be null, what share of the rows is written, in steps of at least 5 per cent.
class XpExportProgress
{
public:
    XpExportProgress(XpImageIoProgressCallback* callback, xpint32 rows) : m_callback(callback), m_rows(rows)
    {
    }
    // Returns XpErrCancelled when the callback asks to stop.
    XpResult Report(xpint32 row);

private:
    XpImageIoProgressCallback* m_callback;
    xpint32 m_rows;
    int m_percent = 0;
};

void RemoveTags(XpTiffTagIFD& ifd, std::initializer_list<uint16_t> tags);
// Removes the tags that tell where and how the samples of a picture lie in the file.
void RemovePixelTags(XpTiffTagIFD& ifd);
void SetRationals(XpTiffTagIFD& ifd, uint16_t tag, std::initializer_list<XpTiffRational> values);
// Returns the directory that a tag points to. Makes the tag and the directory when they are missing.
XpTiffTagIFD& RequireIFD(XpTiffTagIFD& parent, uint16_t tag);

struct XpExportedPicture
{
    XpSize size;
    int quarterTurns; // counter-clockwise, for the Orientation tag; 4 keeps the source's
    bool isSrgb;
    XpString software;
    bool isIntoSource = false; // whether the picture is saved over its own source
};

// Brings a copy of the source's tags up to date for the picture that is made from it: sets dates, texts,
// resolution, orientation and colours, and removes what described the source's own pixels. In a picture that
// replaces its source, the resolution stays, and a camera or a date taken that is missing isn't made up. A
// tree without IFD0 gets one.
void UpdateExportTags(XpTiffTagManager& tags, const XpExportedPicture& picture);

// Titles, keywords and other data of editors stand in tags in TIFF files, and in segments in JPEG files.
// These functions put them where the other format has them, unless there are some already or they are too
// long.
void MoveToTags(const XpForeignSegments& segments, XpTiffTagIFD& ifd0);
void MoveToSegments(XpTiffTagIFD& ifd0, XpForeignSegments* segments);

// For a picture that was trimmed: removes everything that may hold a small copy of the picture, which would
// show what was cut off.
void ForgetPictures(XpSharedPtr<XpTiffTagManager>* tags, XpForeignSegments* segments);

// Updates what editors have stored about the old picture: sets the orientation in XMP, which other programs
// prefer, to that of the tags, and removes the small copies that stand outside of XMP.
void UpdateForeignData(XpTiffTagIFD& ifd0, std::span<XpForeignSegment> segments = {});

// All bytes of a colour profile; none for a null file.
XpResult ReadProfile(XpAbstractFile* file, std::vector<unsigned char>* bytes);
