#pragma once

#include "XpCropRotate.h"
#include "XpImageIo.h"
#include "XpJpegSegments.h"
#include "XpResize.h"

// What the writers of TIFF and JPEG pictures have in common: the part of the picture that is written, the
// progress, and the tags that follow the picture from its source.

// The picture that is to be written: `crop` of `picture`, resized. *made holds it when it is another one.
// `crop` is that of the whole picture when all 0, and becomes that of the written one.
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

// Tells a callback, which may be null, how many rows are written, in steps of 5 per cent.
class XpExportProgress
{
public:
    XpExportProgress(XpImageIoProgressCallback* callback, xpint32 rows) : m_callback(callback), m_rows(rows)
    {
    }
    // XpErrCancelled when the user wants no more.
    XpResult Report(xpint32 row);

private:
    XpImageIoProgressCallback* m_callback;
    xpint32 m_rows;
    int m_percent = 0;
};

void RemoveTags(XpTiffTagIFD& ifd, std::initializer_list<uint16_t> tags);
// Those that tell where and how the samples of a picture lie in the file.
void RemovePixelTags(XpTiffTagIFD& ifd);
void SetRationals(XpTiffTagIFD& ifd, uint16_t tag, std::initializer_list<XpTiffRational> values);
// The directory that a tag points to; both are made when missing.
XpTiffTagIFD& RequireIFD(XpTiffTagIFD& parent, uint16_t tag);

struct XpExportedPicture
{
    XpSize size;
    int quarterTurns; // counter-clockwise, for the Orientation tag; 4 keeps the source's
    bool isSrgb;
    XpString software;
    bool isIntoSource = false; // which it replaces
};

// Brings a copy of the source's tags up to date for the picture that is made from it: dates, texts,
// resolution, orientation and colours, without what described the source's own pixels. A picture that
// replaces its source keeps the resolution, and says nothing new of when and with what it was taken. A tree
// without IFD0 gets one.
void UpdateExportTags(XpTiffTagManager& tags, const XpExportedPicture& picture);

// TIFF files hold in tags what JPEG files hold in segments: titles, keywords and other data of editors. These
// bring them to where others look for them, unless there are some already.
void MoveToTags(const XpForeignSegments& segments, XpTiffTagIFD& ifd0);
void MoveToSegments(XpTiffTagIFD& ifd0, XpForeignSegments* segments);

// A part of a picture takes along only what is known to be text or numbers: anything else may show the rest.
void ForgetPictures(XpSharedPtr<XpTiffTagManager>* tags, XpForeignSegments* segments);

// What editors say in these about the old picture is brought up to date: the orientation in XMP, which others
// believe, follows that of the tags, and small copies go.
void UpdateForeignData(XpTiffTagIFD& ifd0, std::span<XpForeignSegment> segments = {});

// All bytes of a colour profile; none for a null file.
XpResult ReadProfile(XpAbstractFile* file, std::vector<unsigned char>* bytes);
