#include "BcLabelInfo.h"

#include "BfLastSaves.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <algorithm>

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
    const XpString name = XpJoinPath(path, ""); // with a "/" at its end, as XpGetDirectory returns it
    const std::lock_guard lock(m_mutex);
    return m_folders.try_emplace(name, name).first->second;
}

std::vector<BcLabelInfo::Folder*> BcLabelInfo::GetFolders()
{
    std::vector<Folder*> folders;
    const std::lock_guard lock(m_mutex);
    for (auto& [path, folder] : m_folders)
        folders.push_back(&folder);
    return folders;
}

void BcLabelInfo::Open(const XpString& path)
{
    Folder& folder = GetFolder(path);
    folder.Open();
    Wake(folder); // its disk may be back, with clicks that waited for it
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
    *color = xpint8u(knownColor & BcAllLabelBits);
    return isKnown ? XpOK : XpErrIni;
}

std::optional<xpint8u> BcLabelInfo::ReadStars(const XpString& path, bool* hasFailed)
{
    return GetFolder(XpGetDirectory(path)).ReadStars(XpGetFileName(path), hasFailed);
}

bool BcLabelInfo::AreStarsDue(const XpString& path)
{
    return GetFolder(XpGetDirectory(path)).Lock()->IsRateDue(XpGetFileName(path));
}

// What the user and the program do

void BcLabelInfo::SetRate(const XpString& path, xpint8u rate, const XpFileFacts& shown)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.Lock()->SetRate(XpGetFileName(path), rate, shown);
    Wake(folder);
}

void BcLabelInfo::SetColors(const XpString& path, xpint8u color, xpint8u changed, const XpFileFacts& shown)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.Lock()->SetColors(XpGetFileName(path), color, changed, shown);
    Wake(folder);
}

std::optional<BcLabel> BcLabelInfo::FindMarksFor(const XpString& path, const XpChosenFile& original)
{
    if (XpIsFile(original) && !original.IsThere())
        return {}; // another memory card has a picture there, with marks of its own
    // The browser may not have been in these folders.
    for (const XpString& either : {original.GetPath(), path})
        Recognize(either);
    xpint8u rate = 0;
    xpint8u color = 0;
    (void)GetRateAndColor(path, &rate, &color);
    if (rate || color)
        return {};
    const bool isLabelled = GetRateAndColor(original, &rate, &color) == XpOK;
    rate = ReadStars(original).value_or(rate);
    if (!isLabelled && !rate)
        return {};
    return BcLabel{.picture = {}, .rate = rate, .color = color};
}

void BcLabelInfo::HandOn(const XpChosenFile& from, const XpString& to)
{
    const std::optional<BcLabel> label = FindMarksFor(to, from);
    if (!label)
        return;
    SetRate(to, xpint8u(label->rate));
    SetColors(to, xpint8u(label->color), BcAllLabelBits);
    (void)GetFolder(XpGetDirectory(to)).Save();
}

void BcLabelInfo::HandOnAhead(const XpChosenFile& from, const XpString& to)
{
    std::optional<BcLabel> label = XpIsFile(to) ? std::nullopt : FindMarksFor(to, from);
    if (!label)
        return;
    // The new picture will have other pixels.
    const BcPictureContent content = BcReadPictureContent(from);
    label->picture.content = {.taken = content.taken, .subSecond = content.subSecond};
    label->picture.isRateDue = true;
    Folder& folder = GetFolder(XpGetDirectory(to));
    folder.Lock()->SendAhead(*label, XpGetFileName(to));
    (void)folder.Save();
}

void BcLabelInfo::SendAhead(const XpString& from, const XpString& to)
{
    const std::optional<BcLabel> label = GetFolder(XpGetDirectory(from)).Lock()->Find(XpGetFileName(from));
    GetFolder(XpGetDirectory(to)).Lock()->SendAhead(label.value_or(BcLabel()), XpGetFileName(to));
}

void BcLabelInfo::Recognize(const XpString& path)
{
    const XpString folder = XpGetDirectory(path);
    const XpString name = XpGetFileName(path);
    if (GetFolder(folder).IsKnown(name))
        return;
    // Whoever has renamed this file may have renamed others, too. On a memory card, all pictures would have
    // to be read again to find out.
    Follow(folder, XpKeepsFileNumbers(folder) ? std::set<XpString>() : std::set<XpString>{name});
}

void BcLabelInfo::Confirm(const XpString& path)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    const XpString name = XpGetFileName(path);
    folder.Confirm(name);
    const std::optional<BcLabel> label = folder.Lock()->Find(name);
    if (!label)
        return;
    SaveWithNext(folder);
    // The stars of a protected picture wait for the next look at the folder. To try all such pictures again
    // after each one that comes would take long.
    if (!label->picture.content.IsRead() || (label->picture.isRateDue && !XpIsPathReadOnly(path)))
        FindOut(folder);
}

void BcLabelInfo::LetGo(const XpString& path)
{
    Folder& folder = GetFolder(XpGetDirectory(path));
    if (folder.LetGo(XpGetFileName(path)))
        SaveWithNext(folder);
}

// Who works when

// Has the folder's threads do all that there is to do.
void BcLabelInfo::Wake(Folder& folder)
{
    SaveSoon(folder);
    FindOut(folder);
}

void BcLabelInfo::FindOut(Folder& folder)
{
    Request(&folder.finding, [this, &folder](const std::stop_token& stop) {
        folder.FindOut(stop);
        SaveSoon(folder);
    });
}

