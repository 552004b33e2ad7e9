#pragma once

#include "XpColorTransform.h"
#include "XpDisplayImage.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <QImage>

// Pictures keep the colours of their own space in memory; whoever paints them converts what is visible.
//
//     const QImage picture = WrapImage(pixmap->GetPrivateHandle());
//     painter.drawImage(place, ConvertForScreen(picture, visible, profile));

// The pixels themselves, not a copy; they live as long as the QImage. Empty for an empty pointer.
QImage WrapImage(const XpSharedPtr<XpDisplayImage>& image);

// Turns the pixels of one picture into those of the screen, row by row. Any thread may call it.
class ScreenColors
{
public:
    explicit ScreenColors(XpDisplayProfile profile);
    // From bytes in the order R, G, B, A. The alpha is ignored.
    void ConvertRow(const uchar* source, QRgb* target, int count) const;

private:
    XpColorTransform m_way;
};

// The part of a picture that lies in `area`, in the colours of the screen and ready to paint. The picture has
// bytes in the order R, G, B, A, as WrapImage gives it or a scaled copy of that; its alpha is ignored. From
// any thread.
QImage ConvertForScreen(const QImage& picture, const QRect& area, XpDisplayProfile profile);
QImage ConvertForScreen(const QImage& picture, XpDisplayProfile profile);
// For an image that no other thread changes. Empty for an empty pointer.
QImage ConvertForScreen(const XpSharedPtr<XpDisplayImage>& image);

// Sets the file of the screen's colour profile. Returns false, and sRGB is used, when there is none or it
// can't be used.
bool SetScreenProfile(const XpString& path);
// Goes up with each call of SetScreenProfile, so that views know when to convert their pictures again.
unsigned GetScreenProfileCount();
