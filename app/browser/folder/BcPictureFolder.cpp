#include "BcPictureFolder.h"

#include "BcPostProblemMessage.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "ListFolderFiles.h"
#include "XpFileQueries.h"
#include "XpFolderHold.h"
#include "XpForAll.h"
#include "XpImageIo.h"
#include "XpMutex.h"
#include "XpPathText.h"
#include "XpSingleLock.h"
#include "XpWriterLock.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

namespace {

using std::chrono::steady_clock;

// A server answers many short requests at once.
constexpr unsigned looksAtOnce = 64;
constexpr unsigned readingsAtOnce = 8;

std::optional<std::set<XpString>> ListNames(const XpString& folder)
{
    const std::optional<std::vector<XpString>> paths = ListFolderFiles(folder);
    if (!paths)
        return {};
    std::set<XpString> names;
    for (const XpString& path : *paths)
        names.insert(XpGetFileName(path));
    return names;
}

// Returns the stars in the file itself. Nothing when it has no place for them. `hasFailed`, which may be
// null, tells whether it couldn't be read.
std::optional<uint32_t> ReadStoredStars(const XpSharedPtr<XpImageIo>& codec, const XpString& path,
                                        bool* hasFailed)
{
    uint32_t stars = UINT32_MAX;
    const XpResult result = codec ? codec->GetRating(path, &stars) : XpErrImageUnsupported;
    if (hasFailed)
        *hasFailed = codec && codec->HasReadError();
    return result == XpOK && stars != UINT32_MAX ? std::optional(stars) : std::nullopt;
}

// Whether reading the label file again would tell no more. Otherwise there may be labels that can't be read
// now, and those in memory stay.
bool HoldsAll(XpResult read)
{
    return read == XpOK || read == XpErrIniLoad || read == XpErrFileNotFound;
}

} // namespace

bool BcPictureFolder::HasClicks()
{
    const std::lock_guard lock(m_labelMutex);
    return m_disk.labels.HasClicks() || !m_elsewhere.empty();
}

bool BcPictureFolder::HasNews()
{
    const std::lock_guard lock(m_labelMutex);
    return m_disk.labels.HasNews(true) || !m_elsewhere.empty();
}

bool BcPictureFolder::IsKnown(const XpString& name)
{
    // On a memory card, another picture of the same size and date may have come with its name.
    const std::optional<BcLabel> label = Lock()->Find(name);
    if (label && !XpKeepsFileNumbers(m_path) &&
        !(label->picture.content == BcReadPictureContent(XpJoinPath(m_path, name))))
        return false;
    const std::lock_guard looking(m_lookMutex);
    const std::lock_guard disk(m_diskMutex);
    if (!CheckDisk())
        return false;
    const std::optional<XpFileFacts> file = GetFacts(m_disk, name); // not while the labels are locked
    return Lock()->IsKnown(name, file);
}

// Looking at the disk. Whoever calls the private functions here holds m_diskMutex, except for Locate.

// Whether `disk` is the one at the path now. Some volumes don't tell folders from each other, and others
// number them anew: then the label file tells, or the pictures do. Nothing when neither is known of the disk.
std::optional<bool> BcPictureFolder::IsHere(const Disk& disk, const XpString& identity) const
{
    constexpr int enoughToTell = 5;
    if (disk.identity.IsEmpty() || disk.identity == identity)
        return true;
    if (!(disk.place == GetPlace()))
        return false; // another card may have pictures of the same names, sizes and dates
    if (!disk.fileState.IsEmpty() && disk.fileState == BcLabelFile(m_path).GetState())
        return true;
    const auto& files = disk.labels.GetFiles().files;
    for (int count = 0; const auto& [name, known] : files) {
        const std::optional<XpFileFacts> file = GetFacts(disk, name);
        if (file && file->IsUntouchedSince(known))
            return true;
        if (++count == enoughToTell)
            break;
    }
    return files.empty() && disk.fileState.IsEmpty() ? std::nullopt : std::optional(false);
}

// Returns a text that tells the folder from those that other disks bring to its path. Where folders don't
// keep their numbers, it is made from the mark of the volume.
XpString BcPictureFolder::GetPlace() const
{
    return XpKeepsFolderNumbers(m_path) ? XpGetFolderMark(m_path) : XpGetVolumeMark(m_path) + " " + m_path;
}

