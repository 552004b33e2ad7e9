#include "BcLabelInfo.h"

#include "BcPostProblemMessage.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "ListFolderFiles.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpImageIo.h"
#include "XpMutex.h"
#include "XpPathText.h"
#include "XpPropertyList.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <thread>

namespace {

constexpr const char* labelFileName = "QMXLabelInfo.xml";
constexpr auto savingDelay = std::chrono::seconds(1);
constexpr int64_t largestFile = 64 << 20; // some 100,000 pictures

// With its last "/", as a path is split.
XpString NameFolder(const XpString& path)
{
    return XpJoinPath(path, "");
}

XpString GetLabelPath(const XpString& folder)
{
    return XpJoinPath(folder, labelFileName);
}

bool IsMissing(XpResult result)
{
    return result == XpErrFileNotFound || result == XpErrFilePathNotFound;
}

// The file may come from anybody, on a memory card: what it leads to elsewhere is not touched.
XpResult ReadLabels(const XpString& folder, XpIniDict* labels)
{
    const XpString path = GetLabelPath(folder);
    if (XpIsLink(path) || XpIsPipeOrDevice(path))
        return XpErrFileAccessDenied;
    XpFile file;
    if (const XpResult result = file.Open(path, XpOpenRead))
        return result;
    if (file.GetSize() > largestFile)
        return XpErrFileNotSupported;
    return XpReadPropertyList(file, XpPropertyListKeys::Plain, *labels);
}

std::set<XpString> ListNames(const XpString& folder)
{
    std::set<XpString> names;
    for (const XpString& path : ListFolderFiles(folder).value_or(std::vector<XpString>()))
        names.insert(XpGetFileName(path));
    return names;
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
    StartSavers();
    m_changed.notify_all();
    m_changed.wait(lock, [this] { return m_saverCount == 0; });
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

// Reading

XpResult BcLabelInfo::Open(const XpString& path)
{
    std::unique_lock lock(m_mutex);
    Folder& folder = GetFolder(path);
    lock.unlock();
    const std::lock_guard diskLock(folder.diskMutex);
    (void)LookAtPictures(&folder);
    const XpString fileState = XpGetFileState(GetLabelPath(path));
    auto labels = std::make_unique<XpIniDict>();
    const XpResult result = ReadLabels(path, labels.get());
    if (result == XpErrIniLoad && !std::exchange(folder.isDamageTold, true))
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE,
                    BfMakeData(BfFormatString("Errors/File/LabelsDamaged", GetLabelPath(path))));
    lock.lock();
    folder.fileState = fileState;
    Install(&folder, std::move(labels));
    if (folder.hasFailed)
        StartSavers(); // the disk may be back
    return result == XpOK ? XpOK : XpErrIni;
}

// With the lock held.
void BcLabelInfo::Install(Folder* folder, std::unique_ptr<XpIniDict> labels)
{
    folder->labels = std::move(labels);
    for (const Edit& edit : folder->edits)
        if (!edit.isElsewhere)
            edit.Apply(folder->labels.get());
}

XpResult BcLabelInfo::GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color)
{
    const std::lock_guard lock(m_mutex);
    const BcLabelEntry entry =
        BcLabelEntry::Read(*GetFolder(XpGetDirectory(path)).labels, XpGetFileName(path));
    *rate = xpint8u(std::clamp(entry.rate.value_or(0), 0, 5));
    *color = xpint8u(entry.color.value_or(0) & 7);
    return entry.rate && entry.color ? XpOK : XpErrIni;
}

std::optional<xpint8u> BcLabelInfo::ReadStars(const XpString& path)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    uint32_t stars = UINT32_MAX; // stays when a camera has left the place for them empty
    if (!codec || codec->GetRating(path, &stars) != XpOK || stars == UINT32_MAX)
        return {};
    const std::lock_guard lock(m_mutex);
    for (const Edit& edit : GetFolder(XpGetDirectory(path)).edits)
        if (edit.rate && !edit.isElsewhere && edit.name == XpGetFileName(path))
            stars = *edit.rate;
    return xpint8u(std::min(stars, 5U));
}

