#pragma once

#include "BfSingleInstance.h"
#include "BfUIPlug.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <optional>
#include <thread>

// The folder that the user has chosen to browse. A burst of clicks in the folder tree loads only the last
// folder: BF_NOTIFY_BROWSER_FOLDER_REQUESTED carries it to the browser 100 ms after the last click, or 1 s
// after the first one if they don't end. Any thread may call the methods.
class BcFolderViewController : public BfUIPlug, public BfSingleInstance<BcFolderViewController>
{
public:
    BcFolderViewController();
    ~BcFolderViewController() override;

    // Has the browser load the folder, even if it is the present one.
    void RequestFolder(const XpString& path);
    // The folder requested last, without "/" at its end; empty at first.
    XpString GetFolder() const;

    // The browse layout used last, BF_VIEW_MODE_THUMBNAIL or BF_VIEW_MODE_LIGHTBOX, to which the edit layout
    // returns. The configuration keeps it. Setting any other mode changes nothing.
    static int GetDefaultMode();
    static void SetDefaultMode(int viewMode);

    // What the user has hidden in the browser window. The windows set and read these.
    std::atomic<bool> m_bFolderViewHidden = false;
    std::atomic<bool> m_bThumbnailViewHidden = false;

private:
    using Clock = std::chrono::steady_clock;

    void DeliverRequests();

    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    XpString m_folder;
    std::optional<Clock::time_point> m_firstRequest; // of those not delivered yet
    Clock::time_point m_lastRequest;
    bool m_isEnding = false;
    std::thread m_thread;
};

inline BcFolderViewController* BfGetFolderViewController() // null when there is none
{
    return BcFolderViewController::GetInstance();
}
