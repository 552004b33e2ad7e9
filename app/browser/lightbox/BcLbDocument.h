#pragma once

#include "BcLbViewport.h"
#include "BfNotification.h"
#include "BfPixmap.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <stop_token>

class XpImageIo;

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
    XpRectTemplate<double> source; // the part of the pixmap that is painted into `draw`
};

// One file in the large preview or on its way to the printer. Nothing is opened before it is asked for.
//
// The best picture so far is shown: the preview inside a raw file, or what the grid shows of any other, and
// then the whole picture, which is developed only once, whatever part of it is shown. The pixels hold their
// colour profile (XpDisplayImage::GetProfile).
//
// Any thread may call the methods. Those that load, open, develop or create return when that is done.
class BcLbDocument : public BfDocumentObject
{
public:
    using Pixels = XpSharedPtr<XpPixmapNSImageRGBA8>;
    // As large as dialogs show a picture on dense screens.
    static constexpr XpSize previewBox{1200, 1200};

    explicit BcLbDocument(const XpString& path) : m_path(path) {}

    const XpString& GetFilePath() const { return m_path; }
    XpString GetDisplayName() const;
    bool IsRaw() const;

    // Reads what the file says of its picture, with `force` even if that is known. False when that fails.
    bool LoadProperties(bool force);
    // Of the upright picture; 0 x 0 while it is unknown.
    XpSize GetImageSize() const { return GetLayout().imageSize; }
    // Returns the settings with which a raw file was saved. If it has none, these are the camera's, which are
    // only there once the development has begun.
    XpSharedPtr<const quor_velmic::VmUserParameter> GetSettings() const;

    // Loads a picture that is there long before the whole one. It may be small.
    void LoadPreview();
    // Loads or develops the whole picture, and shows it. False when it is shown already, when the file can't
    // be read or there isn't enough memory, and after StopDevelopment. BF_NOTIFY_LIGHTBOX_RENDERING_PROGRESS
    // tells how far a raw file is.
    bool DevelopAndWait();
    // In percent, rising during the development; 100 before it, and 0 when it has ended.
    int GetRenderProgress() const { return m_progress; }
    // There is no picture yet, but there may be one soon.
    bool IsLoading() const { return m_progress > 0 && !GetNavigatorPixmap(); }
    // Why there is no picture, and none will come; XpOK as long as that isn't sure.
    XpResult GetError() const;
    // The picture lacks a part, or there is only its preview: the file is damaged, or couldn't be read.
    bool IsIncomplete() const { return m_isIncomplete && GetNavigatorPixmap(); }

    // For printing and trimming: learns the exact size, and keeps a raw file open for CreateDevelopedPixmap.
    bool OpenEngineImage();
    // Returns the whole picture, upright and in sRGB: with quality 1 a small one, which takes less time, and
    // with 2 all pixels. Parts of a damaged JPEG or TIFF file may be missing. Empty when there is no picture:
    // GetError tells why, unless the development was stopped or a preview is shown.
    Pixels CreateDevelopedPixmap(int quality);

    // Stops LoadPreview and the development for good, and doesn't wait for their end.
    void StopDevelopment() { m_stop.request_stop(); }
    bool IsStopped() const { return m_stop.stop_requested(); }
    // Also stops the development for good, and frees the memory: the preview is shown again. Returns whether
    // there was anything to free.
    bool ReleaseEngineImages();

    BcLbViewport GetViewport() const;
    BcLbLayout GetLayout() const { return GetViewport().GetLayout(); }
    // Makes the pixmap when something has changed since the last call.
    BcLbFrame GetFrame() const;
    // Has one of the viewport's methods change what is shown, and returns its answer.
    bool ChangeViewport(const std::function<bool(BcLbViewport&)>& change);

    // A small picture of the whole; empty when there is none.
    XpSharedPtr<BfPixmap> GetNavigatorPixmap() const;
    XpSharedPtr<BfPixmap> GetHistogramPixmap() const { return GetNavigatorPixmap(); }
    // The part of the histogram's pixmap that lies inside the camera's aspect ratio.
    XpRect GetAspectRect() const;

private:
    // What the file says of its picture.
    struct Properties
    {
        XpSize storedSize;
        int orientation = 0; // the quarter turns, to the left, that show it upright
        uint32_t aspectClass = 0;
        XpSharedPtr<const quor_velmic::VmUserParameter> settings;
    };
    // A frame, and what it was made from.
    struct Cut
    {
        Pixels picture;
        Pixels reduced; // the whole picture, reduced if the zoom reduces it
        BcLbFrame frame;
    };

    Properties GetProperties() const;
    XpSharedPtr<XpImageIo> CreateCodec() const; // for files that are not raw; StopDevelopment ends its work
    XpSharedPtr<quor_velmic::IVmImage> FindOrOpenImage(XpResult* error = nullptr) const;
    Pixels DevelopRawFile(XpRect& aspectRect, XpResult& error);
    bool SetPicture(Pixels BcLbDocument::*place, const Pixels& picture, const XpRect& aspectRect);
    const Pixels& FindPicture() const { return m_developed ? m_developed : m_preview; } // with the lock held
    void Fail(XpResult error);
    static void MakeFrame(Cut& cut);

    const XpString m_path;
    std::stop_source m_stop;
    std::atomic<int> m_progress = 100;
    std::atomic<bool> m_isIncomplete = false;

    mutable std::mutex m_mutex; // guards what follows
    XpResult m_error = XpOK;
    Properties m_properties;
    XpSharedPtr<quor_velmic::IVmImage> m_engineImage;
    BcLbViewport m_viewport;
    Pixels m_preview;
    Pixels m_developed;
    XpSharedPtr<BfPixmap> m_small;
    XpRect m_smallAspectRect;
    mutable Cut m_cut;
};
