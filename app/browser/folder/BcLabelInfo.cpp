#include "BcLabelInfo.h"

#include "BcPostProblemMessage.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "ListFolderFiles.h"
#include "XpFileRemoval.h"
#include "XpFolderHold.h"
#include "XpImageIo.h"
#include "XpMutex.h"
#include "XpPathText.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <thread>

namespace {

using std::chrono::steady_clock;

constexpr std::chrono::seconds clickDelay(2);
constexpr std::chrono::seconds newsDelay(10);         // for what can be found out again
constexpr std::chrono::milliseconds answerPause(300); // between two answers to the grid

// With its last "/", as a path is split.
XpString NameFolder(const XpString& path)
{
    return XpJoinPath(path, "");
}

// Most of the time goes into waiting for the disk.
template <class Function>
void ForAll(const std::vector<XpString>& names, Function function)
{
    constexpr size_t atOnce = 8;
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i = next++; i < names.size(); i = next++)
            function(names[i]);
    };
    std::vector<std::jthread> helpers;
    for (size_t i = 1; i < std::min(atOnce, names.size() / atOnce); ++i)
        helpers.emplace_back(work);
    work();
}

std::optional<XpFileFacts> GetFacts(const XpString& path, bool hasNumbers)
{
    std::optional<XpFileFacts> file = XpGetFileFacts(path);
    if (file && !hasNumbers)
        file->number = 0;
    return file;
}

std::set<XpString> ListNames(const XpString& folder)
{
    std::set<XpString> names;
    for (const XpString& path : ListFolderFiles(folder).value_or(std::vector<XpString>()))
        names.insert(XpGetFileName(path));
    return names;
}

// Such a volume has a file also under a name that isn't in its list.
bool IsCaseIgnored(const XpString& folder, const std::set<XpString>& wanted, const std::set<XpString>& listed)
{
    const auto isBefore = [](const XpString& a, const XpString& b) { return a.CompareNoCase(b) < 0; };
    const std::set<XpString, decltype(isBefore)> spellings(listed.begin(), listed.end(), isBefore);
    return std::ranges::any_of(wanted, [&](const XpString& name) {
        return !listed.contains(name) && spellings.contains(name) && XpIsFile(XpJoinPath(folder, name));
    });
}

} // namespace

BcLabelInfo& BcLabelInfo::GetInstance()
{
    static BcLabelInfo instance;
    return instance;
}

BcLabelInfo::~BcLabelInfo()
{
    std::unique_lock lock(m_mutex);
    m_isEnding = true;
    for (auto& [path, folder] : m_folders)
        if (folder.content.labels.HasClicks() || !folder.elsewhere.empty())
            Wake(&folder, std::chrono::seconds(0));
    m_changed.notify_all();
    m_changed.wait(lock, [this] { return m_workerCount == 0; });
}

// With the lock held.
BcLabelInfo::Folder& BcLabelInfo::GetFolder(const XpString& path)
{
    const XpString name = NameFolder(path);
    Folder& folder = m_folders[name];
    if (folder.path.IsEmpty())
        folder.path = name; // later ones are read without the lock
    return folder;
}

BcLabelInfo::Folder& BcLabelInfo::LockFolder(const XpString& path, std::unique_lock<std::mutex>* diskLock)
{
    std::unique_lock lock(m_mutex);
    Folder& folder = GetFolder(path);
    lock.unlock();
    *diskLock = std::unique_lock(folder.diskMutex);
    return folder;
}

// Looking at the disk. All this with its lock held

// Some volumes don't tell folders from each other, and others number them anew. Then the label file tells, or
// the pictures do.
bool BcLabelInfo::IsHere(const Folder& folder, const Content& content, const XpString& identity)
{
    constexpr int enoughToTell = 5;
    if (content.identity.IsEmpty() || content.identity == identity)
        return true;
    if (!content.fileState.IsEmpty() &&
        content.fileState == XpGetFileState(BcLabelFile(folder.path).GetPath()))
        return true;
    for (int count = 0; const auto& [name, known] : content.labels.GetFiles().files) {
        const std::optional<XpFileFacts> file = XpGetFileFacts(XpJoinPath(folder.path, name));
        if (file && file->IsUntouchedSince(known))
            return true;
        if (++count == enoughToTell)
            break;
    }
    return false;
}