// Finds out which disk is at the path, and reads its label file if that has changed. False when the folder is
// missing. Many memory cards have the same folders and names: clicks on one that has gone wait for it.
bool BcPictureFolder::CheckDisk()
{
    const XpString identity = XpGetFolderIdentity(m_path);
    if (identity.IsEmpty())
        return false;
    // When nothing but clicks is known of a disk, it passes for the one that is here. All in m_elsewhere have
    // some.
    const std::optional<bool> isHere = IsHere(m_disk, identity);
    if (!isHere.value_or(false)) {
        const auto known = std::ranges::find_if(
            m_elsewhere, [&](const Disk& disk) { return IsHere(disk, identity).value_or(true); });
        const std::lock_guard lock(m_labelMutex);
        // Only asked now: a click that came before the exchange would go with the former disk.
        if (isHere || !m_disk.labels.HasClicks()) {
            Disk here;
            if (known != m_elsewhere.end()) {
                here = std::move(*known);
                m_elsewhere.erase(known);
            }
            std::swap(m_disk, here);
            ++m_diskCount;
            if (here.labels.HasClicks())
                m_elsewhere.push_back(std::move(here));
        }
    }
    if (!(m_disk.identity == identity)) {
        m_disk.hasNumbers = XpKeepsFileNumbers(m_path);
        m_disk.place = GetPlace();
    }
    m_disk.identity = identity;
    if (!(BcLabelFile(m_path).GetState() == m_disk.fileState))
        m_disk.isLeftToOthers = !ReadLabels();
    return true;
}

std::optional<XpFileFacts> BcPictureFolder::GetFacts(const Disk& disk, const XpString& name) const
{
    return disk.MakeComparable(XpGetFileFacts(XpJoinPath(m_path, name)));
}

std::optional<XpFileFacts> BcPictureFolder::Disk::MakeComparable(std::optional<XpFileFacts> file) const
{
    if (file && !hasNumbers)
        file->number = 0;
    if (file && lastLook)
        file = BcFolderFiles::TakeOff(lastLook->timeShift, *file);
    return file;
}

// Returns whether this computer was the last to write the label file; if that can't be read, what was known
// before.
bool BcPictureFolder::ReadLabels()
{
    BcLabelFile file(m_path, m_disk.place);
    const XpString state = file.GetState();
    const XpResult result = file.Read(m_disk.hasLabelFile);
    if ((result == XpErrIniLoad || result == XpErrFileNotSupported) && !std::exchange(m_isDamageTold, true))
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE,
                    BfMakeData(BfFormatString(result == XpErrIniLoad ? "Errors/File/LabelsDamaged"
                                                                     : "Errors/File/LabelsTooLarge",
                                              file.GetPath())));
    if (!HoldsAll(result))
        return !m_disk.isLeftToOthers;
    m_disk.fileState = state;
    m_disk.hasLabelFile = result != XpErrFileNotFound;
    TakeLabels(file);
    return file.IsFromHere();
}

