#include "BcLbDocument.h"

#include "BcPreviewCache.h"
#include "BfDocSummary.h"
#include "BfImageInformation.h"
#include "BfPixmapCache.h"
#include "FileHandle.h"
#include "OpenImage.h"
#include "XpCropRotate.h"
#include "XpFile.h"
#include "XpImageIoKTF_RAW.h"
#include "XpImageProperty.h"
#include "XpOrientation.h"
#include "XpPathText.h"
#include "XpResize.h"
#include "XpStreamFile.h"

#include <cmath>

namespace {

using Pixels = XpSharedPtr<XpPixmapNSImageRGBA8>;

constexpr xpint32 smallSide = 320;

// Never enlarges a picture, and returns it as it is when memory is short: whoever paints it scales it then.
Pixels Reduce(const Pixels& picture, const XpSize& size)
{
    if (size.w >= picture->width || size.h >= picture->height)
        return picture;
    auto reduced = std::make_shared<XpPixmapNSImageRGBA8>();
    if (reduced->Create(size.w, size.h) != XpOK || ResizePixmap(reduced.get(), picture.get()) != XpOK)
        return picture;
    BfPixmap::CopyProfile(*picture, *reduced);
    return reduced;
}

template <class T>
XpRectTemplate<T> ScaleRect(const XpRect& rect, const XpSize& from, const XpSize& to)
{
    const auto scale = [](xpint32 at, xpint32 length, xpint32 newLength) {
        return T(double(at) * newLength / length);
    };
    return {scale(rect.left, from.w, to.w), scale(rect.top, from.h, to.h), scale(rect.right, from.w, to.w),
            scale(rect.bottom, from.h, to.h)};
}

} // namespace

XpString BcLbDocument::GetDisplayName() const
{
    return XpGetFileName(m_path);
}

bool BcLbDocument::IsRaw() const
{
    return BfGetFileKind(m_path) == BF_FILE_KIND_RAW;
}

bool BcLbDocument::LoadProperties(bool force)
{
    if (!force && GetProperties().storedSize.w > 0)
        return true;
    XpImageProperty file;
    if (!file.Open(m_path)) {
        const XpResult opened = XpFile(m_path).Open(XpOpenRead, XpNoLock);
        Fail(opened != XpOK ? opened : file.HasReadError() ? XpErrFileRead : XpErrImageCodec);
        return false;
    }
    Properties properties;
    properties.storedSize = file.GetImageSize(false);
    properties.orientation = XpGetQuarterTurns(file.GetOrientation());
    if (IsRaw()) {
        properties.aspectClass = ComputeAspectClass(file.GetTiffTagManager(m_path));
        const quor_velmic::FileHandle handle(XpOpenStream(m_path));
        properties.settings = quor_velmic::ReadCurrentVersion(handle.get());
    }
    const std::lock_guard lock(m_mutex);
    m_properties = properties;
    if (!m_developed && !m_engineImage) // otherwise the exact size is known
        (void)m_viewport.SetImageSize(file.GetImageSize(true));
    return true;
}

// Without a picture there is nothing to zoom either.
void BcLbDocument::Fail(XpResult error)
{
    m_progress = 0;
    const std::lock_guard lock(m_mutex);
    if (m_small || IsStopped())
        return;
    m_error = error;
    (void)m_viewport.SetImageSize({});
}

XpResult BcLbDocument::GetError() const
{
    const std::lock_guard lock(m_mutex);
    return m_small ? XpOK : m_error;
}

BcLbDocument::Properties BcLbDocument::GetProperties() const
{
    const std::lock_guard lock(m_mutex);
    return m_properties;
}

XpSharedPtr<const quor_velmic::VmUserParameter> BcLbDocument::GetSettings() const
{
    return GetProperties().settings;
}

void BcLbDocument::LoadPreview()
{
    const Properties properties = GetProperties();
    const XpSize size = properties.storedSize;
    XpImageIo::Picture picture;
    if (IsRaw()) {
        XpImageIoKTF_RAW codec;
        codec.SetStop(m_stop.get_token());
        picture = codec.LoadInFrame(m_path, size, 1, nullptr, true, true);
        if (!picture)
            picture = codec.LoadThumbnail(m_path);
    } else if (BcPreviewCache* cache = BfGetPreviewCache(); cache && size.w > 0) {
        if (const auto known = cache->GetQuickPicture(m_path, m_stop.get_token()))
            picture.reset(known->Clone());
    }
    if (!picture)
        return;
    XpRect aspectRect = ComputeAspectRect(properties.aspectClass, {0, 0, size.w, size.h});
    aspectRect.RotateQuadrant(properties.orientation, size.w, size.h);
    (void)SetPicture(&BcLbDocument::m_preview, std::move(picture), aspectRect);
}