// False when there is none. Memory cards have the same folders and names: what was clicked on one that isn't
// here waits for it.
bool BcLabelInfo::CheckDisk(Folder* folder)
{
    const XpString identity = XpGetFolderIdentity(folder->path);
    if (identity.IsEmpty())
        return false;
    const bool isSame = IsHere(*folder, folder->content, identity);
    const auto other = isSame ? folder->elsewhere.end()
                              : std::ranges::find_if(folder->elsewhere, [&](const Content& content) {
                                    return IsHere(*folder, content, identity);
                                });
    const std::lock_guard lock(m_mutex);
    if (!isSame) {
        Content here;
        if (other != folder->elsewhere.end()) {
            here = std::move(*other);
            folder->elsewhere.erase(other);
        }
        std::swap(folder->content, here);
        if (here.labels.HasClicks())
            folder->elsewhere.push_back(std::move(here));
    }
    if (!(folder->content.identity == identity))
        folder->content.hasNumbers = XpKeepsFileNumbers(folder->path);
    folder->content.identity = identity;
    return true;
}

XpResult BcLabelInfo::ReadLabels(Folder* folder)
{
    BcLabelFile file(folder->path);
    const XpString state = XpGetFileState(file.GetPath());
    const XpResult result = file.Read();
    if ((result == XpErrIniLoad || result == XpErrFileNotSupported) &&
        !std::exchange(folder->isDamageTold, true))
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE,
                    BfMakeData(BfFormatString(result == XpErrIniLoad ? "Errors/File/LabelsDamaged"
                                                                     : "Errors/File/LabelsTooLarge",
                                              file.GetPath())));
    const std::lock_guard lock(m_mutex);
    folder->content.labels.Load(file.GetLabels());
    folder->content.fileState = state;
    return result;
}

// At all files that are new or may have changed; or only at those with marks, which is quicker.
void BcLabelInfo::LookAtFiles(Folder* folder, const std::set<XpString>& mayHaveChanged, bool isComplete)
{
    Content& content = folder->content;
    const BcFolderFiles& known = content.labels.GetFiles();
    BcFolderFiles files;
    std::set<XpString> marked;
    {
        const std::lock_guard lock(m_mutex);
        marked = content.labels.GetNames();
        files.lastArrival =
            content.labels.GetLastSeen(); // what comes later is new, whatever the volume tells
    }
    std::set<XpString> names = marked;
    if (isComplete) {
        names = ListNames(folder->path);
        // Some programs delete the old file before they write the new one.
        if (content.lastLook && !std::ranges::includes(names, marked)) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            names = ListNames(folder->path);
        }
    }
    const bool isUpdate = isComplete && known.isComplete;
    std::vector<XpString> unseen;
    for (const XpString& name : names)
        if (!isUpdate || mayHaveChanged.contains(name) || !known.files.contains(name))
            unseen.push_back(name);
    std::mutex mutex;
    std::map<XpString, XpFileFacts> seen;
    ForAll(unseen, [&](const XpString& name) {
        const std::optional<XpFileFacts> file = GetFacts(XpJoinPath(folder->path, name), content.hasNumbers);
        const std::lock_guard lock(mutex);
        if (file)
            seen[name] = *file;
    });

    const BcFolderFiles* const before = content.lastLook ? &*content.lastLook : nullptr;
    files.isComplete = isComplete;
    for (const XpString& name : names)
        if (const auto file = seen.find(name); file != seen.end())
            files.Add(name, file->second, before);
        else if (isUpdate && known.files.contains(name) && !mayHaveChanged.contains(name))
            files.Add(name, known.files.at(name), before);
    if (isComplete)
        files.ignoresCase = IsCaseIgnored(folder->path, marked, names);
    const std::lock_guard lock(m_mutex);
    if (isComplete)
        content.lastLook = files;
    std::set<XpString> looked(unseen.begin(), unseen.end());
    looked.insert(mayHaveChanged.begin(), mayHaveChanged.end());
    content.labels.SetFiles(std::move(files), looked);
}