void BcLabelInfo::SaveSoon(Folder& folder, bool isAtEnd)
{
    const bool hasClicks = folder.HasClicks();
    if (!hasClicks && !folder.Lock()->HasNews(isAtEnd))
        return;
    {
        // Counted from the first click, or those of a user who never pauses would never be saved.
        const auto time = steady_clock::now() + (hasClicks ? clickDelay : newsDelay);
        const std::lock_guard lock(m_mutex);
        folder.saveTime = std::min(folder.saveTime.value_or(time), time);
    }
    Request(&folder.saving, [this, &folder](const std::stop_token& stop) { SaveInTime(folder, stop); });
}

// Saves changes that aren't clicks along with the next save. Only when none is planned, it asks what is new,
// which takes long among thousands of pictures.
void BcLabelInfo::SaveWithNext(Folder& folder)
{
    std::unique_lock lock(m_mutex);
    if (folder.saveTime)
        return;
    lock.unlock();
    SaveSoon(folder);
}

void BcLabelInfo::SaveInTime(Folder& folder, const std::stop_token& stop)
{
    std::unique_lock lock(m_mutex);
    while (folder.saveTime && !stop.stop_requested() && !m_isSavingAtOnce &&
           steady_clock::now() < *folder.saveTime)
        m_changed.wait_until(lock, steady_clock::time_point(*folder.saveTime));
    if (!folder.saveTime)
        return; // somebody else has saved the folder
    folder.saveTime.reset();
    lock.unlock();
    (void)folder.Save();
}

// Has a thread do the work, once more if it is already at it.
void BcLabelInfo::Request(Job* job, const Work& work)
{
    const std::lock_guard lock(m_mutex);
    m_changed.notify_all();
    m_leaving.clear();
    if (job->requests++ > 0)
        return;
    job->thread = std::jthread([this, job, work, stop = m_stop.get_token()] {
        std::unique_lock lock(m_mutex);
        while (const int answered = job->requests) {
            lock.unlock();
            work(stop);
            lock.lock();
            job->requests -= answered;
        }
        m_leaving.push_back(std::move(job->thread));
        m_changed.notify_all();
    });
}

// Saving

XpResult BcLabelInfo::SaveNow(Folder& folder)
{
    Wake(folder);
    std::unique_lock lock(m_mutex); // what takes longer is found out the next time
    m_changed.wait_for(lock, clickDelay, [&] { return folder.finding.requests == 0; });
    folder.saveTime.reset();
    lock.unlock();
    return folder.Save();
}

XpResult BcLabelInfo::Save(const XpString& path)
{
    return SaveNow(GetFolder(path));
}

XpResult BcLabelInfo::Save()
{
    XpResult result = XpOK;
    for (Folder* const folder : GetFolders())
        if (const XpResult saved = folder->HasNews() ? SaveNow(*folder) : XpOK; saved != XpOK)
            result = saved;
    return result;
}

void BcLabelInfo::SaveWithin(std::chrono::seconds time)
{
    const XpUrgentWork::Run run(BfGetLastSaves());
    const auto end = steady_clock::now() + time;
    const std::vector<Folder*> folders = GetFolders();
    const auto saveAtOnce = [&](bool isAtOnce) {
        const std::lock_guard lock(m_mutex);
        m_isSavingAtOnce = isAtOnce;
        m_changed.notify_all();
    };
    const auto wait = [&](steady_clock::time_point until, Job Folder::*job) {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_until(lock, until, [&] {
            return std::ranges::all_of(folders, [&](Folder* folder) { return (folder->*job).requests == 0; });
        });
    };
    const auto getWork = [&] {
        std::vector<BcFolderLabels::Work> work;
        for (Folder* const folder : folders)
            work.push_back(folder->Lock()->GetWork());
        return work;
    };
    // The clicks first: a slow server may need all the time for the pictures.
    saveAtOnce(true);
    for (Folder* const folder : folders)
        if (folder->HasNews())
            Wake(*folder);
    // Then the marked pictures are read: before the next start, others may get their names, and only what is
    // read now tells them apart. But nobody waits long for a picture that doesn't answer.
    const auto lastLook = end - 2 * clickDelay;
    const auto isSaving = [&] { return !wait(steady_clock::now(), &Folder::saving); };
    std::vector<BcFolderLabels::Work> before;
    for (auto work = getWork(); (work != before || isSaving()) && steady_clock::now() < lastLook;
         before = std::exchange(work, getWork()))
        if (wait(std::min<steady_clock::time_point>(lastLook, steady_clock::now() + clickDelay),
                 &Folder::finding))
            break;
    for (Folder* const folder : folders)
        SaveSoon(*folder, true);
    (void)wait(end, &Folder::saving);
    saveAtOnce(false);
}

std::vector<XpString> BcLabelInfo::GetUnsavedFolders()
{
    std::vector<XpString> paths;
    for (Folder* const folder : GetFolders())
        if (folder->HasClicks())
            paths.push_back(folder->GetPath());
    return paths;
}

// Saves all folders at the same time: a disk that hangs holds up no other.
void BcLabelInfo::End()
{
    m_stop.request_stop();
    for (Folder* const folder : GetFolders())
        SaveSoon(*folder);
    std::unique_lock lock(m_mutex);
    m_changed.notify_all();
    const auto isDone = [](const auto& folder) {
        return folder.second.finding.requests + folder.second.saving.requests == 0;
    };
    m_changed.wait(lock, [&] { return std::ranges::all_of(m_folders, isDone); });
    m_leaving.clear();
}

void BcLabelInfo::Close()
{
    (void)Save();
    End(); // tests copy the process, without its threads
    for (Folder* const folder : GetFolders())
        folder->Forget();
    const std::lock_guard lock(m_mutex);
    m_stop = {};
}
