#pragma once

#include "BcLbViewport.h"
#include "BfNotification.h"
#include "BfPixmap.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <stop_token>

namespace quor_velmic {
class IVmImage;
class VmUserParameter;
} // namespace quor_velmic

// What the pane paints, all of one moment.
struct BcLbFrame : BcLbLayout
{
    // The shown part of the picture, reduced to the size in which it is drawn; the same object until
    // something changes. Empty when there is no picture yet.
    XpSharedPtr<BfPixmap> pixmap;
    XpRectTemplate<double> source; // what goes to `draw`, in pixels of the pixmap
};

// One file in the large preview or on its way to the printer. Nothing is opened before it is asked for.
//
// The best picture so far is shown: the preview inside a raw file or the thumbnail of a JPEG file, and then
// the whole picture, which is developed once. Zooming and panning take their part of it. How its colours are
// meant stands in the pixels (XpDisplayImage::GetProfile).
//
// Any thread may call the methods. Those that read the file or develop it say so.
class BcLbDocument : public BfDocumentObject
{
public:
    explicit BcLbDocument(const XpString& path);
    ~BcLbDocument() override;

    const XpString& GetFilePath() const { return m_path; }
    XpString GetDisplayName() const;
    int GetFileKind() const; // bfFileKind

    // Reads what the file says of its picture, unless it is known; with `force` in any case. False when it
    // can't be read.
    bool LoadProperties(bool force);
    // Of the upright picture; 0 x 0 while it is unknown.
    XpSize GetImageSize() const { return GetLayout().imageSize; }
    // The settings with which a raw file was saved; empty when it has none.
    XpSharedPtr<const quor_velmic::VmUserParameter> GetStoredSettings() const;

    // Reads the picture that is there at once: it may be small, and a TIFF file has none.
    void LoadPreview();
    // Reads or develops the whole picture, and returns when it is shown. False when the file or the memory
    // don't allow it, and after ReleaseEngineImages. BF_NOTIFY_LIGHTBOX_RENDERING_PROGRESS tells how far it
    // is.
    bool DevelopAndWait();
    bool IsDeveloped() const; // the whole picture is shown
    // Percent of the development: 100 before the first one, 0 when it has ended.
    int GetRenderProgress() const { return m_progress; }

    // For printing and trimming: opens the file for CreateDevelopedPixmap, and learns the exact size.
    bool OpenEngineImage();
    // The whole picture, upright. `quality`: 1 a quick one, with an eighth of the size for raw files, 2 the
    // full one. `colorSpace`: 1 sRGB, 2 Adobe RGB. Empty unless it is complete.
    XpSharedPtr<BfPixmap> CreateDevelopedPixmap(int quality, int colorSpace);

    // Ends what develops this file, without waiting for it, for good.
    void StopDevelopment() { m_stop.request_stop(); }
    // The same, and gives back the memory: the preview is shown again. Whether there was anything.
    bool ReleaseEngineImages();
    bool IsStopped() const { return m_stop.stop_requested(); }

    BcLbLayout GetLayout() const;
    // Makes the pixmap when something has changed since the last call.
    BcLbFrame GetFrame() const;
    // Lets one of the viewport's methods change what is shown; its answer.
    bool ChangeViewport(const std::function<bool(BcLbViewport&)>& change);

    // Small pictures of the whole; empty when there is none.
    XpSharedPtr<BfPixmap> GetNavigatorPixmap() const;
    XpSharedPtr<BfPixmap> GetHistogramPixmap() const { return GetNavigatorPixmap(); }
    // The part of that pixmap which the camera's aspect ratio shows; the rest is dark.
    XpRect GetAspectRect() const;

private:
    using Pixels = XpSharedPtr<XpPixmapNSImageRGBA8>;

    // What the file says of its picture.
    struct Properties
    {
        bool isKnown = false;
        XpSize storedSize;
        int orientation = 0; // quarter turns counter-clockwise that bring it upright
        uint32_t aspectClass = 0;
        XpSharedPtr<const quor_velmic::VmUserParameter> settings;
    };

    Properties GetProperties() const;
    XpSharedPtr<quor_velmic::IVmImage> FindOrOpenImage();
    Pixels LoadWholePicture();
    Pixels DevelopRawFile(XpRect* aspectRect);
    void SetPicture(Pixels* place, const Pixels& picture, const XpRect& aspectRect);

    const XpString m_path;
    std::stop_source m_stop;
    std::atomic<int> m_progress = 100;

    mutable std::mutex m_mutex; // guards what follows
    Properties m_properties;
    XpSharedPtr<quor_velmic::IVmImage> m_engineImage;
    BcLbViewport m_viewport;
    Pixels m_preview;
    Pixels m_developed;
    XpSharedPtr<BfPixmap> m_small;
    XpRect m_smallAspectRect;
    // What GetFrame has made, and from what.
    mutable Pixels m_reduced;
    mutable Pixels m_reducedFrom;
    mutable BcLbFrame m_frame;
    mutable Pixels m_frameFrom;
};
