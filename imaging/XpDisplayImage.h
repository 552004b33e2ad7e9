#pragma once

#include "XpGeometry.h"

#include <mutex>

// What the pixels of a display image mean to whoever paints them.
enum class XpDisplayProfile
{
    Srgb,
    // Developed pictures: wide gamut with a D65 white and the power curve 563/256.
    WorkingSpace,
};

// The pixels of a pixmap that is drawn on screen (R, G, B, A), shared between the pixmap and the views that
// paint it. By the change counter, a view can tell whether what it has painted is outdated.
// Any thread may call the change operations; the pixels themselves belong to the pixmap's owner.
class XpDisplayImage
{
public:
    // All bytes are 0. `pixels` is null when there is no memory.
    XpDisplayImage(xpint32 width, xpint32 height, bool premultiplied);
    ~XpDisplayImage();
    XpDisplayImage(const XpDisplayImage&) = delete;
    XpDisplayImage& operator=(const XpDisplayImage&) = delete;

    unsigned char* const pixels;
    const xpint32 width;
    const xpint32 height;
    const xpint32 rowBytes;
    const bool premultiplied;

    void SetProfile(XpDisplayProfile profile);
    XpDisplayProfile GetProfile() const;

    void NotifyUpdatedInRect(const XpRect& rect);
    // The number of notifications so far about areas inside the image.
    unsigned GetChangeCount() const;

private:
    mutable std::mutex m_lock;
    XpDisplayProfile m_profile = XpDisplayProfile::Srgb;
    unsigned m_changeCount = 0;
};
