#include "BcLabelInfo.h"

#include "BcPostProblemMessage.h"
#include "ListFolderFiles.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpMutex.h"
#include "XpPathText.h"
#include "XpPropertyList.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <set>
#include <thread>
#include <vector>

namespace {

constexpr const char* labelFileName = "QMXLabelInfo.xml";
constexpr auto savingDelay = std::chrono::seconds(1);
constexpr int64_t largestFile = 64 << 20; // some 300,000 pictures

// With its last "/", as a path is split.
XpString NameFolder(const XpString& path)
{
    return XpJoinPath(path, "");
}

XpString GetLabelPath(const XpString& folder)
{
    return XpJoinPath(folder, labelFileName);
}

// Of the lock that keeps programs apart. Folders may share one, for each leaves a file.
XpString GetLockName(const XpString& folder)
{
    constexpr size_t lockCount = 64;
    XpString name;
    name.Format("Labels-%d", int(std::hash<std::string_view>()(folder.GetView()) % lockCount));
    return name;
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

bool ReadNumber(const XpIniElement& entry, const char* key, xpint32* number)
{
    const XpIniElement* element = entry.Find(key);
    return element && element->GetValue(number) == XpOK;
}

// Of the file that an entry was made for.
XpString ReadIdentity(const XpIniElement& entry)
{
    XpString identity;
    if (const XpIniElement* element = entry.Find("File"))
        (void)element->GetValue(&identity);
    return identity;
}

template <class Value>
void WriteValue(XpIniDict& dict, const char* key, XpIniNodeType type, const Value& value)
{
    if (!dict.GetChild(key) || dict.GetChild(key)->GetIniNodeType() != type) {
        (void)dict.RemoveChild(key);
        (void)dict.AddChild(key, type, 0);
    }
    (void)dict.GetChild(key)->SetValue(value);
}

// Other programs may keep something else in the file.
bool IsEntry(const XpIniDict& labels, const XpString& name)
{
    const XpIniElement* element = labels.GetChild(name.GetView());
    return element && element->GetIniNodeType() == XpIniNodeDict;
}

XpIniDict& FindOrAddEntry(XpIniDict& labels, const XpString& name)
{
    if (!IsEntry(labels, name)) {
        (void)labels.RemoveChild(name.GetView());
        (void)labels.AddChild(name.GetView(), XpIniNodeDict, 0);
    }
    return static_cast<XpIniDict&>(*labels.GetChild(name.GetView()));
}

// The pictures that have another name than when they were labelled: the old name and the new one. Programs
// that number files anew give a picture the name that another had before.
std::map<XpString, XpString> FindRenamed(const XpString& folder, const XpIniDict& labels)
{
    std::map<XpString, XpString> strays; // names by identity
    for (const XpString& name : labels.GetKeys()) {
        const XpString identity = ReadIdentity(*labels.GetChild(name.GetView()));
        if (!identity.IsEmpty() && !(identity == XpGetFileIdentity(XpJoinPath(folder, name))))
            strays.emplace(identity, name);
    }
    std::map<XpString, XpString> renamed;
    const auto paths = strays.empty() ? std::nullopt : ListFolderFiles(folder);
    for (const XpString& path : paths.value_or(std::vector<XpString>())) {
        const auto found = strays.find(XpGetFileIdentity(path));
        if (found != strays.end())
            renamed.emplace(found->second, XpGetFileName(path));
    }
    return renamed;
}

// Removes the entries of pictures that are gone, save for some names. A folder that can't be read now still
// has them all.
void PruneEntries(const XpString& folder, std::set<XpString> names, XpIniDict* labels)
{
    const auto paths = ListFolderFiles(folder);
    if (!paths)
        return;
    for (const XpString& path : *paths)
        names.insert(XpGetFileName(path));
    for (const XpString& name : labels->GetKeys())
        if (!names.contains(name) && IsEntry(*labels, name))
            (void)labels->RemoveChild(name.GetView());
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

std::map<XpString, BcLabelInfo::Entry> BcLabelInfo::ReadEntries(const XpIniDict& labels)
{
    std::map<XpString, Entry> entries;
    for (const XpString& name : labels.GetKeys()) {
        const XpIniElement& element = *labels.GetChild(name.GetView());
        xpint32 rate = 0;
        xpint32 color = 0;
        const bool hasRate = ReadNumber(element, "Rate", &rate);
        const bool hasColor = ReadNumber(element, "Color", &color);
        if (hasRate || hasColor)
            entries[name] = {xpint8u(std::clamp(rate, 0, 5)), xpint8u(color & 7), hasRate && hasColor};
    }
    return entries;
}

BcLabelInfo::Folder& BcLabelInfo::GetFolder(const XpString& path)
{
    Folder& folder = m_folders[path];
    if (folder.path.IsEmpty())
        folder.path = path; // later ones are read without the lock
    return folder;
}

BcLabelInfo::Folder& BcLabelInfo::FindFolder(const XpString& path, XpString* name)
{
    *name = XpGetFileName(path);
    return GetFolder(path.Find('/') < 0 ? m_lastFolder : XpGetDirectory(path));
}

XpResult BcLabelInfo::Open(const XpString& path)
{
    const XpString folderPath = NameFolder(path);
    std::unique_lock lock(m_mutex);
    m_lastFolder = folderPath;
    Folder& folder = GetFolder(folderPath);
    XpIniDict labels;
    XpResult result = XpOK;
    std::map<XpString, XpString> renamed;
    int saveCount = 0;
    do {
        saveCount = folder.saveCount;
        lock.unlock();
        labels.RemoveAll();
        result = ReadLabels(folderPath, &labels);
        renamed = FindRenamed(folderPath, labels);
        lock.lock();
    } while (saveCount != folder.saveCount); // what was saved meanwhile may not be in it

    const std::map<XpString, Entry> stored = ReadEntries(labels);
    folder.entries = stored;
    for (const auto& [oldName, newName] : renamed)
        folder.entries.erase(oldName);
    for (const auto& [oldName, newName] : renamed)
        if (stored.contains(oldName))
            folder.entries[newName] = stored.at(oldName);
    for (const auto& [name, edit] : folder.edits) {
        Entry& entry = folder.entries.try_emplace(name, edit.entry).first->second;
        if (edit.isRateNew)
            entry.rate = edit.entry.rate;
        if (edit.isColorNew)
            entry.color = edit.entry.color;
        if (edit.isGone)
            folder.entries.erase(name);
    }
    for (const auto& [oldName, newName] : renamed) {
        for (const XpString& name : {oldName, newName}) {
            const auto entry = folder.entries.find(name);
            const bool isGone = entry == folder.entries.end();
            AddEdit(&folder, name, {isGone ? Entry() : entry->second, true, true, isGone});
        }
    }
    return result == XpOK ? XpOK : XpErrIni;
}

XpResult BcLabelInfo::GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color)
{
    const std::lock_guard lock(m_mutex);
    XpString name;
    const Folder& folder = FindFolder(path, &name);
    const auto found = folder.entries.find(name);
    const Entry entry = found != folder.entries.end() ? found->second : Entry{0, 0, false};
    *rate = entry.rate;
    *color = entry.color;
    return entry.isWhole ? XpOK : XpErrIni;
}

void BcLabelInfo::SetEntry(const XpString& path, xpint8u rate, xpint8u color, bool loading)
{
    const std::lock_guard lock(m_mutex);
    XpString name;
    Folder& folder = FindFolder(path, &name);
    const auto found = folder.entries.find(name);
    const Entry old = found != folder.entries.end() ? found->second : Entry();
    if (!loading)
        folder.labelled.insert(name);
    if (old.rate == rate && old.color == color)
        return;
    const Entry entry{rate, color};
    folder.entries[name] = entry;
    if (!loading)
        AddEdit(&folder, name, {entry, rate != old.rate, color != old.color});
}

void BcLabelInfo::HandOn(const XpString& from, const XpString& to)
{
    // The browser may not have been in these folders.
    (void)Open(XpGetDirectory(to));
    (void)Open(XpGetDirectory(from));
    xpint8u rate = 0;
    xpint8u color = 0;
    (void)GetRateAndColor(to, &rate, &color);
    if (rate == 0 && color == 0 && GetRateAndColor(from, &rate, &color) == XpOK)
        SetEntry(to, rate, color, false);
}

void BcLabelInfo::RemoveEntry(const XpString& path)
{
    const std::lock_guard lock(m_mutex);
    XpString name;
    Folder& folder = FindFolder(path, &name);
    folder.entries.erase(name);
    AddEdit(&folder, name, {{}, false, false, true});
}

void BcLabelInfo::AddEdit(Folder* folder, const XpString& name, const Edit& edit)
{
    Edit& pending = folder->edits[name];
    const bool isAnew = pending.isGone; // then nothing of the old entry may stay
    pending = {edit.entry, edit.isRateNew || pending.isRateNew || isAnew,
               edit.isColorNew || pending.isColorNew || isAnew, edit.isGone, ++m_lastEdit};
    StartSavers();
}

// With the lock held. Also for what couldn't be written before: the disk may have room by now.
void BcLabelInfo::StartSavers()
{
    for (auto& [path, folder] : m_folders) {
        if (folder.edits.empty() || path.IsEmpty()) // that is of bare names without a folder
            continue;
        folder.isSaveDue = true;
        if (std::exchange(folder.isSaverRunning, true))
            continue;
        ++m_saverCount;
        std::thread([this, &folder] { SaveEdits(&folder); }).detach();
    }
}

void BcLabelInfo::SaveEdits(Folder* folder)
{
    std::unique_lock lock(m_mutex);
    while (folder->isSaveDue) {
        // Counted from the first edit: whoever never pauses would otherwise never be saved.
        m_changed.wait_for(lock, savingDelay, [&] { return m_isEnding || !folder->isSaveDue; });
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

XpResult BcLabelInfo::Save(const XpString& path)
{
    std::unique_lock lock(m_mutex);
    Folder& folder = GetFolder(NameFolder(path));
    lock.unlock();
    return SaveFolder(&folder);
}

XpResult BcLabelInfo::Save()
{
    std::vector<XpString> paths;
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& [path, folder] : m_folders)
            if (!folder.edits.empty() && !path.IsEmpty())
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
    const std::lock_guard savingLock(folder->savingMutex);
    std::unique_lock lock(m_mutex);
    folder->isSaveDue = false;
    m_changed.notify_all();
    if (folder->edits.empty())
        return XpOK;
    const Unsaved written = *folder;
    lock.unlock();
    const XpResult result = WriteEdits(folder->path, written);
    lock.lock();

    if (result == XpOK) {
        ++folder->saveCount;
        folder->isToPrune = false;
        folder->isUserTold = false;
        std::erase_if(folder->edits, [&](const auto& edit) {
            const auto found = written.edits.find(edit.first);
            return found != written.edits.end() && found->second.number == edit.second.number;
        });
    } else if (!m_isEnding && !std::exchange(folder->isUserTold, true)) {
        lock.unlock();
        BcPostProblemMessage(BC_PROBLEM_LABELS_NOT_SAVED);
    }
    return result;
}

// Puts the edits into what the file holds now: other programs write it too.
XpResult BcLabelInfo::WriteEdits(const XpString& path, const Unsaved& unsaved)
{
    XpMutex programs(GetLockName(path));
    const XpSingleLock programLock(&programs);
    XpIniDict labels;
    const XpResult read = ReadLabels(path, &labels);
    if (read != XpOK && read != XpErrIniLoad && !IsMissing(read))
        return read; // it may hold labels that can't be read now
    // Pictures that were renamed meanwhile keep their old names here until the folder is read again.
    const std::map<XpString, XpString> renamed = FindRenamed(path, labels);
    if (!Merge(unsaved.edits, &labels))
        return XpOK;
    if (unsaved.isToPrune) {
        std::set<XpString> kept = unsaved.labelled;
        for (const auto& [oldName, newName] : renamed)
            kept.insert(oldName);
        PruneEntries(path, std::move(kept), &labels);
    }
    for (const XpString& name : labels.GetKeys()) {
        const XpString identity = XpGetFileIdentity(XpJoinPath(path, name));
        const bool isOfThisFile = unsaved.edits.contains(name) || !renamed.contains(name);
        if (!identity.IsEmpty() && IsEntry(labels, name) && isOfThisFile)
            WriteValue(FindOrAddEntry(labels, name), "File", XpIniNodeString, identity.c_str());
    }
    const XpString file = GetLabelPath(path);
    return read == XpErrIniLoad ? labels.SaveOverDamagedFile(file) : labels.SaveToFile(file);
}

// False when that changes nothing. No file is made only to say that pictures have no labels.
bool BcLabelInfo::Merge(const std::map<XpString, Edit>& edits, XpIniDict* labels)
{
    bool isChanged = false;
    for (const auto& [name, edit] : edits) {
        const bool isThere = IsEntry(*labels, name);
        if (!isThere && (edit.isGone || (edit.entry.rate == 0 && edit.entry.color == 0)))
            continue;
        isChanged = true;
        if (edit.isGone) {
            (void)labels->RemoveChild(name.GetView());
            continue;
        }
        XpIniDict& entry = FindOrAddEntry(*labels, name);
        if (edit.isRateNew || !isThere)
            WriteValue(entry, "Rate", XpIniNodeInt, int64_t{edit.entry.rate});
        if (edit.isColorNew || !isThere)
            WriteValue(entry, "Color", XpIniNodeInt, int64_t{edit.entry.color});
    }
    return isChanged;
}

void BcLabelInfo::Prune(const XpString& path)
{
    const XpString folderPath = NameFolder(path);
    const auto pictures = ListFolderFiles(folderPath);
    if (!pictures)
        return;
    {
        const std::lock_guard lock(m_mutex);
        Folder& folder = GetFolder(folderPath);
        folder.isToPrune = true;
        if (!pictures->empty() || !folder.labelled.empty())
            return;
    }
    if (XpIsFile(GetLabelPath(folderPath)))
        (void)XpUnlink(GetLabelPath(folderPath));
}

void BcLabelInfo::Close()
{
    (void)Save();
    const std::lock_guard lock(m_mutex);
    for (auto& [path, folder] : m_folders) {
        folder.entries.clear();
        folder.edits.clear();
        folder.labelled.clear();
    }
    m_lastFolder = "";
}
