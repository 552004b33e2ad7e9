#include "BcFolderViewController.h"

#include "BfConfiguration.h"
#include "BfNotificationManager.h"
#include "BfOperationSettings.h"
#include "XpPathText.h"

#include <algorithm>

namespace {

constexpr auto delay = std::chrono::milliseconds(100);
constexpr auto longestDelay = std::chrono::seconds(1);

} // namespace

BcFolderViewController::BcFolderViewController() : m_thread([this] { DeliverRequests(); }) {}

BcFolderViewController::~BcFolderViewController()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_one();
    m_thread.join();
}

void BcFolderViewController::RequestFolder(const XpString& path)
{
    // One folder must not have two names, or it would get two caches.
    XpString folder = path;
    if (folder.GetLength() > 1)
        XpRemoveTrailingSlash(folder);
    {
        const std::lock_guard lock(m_mutex);
        m_folder = folder;
        m_lastRequest = Clock::now();
        if (!m_firstRequest)
            m_firstRequest = m_lastRequest;
    }
    m_changed.notify_one();
}

XpString BcFolderViewController::GetFolder() const
{
    const std::lock_guard lock(m_mutex);
    return m_folder;
}

void BcFolderViewController::DeliverRequests()
{
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        if (!m_firstRequest) {
            m_changed.wait(lock);
            continue;
        }
        const Clock::time_point due = std::min(m_lastRequest + delay, *m_firstRequest + longestDelay);
        if (Clock::now() < due) {
            m_changed.wait_until(lock, due);
            continue;
        }
        m_firstRequest.reset();
        const XpString folder = m_folder;
        lock.unlock();
        BfPostNotification(std::make_shared<BfThumbnailNotification>(
            nullptr, BF_NOTIFY_BROWSER_FOLDER_REQUESTED, BfMakeData(folder), false, false));
        lock.lock();
    }
}

int BcFolderViewController::GetDefaultMode()
{
    const BfConfiguration* configuration = BfGetConfiguration();
    return configuration ? configuration->GetStartViewMode() : BF_VIEW_MODE_THUMBNAIL;
}

void BcFolderViewController::SetDefaultMode(int viewMode)
{
    BfConfiguration* configuration = BfGetConfiguration();
    if (configuration && (viewMode == BF_VIEW_MODE_THUMBNAIL || viewMode == BF_VIEW_MODE_LIGHTBOX))
        configuration->SetDefaultMode(viewMode);
}
