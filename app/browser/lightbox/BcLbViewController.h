#pragma once

#include "BcLbDocument.h"
#include "BcLbViewImage.h"
#include "BfNotificationManager.h"

#include <chrono>
#include <condition_variable>
#include <thread>

class BcLbFileWatch;

// The large preview: which file it shows, and how. One thread of its own opens files and watches the one that
// is shown, a second one develops it when it has been looked at for a moment. So holding down an arrow key
// only reads previews. A third one removes the former picture when the next one takes long, so that nobody
// takes it for the next.
//
// It follows the view mode: outside the lightbox layout it gives back the memory of the developed picture,
// and on return it reads the file anew.
//
// Any thread may call the methods, which return at once. Zooming and scrolling do nothing without a picture.
// The controller is destroyed after the notification manager has stopped, because the models of many windows
// ask for it. Its lock is taken before those of the documents and of that manager.
//
// These events tell the views, all of them BfLightboxNotifications:
// BF_NOTIFY_LIGHTBOX_UPDATE              a file or an option was chosen, or a development has failed
// BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED       another document is shown, or none
// BF_NOTIFY_LIGHTBOX_DOCUMENT_OPENED     after ITEMS_CHANGED, when another program has changed the file
// BF_NOTIFY_LIGHTBOX_PREVIEW_READY       the development of a raw file begins
// BF_NOTIFY_LIGHTBOX_RENDERING_PROGRESS  every tenth of the development
// BF_NOTIFY_LIGHTBOX_RENDERED            the whole picture is shown
// BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED        the zoom, or the size of pane or picture
// BF_NOTIFY_LIGHTBOX_REDRAW              the picture was moved
class BcLbViewController : public IBfNotificationObserver, public BfSingleInstance<BcLbViewController>
{
public:
    BcLbViewController();
    ~BcLbViewController() override;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

    // Shows a file; none for an empty path. A file that can't be read gets a document without pictures.
    void SetCurrentFile(const XpString& path);
    // Returns the document that is shown; empty when there is none, and until the first file is opened. A
    // moment after SetCurrentFile, it is that of the new file, even if this is still loading.
    XpSharedPtr<BcLbDocument> GetDocument() const;
    // Called before the program writes stars into the current file: its picture needn't be loaded again.
    void ExpectOwnWrite();
    // The current file has just been turned, so it is read again.
    void RotateLeft() { ReloadFile(); }
    void RotateRight() { ReloadFile(); }

    // Called when the disk of the current file answers again. Reads the file if that has failed before.
    void TryAgain();

    // In device pixels. Sizes that are not above 0 change nothing.
    void SetPaneSize(const XpSize& size);
    void Scroll(int dx, int dy);
    void ZoomIn();
    void ZoomOut();
    void FitToWindow();
    void ActualPixels();

    // These are stored in the configuration, where the views find them.
    void SetShowNavigator(bool isShown);
    void SetShowHistogram(bool isShown);
    void SetGridMode(int mode);  // 0 none, 1 small, 2 medium, 3 large
    static int GetGridSpacing(); // in image pixels; 0 without a grid
    // False also when the lines would lie less than 4 device pixels apart.
    bool IsGridVisible() const;

    // The window with the settings that are stored in a raw file.
    void SetShowParameters(bool isShown);
    bool GetShowParameters() const { return m_isShowingParameters; }
    bool IsParametersViewShown() const; // only when there are settings to show

    BcLbViewImage* GetImageView() { return &m_imageView; }

private:
    using Clock = std::chrono::steady_clock;

    // What the watcher has to do next.
    enum class Task
    {
        Wait,
        Open,
        Release, // the memory
        Watch,   // the file
    };

    void ReloadFile();
    void ChangeViewport(const std::function<bool(BcLbViewport&)>& change, bfNotificationCode event);

    Task FindTask() const;
    void WatchFiles();
    void OpenFile(std::unique_lock<std::mutex>& lock, BcLbFileWatch& watch);
    void WatchFile(std::unique_lock<std::mutex>& lock, BcLbFileWatch& watch);
    void DevelopPictures();
    static void Develop(BcLbDocument& document);
    bool IsFormer(const BcLbDocument* document) const; // with the lock held
    void DropFormerPictures();
    void Install(std::unique_lock<std::mutex>& lock, XpSharedPtr<BcLbDocument> document);

    std::atomic<bool> m_isShowingParameters = false;

    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    XpString m_path;
    bool m_isOpeningDue = false;
    XpSize m_paneSize;
    XpSharedPtr<BcLbDocument> m_document;
    // Whether another layout has hidden m_document. If another file is chosen then, the picture is removed
    // without delay.
    bool m_isOutOfView = false;
    XpSharedPtr<BcLbDocument> m_opening; // empty unless one is being opened
    Clock::time_point m_chosenAt;        // when m_path was chosen
    Clock::time_point m_shownSince;
    bool m_isDevelopmentDue = false;
    bool m_isOwnWriteAwaited = false;
    bool m_isEnding = false;

    std::thread m_watcher;
    std::thread m_developer;
    std::thread m_dropper;
    BcLbViewImage m_imageView;
};

inline BcLbViewController* BfGetLightboxViewController() // null when there is none
{
    return BcLbViewController::GetInstance();
}