// Finding pictures

bool BcLabelInfo::IsInPlace(const XpString& path)
{
    XpString state;
    {
        const std::lock_guard lock(m_mutex);
        const Folder& folder = GetFolder(XpGetDirectory(path));
        state = BcLabelEntry::Read(*folder.labels, XpGetFileName(path)).picture.state;
    }
    return state.IsEmpty() || state == XpGetFileState(path);
}

// By another program, or not read yet.
bool BcLabelInfo::IsRewritten(const XpString& path)
{
    XpString fileState;
    {
        const std::lock_guard lock(m_mutex);
        fileState = GetFolder(path).fileState;
    }
    return !(XpGetFileState(GetLabelPath(path)) == fileState);
}

// Those of all entries.
std::map<XpString, BcFingerprint> BcLabelInfo::GetPictures(const XpString& path)
{
    const std::lock_guard lock(m_mutex);
    const XpIniDict& labels = *GetFolder(path).labels;
    std::map<XpString, BcFingerprint> pictures;
    for (const XpString& name : labels.GetKeys())
        pictures[name] = BcLabelEntry::Read(labels, name).picture;
    return pictures;
}

void BcLabelInfo::Follow(const XpString& path, const std::set<XpString>& names, const std::stop_token& stop)
{
    const bool isRewritten = IsRewritten(path);
    if (isRewritten)
        (void)Open(path);
    std::vector<BcLabelEdit> edits;
    if (std::ranges::any_of(names, IsBrowsedFile))
        edits = BcFollowPictures(path, GetPictures(path), names, stop);
    for (BcLabelEdit& edit : edits)
        AddEdit(path, {std::move(edit), "", false});
    if (isRewritten || !edits.empty())
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

// Editing

void BcLabelInfo::SetRate(const XpString& path, xpint8u rate)
{
    Edit edit;
    edit.name = XpGetFileName(path);
    edit.rate = rate;
    AddEdit(XpGetDirectory(path), std::move(edit));
}

void BcLabelInfo::SetColors(const XpString& path, xpint8u color, xpint8u changed)
{
    Edit edit;
    edit.name = XpGetFileName(path);
    edit.color = color;
    edit.changedColors = changed;
    AddEdit(XpGetDirectory(path), std::move(edit));
}

void BcLabelInfo::HandOn(const XpString& from, const XpString& to)
{
    // The browser may not have been in these folders.
    const bool isOnItsWay = XpGetFileState(to).IsEmpty();
    for (const XpString& path : {from, to}) {
        const XpString folder = XpGetDirectory(path);
        if (IsRewritten(folder))
            Follow(folder, ListNames(folder));
        else if (!IsInPlace(path))
            Follow(folder, {XpGetFileName(path)});
    }
    Edit edit;
    edit.name = XpGetFileName(to);
    xpint8u rate = 0;
    xpint8u color = 0;
    const bool isLabelled = GetRateAndColor(to, &rate, &color) == XpOK;
    if (!isOnItsWay && (rate || color))
        return;
    (void)GetRateAndColor(from, &rate, &edit.color);
    edit.rate = ReadStars(from).value_or(rate);
    edit.changedColors = 7;
    if (*edit.rate == 0 && edit.color == 0 && !isLabelled)
        return;
    if (isOnItsWay) {
        edit.picture = BcReadFingerprint(from);
        edit.folderIdentity = XpGetFolderIdentity(XpGetDirectory(to));
    }
    AddEdit(XpGetDirectory(to), std::move(edit));
}

void BcLabelInfo::SendAhead(const XpString& from, const XpString& to)
{
    HandOn(from, to);
}

void BcLabelInfo::Confirm(const XpString& path)
{
    Follow(XpGetDirectory(path), {XpGetFileName(path)});
}

void BcLabelInfo::LetGo(const XpString& path)
{
    Follow(XpGetDirectory(path), {XpGetFileName(path)});
}

void BcLabelInfo::AddEdit(const XpString& path, Edit edit)
{
    const std::lock_guard lock(m_mutex);
    Folder& folder = GetFolder(path);
    edit.Apply(folder.labels.get());
    // Looking at a folder writes nothing, unless its pictures have other names now.
    const bool isUrgent = edit.IsOfUser() || !edit.formerName.IsEmpty();
    folder.edits.push_back(std::move(edit));
    folder.hasNewEdit = true;
    if (isUrgent)
        StartSavers();
}

// Saving

// With the lock held. Also for what couldn't be written before: the disk may have room by now.
void BcLabelInfo::StartSavers()
{
    for (auto& [path, folder] : m_folders) {
        if (folder.edits.empty())
            continue;
        folder.isSaveDue = true;
        if (std::exchange(folder.isSaverRunning, true))
            continue;
        ++m_saverCount;
        std::thread([this, &folder] { SaveEdits(&folder); }).detach();
    }
    m_changed.notify_all();
}

void BcLabelInfo::SaveEdits(Folder* folder)
{
    std::unique_lock lock(m_mutex);
    while (folder->isSaveDue) {
        // Counted from the first edit: whoever never pauses would otherwise never be saved.
        const auto end = std::chrono::steady_clock::now() + savingDelay;
        const auto isWoken = [&] { return m_isEnding || !folder->isSaveDue || folder->hasNewEdit; };
        while (m_changed.wait_until(lock, end, isWoken) && std::chrono::steady_clock::now() < end &&
               std::exchange(folder->hasNewEdit, false)) {
            lock.unlock();
            {
                const std::lock_guard diskLock(folder->diskMutex);
                (void)LookAtPictures(folder);
            }
            lock.lock();
        }
        if (!folder->isSaveDue)
            break;
        lock.unlock();
        (void)SaveFolder(folder);
        lock.lock();
    }
    folder->isSaverRunning = false;
    --m_saverCount;
    m_changed.notify_all();
}

// Reads which pictures the edits are for, as their names may soon be those of others, and writes new stars
// into them. Returns how many edits there are. With the disk's lock held.
size_t BcLabelInfo::LookAtPictures(Folder* folder)
{
    std::map<XpString, BcFingerprint> known;
    for (size_t i = 0;; ++i) {
        std::unique_lock lock(m_mutex);
        if (i == folder->edits.size())
            return i;
        Edit edit = folder->edits[i];
        lock.unlock();
        const XpString path = XpJoinPath(folder->path, edit.name);
        if (!edit.picture) {
            if (edit.rate)
                WriteStars(folder, path, *edit.rate);
            edit.picture = BcReadFingerprint(path);
            if (known.empty())
                known = GetPictures(folder->path);
            edit.formerName = BcFindFormerName(folder->path, known, edit.name, *edit.picture);
            edit.folderIdentity = XpGetFolderIdentity(folder->path);
        } else if (folder->hasFailed) {
            // Memory cards have the same folders and names.
            edit.isElsewhere = XpIsFile(path) ? !(BcReadPixels(path) == edit.picture->content)
                                              : !(XpGetFolderIdentity(folder->path) == edit.folderIdentity);
        } else {
            continue;
        }
        BcLabelEdit found; // so that Follow can take the entry along before it is written
        found.name = edit.name;
        found.picture = edit.picture;
        found.formerName = edit.formerName;
        lock.lock();
        found.Apply(folder->labels.get());
        folder->edits[i] = std::move(edit);
    }
}

void BcLabelInfo::WriteStars(Folder* folder, const XpString& path, xpint8u rate)
{
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    uint32_t stored = rate; // stays when there is only an empty place for them
    if (!codec || codec->GetRating(path, &stored) != XpOK || stored == rate ||
        codec->SetRating(path, rate) == XpOK || !XpIsDirectoryWritable(folder->path))
        return;
    if (!std::exchange(folder->isProtectionTold, true)) // once is enough for somebody who rates a hundred
        BcPostProblemMessage({{BC_PROBLEM_READ_ONLY, {}}});
}

XpResult BcLabelInfo::Save(const XpString& path)
{
    std::unique_lock lock(m_mutex);
    Folder& folder = GetFolder(path);
    lock.unlock();
    return SaveFolder(&folder);
}

XpResult BcLabelInfo::Save()
{
    std::vector<XpString> paths;
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& [path, folder] : m_folders)
            if (!folder.edits.empty())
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
        folder->isSaveDue = false;
        m_changed.notify_all();
    }
    const size_t count = LookAtPictures(folder);
    std::vector<Edit> edits, others;
    {
        const std::lock_guard lock(m_mutex);
        const auto end = folder->edits.begin() + ptrdiff_t(count);
        std::partition_copy(folder->edits.begin(), end, std::back_inserter(others), std::back_inserter(edits),
                            [](const Edit& edit) { return edit.isElsewhere; });
    }
    auto labels = std::make_unique<XpIniDict>();
    XpString fileState;
    const XpResult result = edits.empty() ? XpOK : WriteEdits(folder->path, edits, labels.get(), &fileState);
    // What Follow has found can be found again.
    if (result != XpOK)
        std::ranges::copy_if(edits, std::back_inserter(others), &Edit::IsOfUser);
    folder->hasFailed = !others.empty();
    if (!folder->hasFailed)
        folder->isFailureTold = false;
    else if (!m_isEnding && !std::exchange(folder->isFailureTold, true))
        BcPostProblemMessage({{BC_PROBLEM_LABELS_NOT_SAVED, {}}});

    const bool isWritten = result == XpOK && !edits.empty();
    const std::lock_guard lock(m_mutex);
    folder->edits.erase(folder->edits.begin(), folder->edits.begin() + ptrdiff_t(count));
    folder->edits.insert(folder->edits.begin(), others.begin(), others.end());
    if (isWritten) {
        folder->fileState = fileState;
        Install(folder, std::move(labels));
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
    }
    return others.empty() ? XpOK : result != XpOK ? result : XpErrFilePathNotFound;
}