// Gives the marks to the pictures that are known now.
void BcLabelInfo::Locate(Folder* folder)
{
    std::unique_lock lock(m_mutex);
    const bool isNew = folder->content.labels.Locate();
    if (folder->content.labels.HasNews())
        Wake(folder, newsDelay);
    lock.unlock();
    if (isNew)
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

// Without the disk's lock, as it may take long. Returns how many are known now.
size_t BcLabelInfo::ReadPictures(Folder* folder, const std::vector<XpString>& names, Time end,
                                 const std::stop_token& stop)
{
    std::map<XpString, XpFileFacts> files;
    bool hasFormerPixels = false;
    {
        const std::lock_guard lock(m_mutex);
        files = folder->content.labels.GetFiles().files;
        hasFormerPixels = folder->content.labels.HasFormerPixels();
    }
    std::atomic<size_t> count = 0;
    ForAll(names, [&](const XpString& name) {
        const auto before = files.find(name);
        if (before == files.end() || steady_clock::now() > end || stop.stop_requested() || m_isClosing)
            return;
        const XpString path = XpJoinPath(folder->path, name);
        const BcPictureContent content = BcReadPictureContent(path, hasFormerPixels);
        const std::optional<XpFileFacts> after = XpGetFileFacts(path);
        const std::lock_guard lock(m_mutex);
        if (after && after->IsUntouchedSince(before->second))
            count += folder->content.labels.SetContent(name, *after, content);
    });
    return count;
}

XpResult BcLabelInfo::Open(const XpString& path)
{
    std::unique_lock<std::mutex> diskLock;
    return OpenFolder(&LockFolder(path, &diskLock));
}

// With the disk's lock held.
XpResult BcLabelInfo::OpenFolder(Folder* folder)
{
    if (!CheckDisk(folder))
        return XpErrIni;
    const XpResult result = ReadLabels(folder);
    LookAtFiles(folder, {}, false);
    Locate(folder);
    const std::lock_guard lock(m_mutex);
    if (folder->content.labels.HasClicks())
        Wake(folder, clickDelay); // the disk may be back
    return result == XpOK ? XpOK : XpErrIni;
}

void BcLabelInfo::Follow(const XpString& path, const std::set<XpString>& names, const std::stop_token& stop)
{
    std::unique_lock<std::mutex> diskLock;
    Folder& folder = LockFolder(path, &diskLock);
    if (!CheckDisk(&folder))
        return;
    if (!(XpGetFileState(BcLabelFile(path).GetPath()) == folder.content.fileState))
        (void)ReadLabels(&folder);
    {
        const std::lock_guard lock(m_mutex);
        if (folder.content.labels.IsEmpty())
            return; // most folders have none
    }
    LookAtFiles(&folder, names, true);
    Locate(&folder);
    diskLock.unlock();
    while (!stop.stop_requested()) {
        std::vector<XpString> questions;
        {
            const std::lock_guard lock(m_mutex);
            const std::set<XpString>& asked = folder.content.labels.GetQuestions();
            questions.assign(asked.begin(), asked.end());
        }
        if (ReadPictures(&folder, questions, steady_clock::now() + answerPause, stop) == 0)
            break;
        Locate(&folder);
    }
    const std::lock_guard lock(m_mutex);
    if (!folder.content.labels.GetWork().unread.empty())
        Wake(&folder, {});
}

XpResult BcLabelInfo::GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color)
{
    const std::lock_guard lock(m_mutex);
    xpint32 knownRate = 0;
    xpint32 knownColor = 0;
    const BcFolderLabels& labels = GetFolder(XpGetDirectory(path)).content.labels;
    const bool isKnown = labels.GetMarks(XpGetFileName(path), &knownRate, &knownColor);
    *rate = xpint8u(std::clamp(knownRate, 0, 5));
    *color = xpint8u(knownColor & 7);
    return isKnown ? XpOK : XpErrIni;
}

std::optional<xpint8u> BcLabelInfo::ReadStars(const XpString& path)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    uint32_t stars = UINT32_MAX; // stays when a camera has left the place for them empty
    if (!codec || codec->GetRating(path, &stars) != XpOK || stars == UINT32_MAX)
        return {};
    const std::lock_guard lock(m_mutex);
    const std::optional<BcLabel> label =
        GetFolder(XpGetDirectory(path)).content.labels.Find(XpGetFileName(path));
    return xpint8u(std::min(label && label->isRateDue ? uint32_t(label->rate) : stars, 5U));
}

// What the user and the program do

void BcLabelInfo::SetRate(const XpString& path, xpint8u rate)
{
    const std::lock_guard lock(m_mutex);
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.content.labels.SetRate(XpGetFileName(path), rate);
    Wake(&folder, clickDelay);
}

void BcLabelInfo::SetColors(const XpString& path, xpint8u color, xpint8u changed)
{
    const std::lock_guard lock(m_mutex);
    Folder& folder = GetFolder(XpGetDirectory(path));
    folder.content.labels.SetColors(XpGetFileName(path), color, changed);
    Wake(&folder, clickDelay);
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
    const std::lock_guard lock(m_mutex);
    const std::optional<BcLabel> label =
        GetFolder(XpGetDirectory(from)).content.labels.Find(XpGetFileName(from));
    Folder& folder = GetFolder(XpGetDirectory(to));
    folder.content.labels.SendAhead(label.value_or(BcLabel()), XpGetFileName(to));
    Wake(&folder, clickDelay);
}