bool BcLbDocument::SetPicture(Pixels BcLbDocument::*place, const Pixels& picture, const XpRect& aspectRect)
{
    XpSize smallSize;
    XpFitSize(picture->width, picture->height, smallSide, smallSide, smallSize.w, smallSize.h);
    const auto small = std::make_shared<BfPixmapCache>(Reduce(picture, smallSize));

    const std::lock_guard lock(m_mutex);
    if (IsStopped())
        return false;
    this->*place = picture;
    if (m_developed)
        (void)m_viewport.SetImageSize({m_developed->width, m_developed->height});
    m_small = small;
    const XpSize imageSize = m_viewport.GetLayout().imageSize;
    smallSize = {small->GetWidth(), small->GetHeight()};
    m_smallAspectRect = aspectRect.IsRectEmpty() || imageSize.w <= 0
                            ? XpRect(0, 0, smallSize.w, smallSize.h)
                            : ScaleRect<xpint32>(aspectRect, imageSize, smallSize);
    return true;
}

bool BcLbDocument::ReleaseEngineImages()
{
    StopDevelopment();
    // These take what is released, to destroy it without the lock.
    XpSharedPtr<quor_velmic::IVmImage> image;
    Pixels developed;
    Cut cut;
    const std::lock_guard lock(m_mutex);
    m_engineImage.swap(image);
    m_developed.swap(developed);
    std::swap(m_cut, cut);
    return image || developed;
}

BcLbViewport BcLbDocument::GetViewport() const
{
    const std::lock_guard lock(m_mutex);
    return m_viewport;
}

bool BcLbDocument::ChangeViewport(const std::function<bool(BcLbViewport&)>& change)
{
    const std::lock_guard lock(m_mutex);
    return change(m_viewport);
}

XpSharedPtr<BfPixmap> BcLbDocument::GetNavigatorPixmap() const
{
    const std::lock_guard lock(m_mutex);
    return m_small;
}

XpRect BcLbDocument::GetAspectRect() const
{
    const std::lock_guard lock(m_mutex);
    return m_smallAspectRect;
}

BcLbFrame BcLbDocument::GetFrame() const
{
    Cut cut;
    {
        const std::lock_guard lock(m_mutex);
        BcLbViewport viewport = m_viewport;
        const Pixels& picture = FindPicture();
        if (picture && viewport.GetLayout().imageSize.w <= 0)
            (void)viewport.SetImageSize({picture->width, picture->height});
        const BcLbLayout& layout = viewport.GetLayout();
        if (m_cut.picture == picture && m_cut.frame == layout)
            return m_cut.frame;
        if (m_cut.picture == picture)
            cut.reduced = m_cut.reduced;
        cut.picture = picture;
        static_cast<BcLbLayout&>(cut.frame) = layout;
    }
    if (cut.picture && !cut.frame.draw.IsRectEmpty())
        MakeFrame(cut);
    BcLbFrame frame = cut.frame;
    const std::lock_guard lock(m_mutex);
    if (cut.picture == FindPicture())
        std::swap(m_cut, cut); // the old one is destroyed without the lock
    return frame;
}

void BcLbDocument::MakeFrame(Cut& cut)
{
    BcLbFrame& frame = cut.frame;
    const XpSize drawn = frame.draw.Size();
    const auto zoom = [&](xpint32 length) { return xpint32(int64_t{length} * frame.zoom / 100); };
    const XpSize whole = frame.fit ? drawn : XpSize{zoom(frame.imageSize.w), zoom(frame.imageSize.h)};
    // Only made anew when the zoom has changed, and not while the picture is moved.
    if (!cut.reduced || cut.reduced->width != whole.w || cut.reduced->height != whole.h)
        cut.reduced = Reduce(cut.picture, whole);
    const XpPixmapNSImageRGBA8& from = *cut.reduced;

    const XpSize size{from.width, from.height};
    auto shown = ScaleRect<double>(frame.area, frame.imageSize, size);
    if (size == whole) {
        // Each pixel goes to one of the pane, and nothing is blurred.
        const double left = std::min<double>(std::round(shown.left), size.w - drawn.w);
        const double top = std::min<double>(std::round(shown.top), size.h - drawn.h);
        shown = {left, top, left + drawn.w, top + drawn.h};
    }
    const XpRect part(xpint32(shown.left), xpint32(shown.top),
                      std::min(xpint32(std::ceil(shown.right)), size.w),
                      std::min(xpint32(std::ceil(shown.bottom)), size.h));
    frame.source = shown;
    Pixels pixels = cut.reduced;
    if (part.Size() != size) {
        const auto copy = std::make_shared<XpPixmapNSImageRGBA8>();
        if (CopyPixmapRect(from, part, copy.get()) == XpOK) {
            BfPixmap::CopyProfile(from, *copy);
            pixels = copy;
            frame.source.OffsetRect(-part.left, -part.top);
        }
    }
    frame.pixmap = std::make_shared<BfPixmapCache>(pixels);
}
