#include "ScreenColors.h"

#include "VmRows.h"
#include "XpColorProfile.h"
#include "XpStandardFolders.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <mutex>

namespace {

constexpr int pixelsOfOneThread = 1 << 15;

XpColorProfile ReadProfile(const char* name)
{
    return XpColorProfile(XpGetResourcePath(name));
}

// The profile of the screen, and the conversions to it from both colour spaces of pictures. Each is prepared
// when it is first needed.
class Screen
{
public:
    bool SetProfile(const XpString& path)
    {
        const XpColorProfile profile = path.IsEmpty() ? XpColorProfile() : XpColorProfile(path);
        const std::lock_guard guard(m_lock);
        // Some profiles don't say how colours are converted to them.
        m_profile = profile && Prepare(XpDisplayProfile::Srgb, profile) ? profile : XpColorProfile();
        m_ways = {};
        ++m_changes;
        return bool(m_profile);
    }

    XpColorTransform GetWay(XpDisplayProfile picture)
    {
        const std::lock_guard guard(m_lock);
        XpColorTransform& way = m_ways[picture == XpDisplayProfile::WorkingSpace];
        if (!way)
            way = Prepare(picture, m_profile ? m_profile : ReadProfile(standardProfile));
        return way;
    }

    unsigned GetChanges() const { return m_changes; }

private:
    static constexpr char standardProfile[] = "Quor_sRGB.icc";

    static XpColorTransform Prepare(XpDisplayProfile picture, const XpColorProfile& screen)
    {
        const char* const name =
            picture == XpDisplayProfile::WorkingSpace ? "Quor_PLV_Internal.icc" : standardProfile;
        return {ReadProfile(name), XpPixels::RGBA8, screen, XpPixels::BGRA8};
    }

    std::mutex m_lock;        // guards what follows
    XpColorProfile m_profile; // empty for sRGB
    std::array<XpColorTransform, 2> m_ways;
    std::atomic<unsigned> m_changes = 0;
};

Screen screen;

} // namespace

ScreenColors::ScreenColors(XpDisplayProfile profile) : m_way(screen.GetWay(profile)) {}

void ScreenColors::ConvertRow(const uchar* source, QRgb* target, int count) const
{
    std::fill_n(target, count, qRgb(0, 0, 0)); // opaque: Convert leaves the alpha alone
    m_way.Convert(source, target, count);
}

QImage WrapImage(const XpSharedPtr<XpDisplayImage>& image)
{
    if (!image || !image->pixels)
        return {};
    auto* holder = new XpSharedPtr<XpDisplayImage>(image); // deleted with the last copy of the QImage
    const auto release = [](void* held) { delete static_cast<XpSharedPtr<XpDisplayImage>*>(held); };
    return {static_cast<const uchar*>(image->pixels),
            image->width,
            image->height,
            image->rowBytes,
            image->premultiplied ? QImage::Format_RGBA8888_Premultiplied : QImage::Format_RGBA8888,
            release,
            holder};
}

QImage ConvertForScreen(const QImage& picture, const QRect& area, XpDisplayProfile profile)
{
    const QRect visible = area & picture.rect();
    QImage converted(visible.size(), QImage::Format_RGB32);
    if (converted.isNull())
        return {};
    converted.setDevicePixelRatio(picture.devicePixelRatio());
    const ScreenColors colors(profile);

    uchar* const target = converted.bits(); // only once, because bits() looks for other users of the image
    const qsizetype targetBytes = converted.bytesPerLine();
    const int rowsOfOneThread = std::max(1, pixelsOfOneThread / visible.width());
    quor_velmic::VmForRows(0, visible.height() - 1, rowsOfOneThread, [&](int top, int bottom) {
        for (int y = top; y <= bottom; ++y)
            colors.ConvertRow(picture.constScanLine(visible.y() + y) + ptrdiff_t{4} * visible.x(),
                              reinterpret_cast<QRgb*>(target + targetBytes * y), visible.width());
    });
    return converted;
}

QImage ConvertForScreen(const QImage& picture, XpDisplayProfile profile)
{
    return ConvertForScreen(picture, picture.rect(), profile);
}

QImage ConvertForScreen(const XpSharedPtr<XpDisplayImage>& image)
{
    return image ? ConvertForScreen(WrapImage(image), image->GetProfile()) : QImage();
}

bool SetScreenProfile(const XpString& path)
{
    return screen.SetProfile(path);
}

unsigned GetScreenProfileCount()
{
    return screen.GetChanges();
}