void BcLabelInfo::Confirm(const XpString& path)
{
    std::unique_lock<std::mutex> diskLock;
    Folder& folder = LockFolder(XpGetDirectory(path), &diskLock);
    if (folder.content.identity.IsEmpty())
        (void)OpenFolder(&folder);
    {
        const std::lock_guard lock(m_mutex);
        if (folder.content.labels.IsEmpty())
            return;
    }
    const std::optional<XpFileFacts> file = GetFacts(path, folder.content.hasNumbers);
    if (!file)
        return;
    {
        const std::lock_guard lock(m_mutex);
        folder.content.labels.Confirm(XpGetFileName(path), *file);
    }
    Locate(&folder);
}

void BcLabelInfo::LetGo(const XpString& path)
{
    std::unique_lock<std::mutex> diskLock;
    Folder& folder = LockFolder(XpGetDirectory(path), &diskLock);
    if (folder.content.identity.IsEmpty())
        (void)OpenFolder(&folder);
    {
        const std::lock_guard lock(m_mutex);
        folder.content.labels.LetGo(XpGetFileName(path));
    }
    Locate(&folder);
}

// Saving

// With the lock held. Has somebody do what there is to do, and save in time.
void BcLabelInfo::Wake(Folder* folder, std::optional<std::chrono::seconds> saveDelay)
{
    // Counted from the first click: whoever never pauses would otherwise never be saved.
    if (saveDelay)
        folder->saveTime = std::min(folder->saveTime.value_or(Time::max()), steady_clock::now() + *saveDelay);
    folder->hasNewWork = true;
    if (!std::exchange(folder->isWorkerRunning, true)) {
        ++m_workerCount;
        std::thread([this, folder] { Work(folder); }).detach();
    }
    m_changed.notify_all();
}

void BcLabelInfo::Work(Folder* folder)
{
    std::unique_lock lock(m_mutex);
    while (true) {
        folder->hasNewWork = false;
        const bool isLate = folder->saveTime && (m_isEnding || steady_clock::now() >= *folder->saveTime);
        const Time end = folder->saveTime.value_or(steady_clock::now() + clickDelay);
        lock.unlock();
        bool hasWorked = isLate;
        if (isLate)
            (void)SaveFolder(folder);
        else if (!m_isEnding)
            hasWorked = DoWork(folder, end);
        lock.lock();
        if (hasWorked || folder->hasNewWork)
            continue;
        if (!folder->saveTime)
            break;
        m_changed.wait_until(lock, *folder->saveTime,
                             [&] { return m_isEnding || folder->hasNewWork || !folder->saveTime; });
    }
    folder->isWorkerRunning = false;
    --m_workerCount;
    m_changed.notify_all();
}

// Finds out all that belongs to the clicks, as far as there is time. False when there is nothing to do.
bool BcLabelInfo::DoWork(Folder* folder, Time end)
{
    BcFolderLabels::Work work;
    {
        const std::lock_guard lock(m_mutex);
        work = folder->content.labels.GetWork();
    }
    if (work.unseen.empty() && work.unrated.empty() && work.unread.empty())
        return false;
    {
        const std::lock_guard diskLock(folder->diskMutex);
        if (!CheckDisk(folder))
            return false;
    }
    if (!work.unseen.empty()) {
        const std::lock_guard diskLock(folder->diskMutex);
        LookAtFiles(folder, {work.unseen.begin(), work.unseen.end()}, true);
        Locate(folder);
        return true;
    }
    for (const XpString& name : work.unrated)
        if (steady_clock::now() < end)
            WriteStars(folder, name);
    if (ReadPictures(folder, work.unread, end, {}) > 0)
        Locate(folder);
    else if (work.unrated.empty())
        return false;
    return true;
}

void BcLabelInfo::WriteStars(Folder* folder, const XpString& name)
{
    const std::lock_guard diskLock(folder->diskMutex);
    const XpString path = XpJoinPath(folder->path, name);
    const std::optional<XpFileFacts> file = GetFacts(path, folder->content.hasNumbers);
    std::unique_lock lock(m_mutex);
    const std::optional<BcLabel> label = folder->content.labels.Find(name);
    if (!label || !label->isRateDue)
        return;
    const xpint32 rate = label->rate;
    const bool isChanged = file && !file->IsUntouchedSince(label->picture.file);
    lock.unlock();
    if (isChanged) { // or another picture
        LookAtFiles(folder, {name}, true);
        return Locate(folder);
    }
    const XpSharedPtr<XpImageIo> codec = file ? XpImageIo::CreateByPathname(path) : nullptr;
    auto stored = uint32_t(rate); // stays when there is only an empty place for them
    const bool isToWrite = codec && codec->GetRating(path, &stored) == XpOK && stored != uint32_t(rate);
    const bool isWritten = isToWrite && codec->SetRating(path, uint32_t(rate)) == XpOK;
    if (isToWrite && !isWritten && XpIsDirectoryWritable(folder->path) &&
        !std::exchange(folder->isProtectionTold, true)) // once is enough for somebody who rates a hundred
        BcPostProblemMessage({{BC_PROBLEM_READ_ONLY, {}}});
    const std::optional<XpFileFacts> written =
        isWritten ? GetFacts(path, folder->content.hasNumbers) : std::nullopt;
    lock.lock();
    folder->content.labels.SetRateWritten(name, rate, written);
}

