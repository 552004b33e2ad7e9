#include "BcLabelInfo.h"

#include "BcPostProblemMessage.h"
#include "XpPathText.h"

#include <algorithm>
#include <thread>

namespace {

using std::chrono::steady_clock;

constexpr std::chrono::seconds clickDelay(2);
constexpr std::chrono::seconds newsDelay(10); // for what can be found out again

} // namespace

BcLabelInfo& BcLabelInfo::GetInstance()
{
    static BcLabelInfo instance;
    return instance;
}

BcLabelInfo::Folder& BcLabelInfo::GetFolder(const XpString& path)
{
    const XpString name = XpJoinPath(path, ""); // with its last "/", as a path is split
    const std::lock_guard lock(m_mutex);
    return m_folders.try_emplace(name, name).first->second;
}

XpResult BcLabelInfo::Open(const XpString& path)
{
    Folder& folder = GetFolder(path);
    const XpResult result = folder.Open();
    Wake(folder); // its disk may be back, with clicks that waited for it
    return result;
}

void BcLabelInfo::Follow(const XpString& path, const std::set<XpString>& names, const std::stop_token& stop)
{
    Folder& folder = GetFolder(path);
    folder.Follow(names, stop);
    Wake(folder);
}

XpResult BcLabelInfo::GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color)
{
    xpint32 knownRate = 0;
    xpint32 knownColor = 0;
    const bool isKnown =
        GetFolder(XpGetDirectory(path)).Lock()->GetMarks(XpGetFileName(path), &knownRate, &knownColor);
    *rate = xpint8u(std::clamp(knownRate, 0, 5));
    *color = xpint8u(knownColor & 7);
    return isKnown ? XpOK : XpErrIni;
}

std::optional<xpint8u> BcLabelInfo::ReadStars(const XpString& path)
{
    return GetFolder(XpGetDirectory(path)).ReadStars(XpGetFileName(path));
}

// What the user and the program do

void BcLabelInfo::SetRate(const XpString& path, xpint8u rate)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.Lock()->SetRate(XpGetFileName(path), rate);
    Wake(folder);
}

void BcLabelInfo::SetColors(const XpString& path, xpint8u color, xpint8u changed)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.Lock()->SetColors(XpGetFileName(path), color, changed);
    Wake(folder);
}

void BcLabelInfo::HandOn(const XpString& from, const XpString& to)
{
    // The browser may not have been in these folders.
    for (const XpString& path : {from, to})
        Follow(XpGetDirectory(path), {XpGetFileName(path)});
    xpint8u rate = 0;
    xpint8u color = 0;
    (void)GetRateAndColor(to, &rate, &color);
    if (rate || color)
        return;
    const bool isLabelled = GetRateAndColor(from, &rate, &color) == XpOK;
    rate = ReadStars(from).value_or(rate);
    if (!isLabelled && !rate)
        return;
    SetRate(to, rate);
    SetColors(to, color, 7);
}

void BcLabelInfo::SendAhead(const XpString& from, const XpString& to)
{
    const std::optional<BcLabel> label = GetFolder(XpGetDirectory(from)).Lock()->Find(XpGetFileName(from));
    Folder& folder = GetFolder(XpGetDirectory(to));
    folder.Lock()->SendAhead(label.value_or(BcLabel()), XpGetFileName(to));
    Wake(folder);
}

void BcLabelInfo::Confirm(const XpString& path)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.Confirm(XpGetFileName(path));
    Wake(folder);
}

void BcLabelInfo::LetGo(const XpString& path)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.LetGo(XpGetFileName(path));
    Wake(folder);
}

// Who works on which folder

// Has all done that there is to do.
void BcLabelInfo::Wake(Folder& folder)
{
    const std::lock_guard lock(m_mutex);
    SaveSoon(folder);
    Request(&folder.findRequests, [this, &folder, stop = m_stop.get_token()] {
        folder.FindOut(stop);
        const std::lock_guard lock(m_mutex);
        SaveSoon(folder);
    });
}

// With the lock held.
void BcLabelInfo::SaveSoon(Folder& folder)
{
    const bool hasClicks = folder.HasClicks();
    if (!hasClicks && !folder.Lock()->HasNews())
        return;
    // Counted from the first click: whoever never pauses would otherwise never be saved.
    const auto time = steady_clock::now() + (hasClicks ? clickDelay : newsDelay);
    folder.saveTime = std::min(folder.saveTime.value_or(time), time);
    Request(&folder.saveRequests, [this, &folder] { SaveInTime(folder); });
}

void BcLabelInfo::SaveInTime(Folder& folder)
{
    std::unique_lock lock(m_mutex);
    while (folder.saveTime && !m_stop.stop_requested() && steady_clock::now() < *folder.saveTime)
        m_changed.wait_until(lock, steady_clock::time_point(*folder.saveTime));
    if (!folder.saveTime)
        return; // somebody else did
    lock.unlock();
    (void)SaveFolder(folder);
}

// With the lock held. Has a thread do the work, once more if it is already at it.
void BcLabelInfo::Request(int* requests, const std::function<void()>& work)
{
    m_changed.notify_all();
    if ((*requests)++ > 0)
        return;
    ++m_threadCount;
    std::thread([this, requests, work] {
        std::unique_lock lock(m_mutex);
        while (const int answered = *requests) {
            lock.unlock();
            work();
            lock.lock();
            *requests -= answered;
        }
        --m_threadCount;
        m_changed.notify_all();
    }).detach();
}

// Saving

XpResult BcLabelInfo::SaveFolder(Folder& folder)
{
    {
        const std::lock_guard lock(m_mutex);
        folder.saveTime.reset();
    }
    const XpResult result = folder.Save();
    std::unique_lock lock(m_mutex);
    const bool isTold = std::exchange(folder.isFailureTold, result != XpOK) || m_stop.stop_requested();
    lock.unlock();
    if (result != XpOK && !isTold)
        BcPostProblemMessage({{BC_PROBLEM_LABELS_NOT_SAVED, {}}});
    return result;
}

XpResult BcLabelInfo::Save(const XpString& path)
{
    Folder& folder = GetFolder(path);
    Wake(folder);
    {
        std::unique_lock lock(m_mutex); // the rest can be done the next time
        m_changed.wait_for(lock, clickDelay, [&] { return folder.findRequests == 0; });
    }
    return SaveFolder(folder);
}

XpResult BcLabelInfo::Save()
{
    std::vector<XpString> paths;
    {
        const std::lock_guard lock(m_mutex);
        for (auto& [path, folder] : m_folders)
            if (folder.HasNews())
                paths.push_back(path);
    }
    XpResult result = XpOK;
    for (const XpString& path : paths)
        if (const XpResult saved = Save(path); saved != XpOK)
            result = saved;
    return result;
}

// Saves all folders at once: a disk that hangs holds up no other.
void BcLabelInfo::End()
{
    std::unique_lock lock(m_mutex);
    m_stop.request_stop();
    for (auto& [path, folder] : m_folders)
        SaveSoon(folder);
    m_changed.notify_all();
    m_changed.wait(lock, [this] { return m_threadCount == 0; });
}

void BcLabelInfo::Close()
{
    (void)Save();
    End(); // tests copy the process, without its threads
    const std::lock_guard lock(m_mutex);
    for (auto& [path, folder] : m_folders)
        folder.Forget();
    m_stop = {};
}