void BcPictureFolder::TakeLabels(const BcLabelFile& file)
{
    if (const XpString look = file.GetLastLook(); !m_disk.lastLook && !look.IsEmpty())
        m_disk.lastLook.emplace().Remember(look);
    const std::vector<BcLabel> labels = file.GetLabels();
    const bool isNew = Lock()->Load(labels);
    if (isNew)
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

// Keeps the present look, to compare the next one with it, also in the next run of the program. While there
// are questions, the look before stays instead: files that came since must still count as new.
void BcPictureFolder::RememberLook()
{
    const Labels labels = Lock();
    if (labels->GetFiles().isComplete && labels->GetQuestions().empty())
        m_disk.lastLook = labels->GetFiles();
}

// Looks at the files that are new or `mayHaveChanged`, or at all when there may be more of them, as after a
// time in which nobody watched the folder. Unless `isComplete`, it looks at those with marks instead, which
// is quicker. `disk` is unlocked meanwhile: a server may need minutes.
void BcPictureFolder::LookAtFiles(std::unique_lock<std::mutex>& disk,
                                  const std::set<XpString>& mayHaveChanged, bool isComplete)
{
    RememberLook();
    const bool isCompared = m_disk.lastLook.has_value();
    const unsigned diskCount = m_diskCount;
    const std::set<XpString> marked = Lock()->GetNames();
    const std::map<XpString, XpFileFacts> known = Lock()->GetFiles().files;
    const bool isAllKnown = Lock()->GetFiles().isComplete;
    disk.unlock();
    m_saves.LetPass();
    std::set<XpString> names = marked;
    if (isComplete) {
        std::optional<std::set<XpString>> listed = ListNames(m_path);
        // Some programs delete the old file before they write the new one.
        if (listed && isCompared && !std::ranges::includes(*listed, marked)) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            listed = ListNames(m_path);
        }
        if (!listed)
            return disk.lock(); // the pictures haven't gone, but their disk has
        names = std::move(*listed);
    }
    const bool isWatched = !mayHaveChanged.empty() && std::ranges::all_of(known, [&](const auto& file) {
        return names.contains(file.first) || mayHaveChanged.contains(file.first);
    });
    const bool isUpdate = isComplete && isAllKnown && isWatched;
    std::vector<XpString> unseen;
    for (const XpString& name : names)
        if (!isUpdate || mayHaveChanged.contains(name) || !known.contains(name))
            unseen.push_back(name);
    std::vector<std::optional<XpFileFacts>> facts(unseen.size());
    const auto look = [&](size_t i) {
        m_saves.LetPass();
        facts[i] = XpGetFileFacts(XpJoinPath(m_path, unseen[i]));
    };
    XpForAll(unseen.size(), look, looksAtOnce);
    disk.lock();
    if (diskCount != m_diskCount)
        return; // these were the files of another disk
    std::set<XpString> looked(unseen.begin(), unseen.end());
    std::map<XpString, XpFileFacts> seen, others;
    for (size_t i = 0; i < unseen.size(); ++i)
        if (const std::optional<XpFileFacts> file = m_disk.MakeComparable(facts[i]))
            seen.emplace(unseen[i], *file);
        else if (isComplete && known.contains(unseen[i])) // it was listed: its disk may have failed
            others.emplace(unseen[i], known.at(unseen[i]));
    for (const XpString& name : names)
        if (!looked.contains(name))
            others.emplace(name, known.at(name));
    BcFolderFiles files;
    files.lastArrival = Lock()->GetSeen().second; // what comes later is new, whatever the volume tells
    files.isComplete = isComplete;
    files.Compare(seen, others, m_disk.lastLook ? &*m_disk.lastLook : nullptr);
    looked.insert(mayHaveChanged.begin(), mayHaveChanged.end());
    Lock()->SetFiles(std::move(files), looked);
    Locate();
}

