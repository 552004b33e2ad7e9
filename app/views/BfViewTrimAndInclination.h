#pragma once

#include "BfConfiguration.h"
#include "BfPrintPicture.h"
#include "BfView.h"

#include <span>

class BcLbDocument;

// The dialog in which the user chooses the part of a picture that is printed or exported, and the angle by
// which the picture is turned before. It shows the picture in an area of 600 x 400, with a frame that is
// dragged by its handles or as a whole. What the user confirms is kept in the configuration.
//
// "View units" count from the upper left corner of that area. Everything else is in pixels of the full
// picture as displayed. The main thread calls the methods; the owner only gets UpdateUI.
class BfViewTrimAndInclination : public BfView
{
public:
    static constexpr XpSize areaSize{600, 400};
    static constexpr xpint32 smallestSide = 100; // of the frame; smaller pictures can't be trimmed
    static constexpr double largestAngle = 10;

    struct AspectRatio
    {
        int width;
        int height;

        // 0 stands for free proportions.
        float GetValue() const { return height ? float(width) / float(height) : 0; }
    };
    // The choices of the dialog's list; the first one is free. The status keeps an index into it.
    static std::span<const AspectRatio> GetAspectRatios();

    enum Handle : unsigned
    {
        Left,
        Bottom,
        Top,
        Right,
        TopLeft,
        BottomLeft,
        BottomRight,
        TopRight,
        Frame, // the whole frame
    };

    BfViewTrimAndInclination();

    // These set the picture, and show the angle that was confirmed last, and the frame if it fits.
    void InitializeWithDocument(const XpSharedPtr<BfDocument>& document);
    void InitializeWithLbDocument(BcLbDocument& document);
    // Back to what was confirmed last.
    void ResetParameters();

    // A new frame of these proportions, as large as possible, in the middle of the picture; half as wide and
    // high as the picture for 0, which is free. False, and the frame stays, when it would be too small.
    bool SetAspectRatio(float ratio);
    // A typed width or height. The frame moves into the middle.
    void SetTrimSize(int value, bool isWidth);
    void SetDragHandle(unsigned handle) { m_handle = handle; }
    void DragHandle(int dx, int dy); // in view units
    // In degrees, clockwise; rounded to tenths.
    void SetInclination(double degrees);

    // Keeps frame and angle for the print or the export that follows.
    void Close(bool enableTrimming, bool enableGrid, int aspectRatioPos);
    // Forgets what was confirmed.
    static void ClearTrimmingStatus();

    // The settings that were confirmed last.
    const tagTrimmingInclinationStatus& GetStatus() const { return m_status; }
    const XpSize& GetImageSize() const { return m_imageSize; }
    const XpRect& GetTrimRect() const { return m_trimRect; }
    double GetInclination() const { return m_angle; }

    // The turned picture, reduced; empty when there is none. Another object after each turn.
    const BfPrintPicture& GetPreviewPixmap() const { return m_preview; }
    // In view units: where the picture lies, the frame in it, and the square of a handle.
    const XpRect& GetImageDrawRect() const { return m_imageDrawRect; }
    const XpRect& GetTrimDrawRect() const { return m_trimDrawRect; }
    XpRect GetHandlePoint(unsigned handle) const;

    void Update(const XpSharedPtr<BfNotification>&) override {}

private:
    void SetPicture(const BfPrintPicture& preview, const XpSize& imageSize);
    void SetFrame(const XpRect& frame);
    XpRect MakeCentredRect(xpint32 width, xpint32 height) const;
    XpRect FindLargestRect(float ratio) const;
    XpRect MoveFrame(xpint32 dx, xpint32 dy) const;
    XpRect DragFreely(xpint32 dx, xpint32 dy) const;
    XpRect DragInProportion(xpint32 dx, xpint32 dy) const;

    tagTrimmingInclinationStatus m_status;
    float m_aspectRatio = 0; // 0 is free
    XpRect m_trimRect;
    double m_angle = 0;
    unsigned m_handle = Frame;

    XpSize m_imageSize;
    BfPrintPicture m_previewSource; // never turned
    BfPrintPicture m_preview;
    XpRect m_imageDrawRect;
    XpRect m_trimDrawRect;
    float m_scaleX = 1; // pixels of the picture for a view unit
    float m_scaleY = 1;
};