XpResult BcLabelInfo::Save(const XpString& path)
{
    std::unique_lock<std::mutex> diskLock;
    Folder& folder = LockFolder(path, &diskLock);
    if (folder.content.identity.IsEmpty())
        (void)OpenFolder(&folder);
    diskLock.unlock();
    const Time end = steady_clock::now() + clickDelay; // the rest can be done the next time
    while (steady_clock::now() < end && DoWork(&folder, end)) {
    }
    return SaveFolder(&folder);
}

XpResult BcLabelInfo::Save()
{
    std::vector<XpString> paths;
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& [path, folder] : m_folders)
            if (folder.content.labels.HasNews(true) || !folder.elsewhere.empty())
                paths.push_back(path);
    }
    XpResult result = XpOK;
    for (const XpString& path : paths)
        if (const XpResult saved = Save(path); saved != XpOK)
            result = saved;
    return result;
}

XpResult BcLabelInfo::SaveFolder(Folder* folder)
{
    const std::lock_guard diskLock(folder->diskMutex);
    {
        const std::lock_guard lock(m_mutex);
        folder->saveTime.reset();
    }
    const XpFolderHold hold(folder->path);
    const XpResult result = CheckDisk(folder) ? WriteLabels(folder) : XpErrFilePathNotFound;
    std::unique_lock lock(m_mutex);
    // What was found out can be found out again.
    const bool isLost = (result != XpOK && folder->content.labels.HasClicks()) || !folder->elsewhere.empty();
    lock.unlock();
    if (!isLost)
        folder->isFailureTold = false;
    else if (!m_isEnding && !std::exchange(folder->isFailureTold, true))
        BcPostProblemMessage({{BC_PROBLEM_LABELS_NOT_SAVED, {}}});
    return !isLost ? XpOK : result != XpOK ? result : XpErrFilePathNotFound;
}

// Puts what is new into what the file holds now.
XpResult BcLabelInfo::WriteLabels(Folder* folder)
{
    {
        const std::lock_guard lock(m_mutex);
        if (!folder->content.labels.HasNews(true))
            return XpOK;
    }
    const auto number = XpGetFileNumber(folder->path);
    if (!number)
        return XpErrFilePathNotFound;
    // Keeps programs apart, by whatever path each of them reaches the folder.
    XpString lockName;
    lockName.Format("Labels-%llx-%llx", static_cast<unsigned long long>(number->first),
                    static_cast<unsigned long long>(number->second));
    XpMutex programs(lockName);
    const XpSingleLock programLock(&programs);
    BcLabelFile file(folder->path);
    const XpResult read = file.Read();
    if (read != XpOK && read != XpErrIniLoad && read != XpErrFileNotFound)
        return read; // it may hold labels that can't be read now
    std::unique_lock lock(m_mutex);
    BcFolderLabels& known = folder->content.labels;
    known.Load(file.GetLabels());
    const bool isNew = known.Locate();
    std::vector<BcLabel> labels = known.GetLabels();
    lock.unlock();
    const XpResult result = labels.empty() && read != XpOK ? XpOK : file.Write(&labels);
    const XpString state = XpGetFileState(file.GetPath());
    lock.lock();
    if (result == XpOK)
        known.SetSaved(labels);
    folder->content.fileState = state;
    lock.unlock();
    if (isNew)
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
    return result;
}

void BcLabelInfo::Close()
{
    (void)Save();
    m_isClosing = true;
    std::vector<Folder*> folders;
    {
        const std::lock_guard lock(m_mutex);
        for (auto& [path, folder] : m_folders)
            folders.push_back(&folder);
    }
    for (Folder* const folder : folders) {
        const std::lock_guard diskLock(folder->diskMutex);
        const std::lock_guard lock(m_mutex);
        folder->content = {};
        folder->elsewhere.clear();
        folder->saveTime.reset();
        m_changed.notify_all();
    }
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock,
                   [this] { return m_workerCount == 0; }); // a process that is copied now has no threads
    m_isClosing = false;
}