// Gives the marks to the pictures that are known now. Needs no disk.
void BcPictureFolder::Locate()
{
    const bool isNew = Lock()->Locate();
    if (isNew)
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

void BcPictureFolder::Open()
{
    const std::lock_guard looking(m_lookMutex);
    std::unique_lock disk(m_diskMutex);
    if (CheckDisk())
        LookAtFiles(disk, {}, false);
}

void BcPictureFolder::Follow(const std::set<XpString>& names, const std::stop_token& stop)
{
    {
        const std::lock_guard looking(m_lookMutex);
        std::unique_lock disk(m_diskMutex);
        if (!CheckDisk() || Lock()->IsEmpty())
            return; // most folders have no labels
        LookAtFiles(disk, names, true);
    }
    while (!stop.stop_requested()) {
        const std::set<XpString> questions = Lock()->GetQuestions();
        if (ReadPictures({questions.begin(), questions.end()}, stop) == 0)
            break;
    }
}

// What the program does

void BcPictureFolder::Confirm(const XpString& name)
{
    // The picture is read at once, since another program may rename its file next.
    const bool isMarked = Lock()->Find(name).has_value();
    const BcPictureContent content =
        isMarked ? BcReadPictureContent(XpJoinPath(m_path, name)) : BcPictureContent();
    const std::lock_guard looking(m_lookMutex);
    const std::lock_guard disk(m_diskMutex);
    if (m_disk.identity.IsEmpty())
        (void)CheckDisk();
    if (Lock()->IsEmpty())
        return;
    m_disk.isLeftToOthers = false;
    const std::optional<XpFileFacts> file = GetFacts(m_disk, name);
    if (!file)
        return;
    const bool isNew = Lock()->Confirm(name, *file, content);
    if (isNew)
        BfPostEvent({}, BF_NOTIFY_BROWSER_RATING_CHANGED);
}

bool BcPictureFolder::LetGo(const XpString& name)
{
    const std::lock_guard looking(m_lookMutex);
    const std::lock_guard disk(m_diskMutex);
    if (m_disk.identity.IsEmpty())
        (void)CheckDisk();
    m_disk.isLeftToOthers = false;
    return Lock()->LetGo(name);
}

// Reading pictures and writing into them

// Reads pictures for a moment, so that everybody soon hears what is found, but at least until one is read: a
// busy computer may not even have begun by then. Returns how many were read.
size_t BcPictureFolder::ReadPictures(const std::vector<XpString>& names, const std::stop_token& stop)
{
    if (names.empty())
        return 0;
    const steady_clock::time_point end = steady_clock::now() + std::chrono::milliseconds(300);
    const std::map<XpString, XpFileFacts> files = Lock()->GetFiles().files;
    const int64_t timeShift = Lock()->GetFiles().timeShift;
    std::atomic<size_t> count = 0;
    const auto read = [&](size_t i) {
        const auto before = files.find(names[i]);
        if (before == files.end() || (count > 0 && steady_clock::now() > end) || stop.stop_requested())
            return;
        const XpString path = XpJoinPath(m_path, names[i]);
        const BcPictureContent content = BcReadPictureContent(path);
        const std::optional<XpFileFacts> after = XpGetFileFacts(path);
        if (after && BcFolderFiles::TakeOff(timeShift, *after).IsUntouchedSince(before->second))
            count += Lock()->SetContent(names[i], before->second, content);
    };
    XpForAll(names.size(), read, readingsAtOnce);
    if (count > 0)
        Locate();
    return count;
}

std::optional<xpint8u> BcPictureFolder::ReadStars(const XpString& name, bool* hasFailed)
{
    const XpString path = XpJoinPath(m_path, name);
    const bool wasDue = Lock()->IsRateDue(name); // the stars may be written while the file is read
    const std::optional<uint32_t> stored =
        ReadStoredStars(XpImageIo::CreateByPathname(path), path, hasFailed);
    if (!stored)
        return {};
    const std::optional<BcLabel> label = Lock()->Find(name);
    const bool isNewer = label && (wasDue || label->picture.isRateDue);
    return xpint8u(std::min(isNewer ? uint32_t(label->rate) : *stored, 5U));
}

void BcPictureFolder::WriteStars(const XpString& name)
{
    const XpString path = XpJoinPath(m_path, name);
    // The picture may have been protected in the camera. Its stars stay due until they can be written.
    if (XpIsPathReadOnly(path))
        return;
    const std::optional<BcLabel> before = Lock()->Find(name);
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    bool hasFailed = false;
    const std::optional<uint32_t> stored = ReadStoredStars(codec, path, &hasFailed); // which may take long

    std::unique_lock looking(m_lookMutex);
    std::unique_lock disk(m_diskMutex);
    const std::optional<XpFileFacts> file = GetFacts(m_disk, name);
    const std::optional<BcLabel> label = Lock()->Find(name);
    if (!before || !label || !label->picture.isRateDue)
        return;
    if (!file || !file->IsUntouchedSince(before->picture.file)) // it may hold another picture now
        return LookAtFiles(disk, {name}, true);
    if (hasFailed)
        return; // they stay due
    if (!stored || *stored == uint32_t(label->rate))
        return Lock()->SetRateWritten(name, label->rate, {});

    disk.unlock(); // a server may need minutes for a raw file, and the label file goes first
    looking.unlock();
    const bool isWritten = codec->SetRating(path, uint32_t(label->rate)) == XpOK;
    looking.lock();
    disk.lock();
    // When there was a look at the file meanwhile, the next try finds that it has its stars.
    const std::optional<BcLabel> after = Lock()->Find(name);
    if (!after || !(after->picture.file == label->picture.file))
        return LookAtFiles(disk, {name}, true);
    if (!isWritten)
        return; // the disk may be full, or have gone: they stay due
    const std::optional<XpFileFacts> written = GetFacts(m_disk, name); // not while the labels are locked
    Lock()->SetRateWritten(name, label->rate, written);
}

void BcPictureFolder::FindOut(const std::stop_token& stop)
{
    BcFolderLabels::Work before;
    while (!stop.stop_requested()) {
        const auto begin = steady_clock::now();
        BcFolderLabels::Work work = Lock()->GetWork();
        // While thousands of pictures are moved, this runs after each of them. The pause leaves the labels to
        // whoever moves them.
        std::this_thread::sleep_for(steady_clock::now() - begin);
        if (work == before)
            return; // nothing is left to do, or nothing that can be done
        bool isLeftToOthers = false;
        {
            const std::lock_guard looking(m_lookMutex);
            std::unique_lock disk(m_diskMutex);
            if (!CheckDisk())
                return;
            if (!work.unseen.empty()) {
                LookAtFiles(disk, {work.unseen.begin(), work.unseen.end()}, true);
                work = Lock()->GetWork();
            }
            isLeftToOthers = m_disk.isLeftToOthers && !Lock()->HasClicks();
        }
        const auto writeStars = [&](size_t i) {
            if (!stop.stop_requested() && !isLeftToOthers)
                WriteStars(work.starsDue[i]);
        };
        if (ReadPictures(work.unread, stop) == 0) // first, as it is quick, and makes pictures known
            XpForAll(work.starsDue.size(), writeStars, readingsAtOnce);
        before = work;
    }
}

// Saving

XpResult BcPictureFolder::Save()
{
    const XpUrgentWork::Run run(m_saves);
    const std::lock_guard disk(m_diskMutex);
    const XpFolderHold hold(m_path);
    XpResult result = CheckDisk() ? WriteLabels() : XpErrFilePathNotFound;
    if (!HasClicks())
        result = XpOK; // all else can be found out again
    else if (result == XpOK && !m_elsewhere.empty())
        result = XpErrFilePathNotFound;
    const bool isTold = std::exchange(m_isFailureTold, result != XpOK);
    if (result != XpOK && !isTold)
        BcPostProblemMessage({{BC_PROBLEM_LABELS_NOT_SAVED, {m_path}}});
    return result;
}

// Adds what is new to what the label file holds now.
XpResult BcPictureFolder::WriteLabels()
{
    if (!Lock()->HasNews(true))
        return XpOK;
    const auto number = XpGetFileNumber(m_path);
    if (!number)
        return XpErrFilePathNotFound;
    // Keeps this user's programs apart, on all volumes. They may reach the folder by different links, so its
    // number counts, not its path.
    XpString lockName;
    lockName.Format("Labels-%llx-%llx", static_cast<unsigned long long>(number->first),
                    static_cast<unsigned long long>(number->second));
    XpMutex programs(lockName);
    const XpSingleLock programLock(&programs);
    BcLabelFile file(m_path, m_disk.place);
    m_disk.isLeftToOthers &= !Lock()->HasClicks();
    std::optional<XpWriterLock> otherUsers; // also on other computers, if the volume can keep them apart
    if (!m_disk.isLeftToOthers)
        otherUsers.emplace(file.GetPath(), &programs.GetProcessLock());
    const XpResult read = file.Read(m_disk.hasLabelFile);
    if (!HoldsAll(read))
        return read;
    TakeLabels(file);
    std::vector<BcLabel> labels = Lock()->GetLabels();
    RememberLook();
    const XpString look = m_disk.lastLook ? m_disk.lastLook->Describe(Lock()->GetSeen().first) : "";
    XpResult result = XpOK;
    if (m_disk.isLeftToOthers) {
        file.Remember(labels, look);
    } else if (!labels.empty() || read == XpOK) {
        result = file.Write(&labels, look);
        m_disk.fileState = file.GetState();
        m_disk.hasLabelFile = true;
    }
    if (result == XpOK)
        Lock()->SetSaved(labels, !m_disk.isLeftToOthers);
    return result;
}

void BcPictureFolder::Forget()
{
    const std::lock_guard looking(m_lookMutex);
    const std::lock_guard disk(m_diskMutex);
    const std::lock_guard lock(m_labelMutex);
    m_disk = {};
    m_elsewhere.clear();
}