// Puts the edits into what the file holds now, and returns that.
XpResult BcLabelInfo::WriteEdits(const XpString& path, const std::vector<Edit>& edits, XpIniDict* labels,
                                 XpString* fileState)
{
    const auto folder = XpGetFileNumber(path);
    if (!folder)
        return XpErrFilePathNotFound; // its disk may come back
    // Keeps programs apart, by whatever path each of them reaches the folder.
    XpString lockName;
    lockName.Format("Labels-%llx-%llx", static_cast<unsigned long long>(folder->first),
                    static_cast<unsigned long long>(folder->second));
    XpMutex programs(lockName);
    const XpSingleLock programLock(&programs);
    const XpResult read = ReadLabels(path, labels);
    if (read != XpOK && read != XpErrIniLoad && !IsMissing(read))
        return read; // it may hold labels that can't be read now
    for (const Edit& edit : edits)
        edit.Apply(labels);
    const XpString file = GetLabelPath(path);
    XpResult result = XpOK;
    if (read == XpErrIniLoad)
        result = labels->SaveOverDamagedFile(file);
    else if (read == XpOK || labels->GetSize() > 0) // no file is made only to say that there are no labels
        result = labels->SaveToFile(file);
    *fileState = XpGetFileState(file);
    return result;
}

void BcLabelInfo::Close()
{
    (void)Save();
    std::vector<Folder*> folders;
    {
        const std::lock_guard lock(m_mutex);
        for (auto& [path, folder] : m_folders)
            folders.push_back(&folder);
    }
    for (Folder* const folder : folders) {
        const std::lock_guard diskLock(folder->diskMutex);
        const std::lock_guard lock(m_mutex);
        folder->labels = std::make_unique<XpIniDict>();
        folder->fileState = "";
        folder->edits.clear();
    }
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_saverCount == 0; }); // a process that is copied now has no threads
}
