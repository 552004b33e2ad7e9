#include "BcLabelFile.h"

#include "BcHash.h"
#include "BfNotificationManager.h"
#include "BfStringsManager.h"
#include "CBcDBManager.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpPathText.h"
#include "XpPropertyList.h"
#include "XpTempFile.h"
#include "XpWriterLock.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <thread>

namespace {

constexpr const char* fileName = "QMXLabelInfo.xml";
// Keys in what this computer remembers of a label file. No picture can have such a name.
constexpr const char* lastLookKey = "/";
constexpr const char* hashKey = "//";
constexpr const char* fromHereKey = "///";
constexpr size_t largestFile = 256 << 20; // some 500,000 pictures
constexpr int mostEntries = 1'000'000;    // whole ones of so many pictures would need a larger file

template <class Number>
Number ReadNumber(const XpIniDict& entry, const char* key)
{
    const XpIniElement* const element = entry.GetChild(key);
    Number number = 0;
    return element && element->GetValue(&number) == XpOK ? number : 0;
}

XpString ReadText(const XpIniDict& entry, const char* key)
{
    XpString text;
    if (const XpIniElement* const element = entry.GetChild(key))
        (void)element->GetValue(&text);
    return text;
}

void WriteNumber(XpIniDict& entry, const char* key, int64_t number)
{
    if (!entry.GetChild(key) || entry.GetChild(key)->GetIniNodeType() != XpIniNodeInt) {
        (void)entry.RemoveChild(key);
        (void)entry.AddChild(key, XpIniNodeInt, 0);
    }
    (void)entry.GetChild(key)->SetValue(number);
}

void WriteText(XpIniDict& entry, const char* key, const XpString& text)
{
    (void)entry.RemoveChild(key);
    if (!text.IsEmpty())
        (void)entry.AddChild(key, XpIniNodeString, reinterpret_cast<uintptr_t>(text.c_str()));
}

void WriteUnlessZero(XpIniDict& entry, const char* key, int64_t number)
{
    if (number)
        WriteNumber(entry, key, number);
    else
        (void)entry.RemoveChild(key);
}

BcKnownPicture ReadPicture(const XpString& key, const XpIniDict& entry)
{
    const xpint32 slash = key.Find('/');
    BcKnownPicture picture;
    picture.name = slash >= 0 ? key.Left(slash) : key;
    picture.file.size = ReadNumber<int64_t>(entry, "Size");
    picture.file.written = ReadNumber<int64_t>(entry, "Written");
    picture.file.number = uint64_t(ReadNumber<int64_t>(entry, "Number"));
    picture.file.born = ReadNumber<int64_t>(entry, "Born");
    picture.file.changed = ReadNumber<int64_t>(entry, "Changed");
    picture.content.pixels = ReadText(entry, "Content");
    picture.content.taken = ReadText(entry, "Taken");
    picture.content.subSecond = ReadText(entry, "Frame");
    picture.content.isFinal = ReadNumber<xpint32>(entry, "Raw") != 0;
    picture.seen = ReadNumber<int64_t>(entry, "Seen");
    picture.missing = ReadNumber<int64_t>(entry, "Missing");
    picture.isRateDue = ReadNumber<xpint32>(entry, "RateDue") != 0;
    return picture;
}

void WritePicture(XpIniDict& entry, const BcKnownPicture& picture)
{
    WriteUnlessZero(entry, "Size", picture.file.size);
    WriteUnlessZero(entry, "Written", picture.file.written);
    WriteUnlessZero(entry, "Number", int64_t(picture.file.number));
    WriteUnlessZero(entry, "Born", picture.file.born);
    WriteUnlessZero(entry, "Changed", picture.file.changed);
    WriteText(entry, "Content", picture.content.pixels);
    WriteText(entry, "Taken", picture.content.taken);
    WriteText(entry, "Frame", picture.content.subSecond);
    WriteUnlessZero(entry, "Raw", picture.content.isFinal);
    WriteUnlessZero(entry, "Seen", picture.seen);
    WriteUnlessZero(entry, "Missing", picture.missing);
    WriteUnlessZero(entry, "RateDue", picture.isRateDue);
}

// "Rate" and "Color" tell all programs what the user has given. While it is in doubt whether the file still
// holds this picture, "Before" tells this program what the picture had before: stars, label bits, whether the
// user has given stars since, and which label bits.
void ReadMarks(const XpIniDict& entry, BcLabel* label)
{
    label->rate = ReadNumber<xpint32>(entry, "Rate");
    label->color = ReadNumber<xpint32>(entry, "Color");
    int rate = 0, color = 0, isRateGiven = 0, givenColors = 0;
    if (std::sscanf(ReadText(entry, "Before"), "%d %d %d %d", &rate, &color, &isRateGiven, &givenColors) < 4)
        return;
    // A program that knows only names may have changed them since.
    if (isRateGiven || label->rate != rate)
        label->doubtful.rate = label->rate;
    givenColors |= label->color ^ color;
    label->doubtful.color = label->color & givenColors;
    label->doubtful.changedColors = givenColors;
    label->doubtful.isSaved = true;
    label->rate = rate;
    label->color = color;
}

void WriteMarks(XpIniDict& entry, const BcLabel& label)
{
    const BcClicks& given = label.doubtful;
    XpString before;
    if (!given.IsEmpty())
        before.Format("%d %d %d %d", label.rate, label.color, given.rate.has_value(), given.changedColors);
    WriteText(entry, "Before", before);
    xpint32 rate = label.rate;
    xpint32 color = label.color;
    given.PutInto(&rate, &color);
    for (const auto& [key, number] : {std::pair("Rate", rate), std::pair("Color", color)})
        if (!entry.GetChild(key) || ReadNumber<xpint32>(entry, key) != number)
            WriteNumber(entry, key, number);
}

XpString HashText(std::string_view text)
{
    BcHash hash;
    hash.Add(text);
    XpString digits;
    digits.Format("%016llx", hash.Get());
    return digits;
}

XpString FindFreeKey(const XpIniDict& entries, const XpString& name)
{
    XpString key;
    for (int number = 1; key.IsEmpty() || entries.GetChild(key.GetView()); ++number)
        key.Format("%s/%d", name.c_str(), number);
    return key;
}

} // namespace

void BcClicks::Add(const BcClicks& later)
{
    if (later.IsEmpty())
        return;
    isSaved = later.isSaved && (isSaved || IsEmpty());
    if (later.rate)
        rate = later.rate;
    color = (color & ~later.changedColors) | (later.color & later.changedColors);
    changedColors |= later.changedColors;
}

void BcClicks::PutInto(xpint32* oldRate, xpint32* oldColor) const
{
    *oldRate = rate.value_or(*oldRate);
    *oldColor = (*oldColor & ~changedColors) | (color & changedColors);
}

BcLabelFile::BcLabelFile(const XpString& folder, const XpString& place, size_t comfortableSize)
    : m_path(XpJoinPath(folder, fileName)), m_place(place), m_comfortableSize(comfortableSize)
{
}

XpString BcLabelFile::Find() const
{
    namespace fs = std::filesystem;
    std::error_code error;
    XpString path = m_path;
    if (fs::symlink_status(path.c_str(), error).type() != fs::file_type::not_found)
        return path;
    XpString folder, title, extension;
    XpSplitPath(path, &folder, &title, &extension);
    for (int number = 1;; ++number) { // the last one is the latest: older ones may have stayed
        XpString next;
        next.Format("%s%s(%d)%s", folder.c_str(), title.c_str(), number, extension.c_str());
        if (!is_regular_file(fs::symlink_status(next.c_str(), error)) || !XpMayHaveMovedAside(next))
            return path; // there is no next one, or it is the user's own copy
        path = next;
    }
}

XpString BcLabelFile::GetState() const
{
    return XpGetFileState(Find());
}

// The label file may come from anybody, on a memory card. If it is a link, it isn't followed.
XpResult BcLabelFile::Open(const XpString& path, XpFile& file)
{
    using std::filesystem::file_type;
    std::error_code error;
    const file_type type = std::filesystem::symlink_status(path.c_str(), error).type();
    if (type != file_type::regular && type != file_type::not_found && type != file_type::none)
        return XpErrFileAccessDenied;
    if (type == file_type::not_found)
        return XpErrFileNotFound;
    if (!XpAwaitLatest(path))
        return XpErrFileRead;
    const XpResult result = file.Open(path, XpOpenRead);
    return result == XpErrFilePathNotFound ? XpErrFileNotFound : result;
}

XpResult BcLabelFile::Read(bool wasThere)
{
    XpFile file;
    XpResult result = Open(m_path, file);
    // On servers, the old one may have to go before the new one gets its name.
    bool isAwaited = wasThere;
    for (int attempt = 0; attempt < 60 && isAwaited && result == XpErrFileNotFound; ++attempt) {
        isAwaited = XpIsBeingWritten(m_path);
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        result = Open(m_path, file);
    }
    const bool isAside = result == XpErrFileNotFound;
    if (isAside)
        result = Open(Find(), file);
    if (result == XpOK && file.GetSize() > int64_t(largestFile))
        return XpErrFileNotSupported;
    if (result == XpOK)
        result = XpReadPropertyList(file, XpPropertyListKeys::Plain, m_entries);
    if (m_entries.GetSize() > mostEntries) {
        m_entries.RemoveAll();
        result = XpErrIniLoad;
    }
    m_isDamaged = result == XpErrIniLoad && !isAside;
    m_hash = HashText(XpWritePropertyList(m_entries));
    if (const XpString memory = GetMemoryPath(); XpIsFile(memory))
        (void)XpReadPropertyList(memory, XpPropertyListKeys::Plain, m_memory);
    return result;
}

XpString BcLabelFile::GetMemoryPath() const
{
    const XpString folder = m_place.IsEmpty() ? "" : CBcDBManager::GetCacheFolder();
    return folder.IsEmpty() ? "" : XpJoinPath(folder, HashText(m_place.GetView()) + ".labels");
}

std::vector<BcLabel> BcLabelFile::GetLabels() const
{
    std::vector<BcLabel> labels;
    for (const XpString& key : m_entries.GetKeys()) {
        const auto* const entry = dynamic_cast<const XpIniDict*>(m_entries.GetChild(key.GetView()));
        if (!entry)
            continue; // something else that another program keeps here
        BcLabel& label = labels.emplace_back();
        label.key = key;
        // What is only true on one computer comes from this one's memory, whatever the label file says.
        label.picture = ReadPicture(key, *entry).ForOthers();
        const XpIniElement* here = m_memory.GetChild(key.GetView());
        if (!here)
            here = m_memory.GetChild(label.picture.name.GetView());
        if (const auto* const remembered = dynamic_cast<const XpIniDict*>(here)) {
            const BcKnownPicture known = ReadPicture(key, *remembered);
            if (IsAsRemembered())
                label.picture = known;
            else
                label.picture.KnowFileFrom(known);
        }
        label.stored = label.picture;
        ReadMarks(*entry, &label);
    }
    return labels;
}

bool BcLabelFile::IsAsRemembered() const
{
    return ReadText(m_memory, hashKey) == m_hash;
}

XpString BcLabelFile::GetLastLook() const
{
    return ReadText(m_memory, lastLookKey);
}

bool BcLabelFile::IsFromHere() const
{
    // In a label file from elsewhere, an entry may have this key. Then the memory has it, too.
    return IsAsRemembered() && ReadNumber<int64_t>(m_memory, fromHereKey) != 0;
}

void BcLabelFile::Remember(const std::vector<BcLabel>& labels, const XpString& look, bool isFromHere) const
{
    const XpString path = GetMemoryPath();
    if (path.IsEmpty())
        return;
    XpIniDict memory;
    WriteText(memory, lastLookKey, look);
    WriteText(memory, hashKey, m_hash);
    WriteUnlessZero(memory, fromHereKey, isFromHere);
    for (const BcLabel& label : labels)
        if (memory.AddChild(label.key.GetView(), XpIniNodeDict, 0) == XpOK)
            WritePicture(dynamic_cast<XpIniDict&>(*memory.GetChild(label.key.GetView())), label.picture);
    (void)memory.SaveToFile(path);
}

// Brings the label's entry under the key that it should have now. Another entry with that key waits under a
// free one.
void BcLabelFile::PutInPlace(BcLabel* label)
{
    const XpString& name = label->picture.name;
    const XpString key = label->picture.missing || label->isAside ? FindFreeKey(m_entries, name) : name;
    if (m_entries.GetChild(key.GetView()))
        m_entries.RenameChild(key.GetView(), FindFreeKey(m_entries, key));
    if (label->key.IsEmpty())
        (void)m_entries.AddChild(key.GetView(), XpIniNodeDict, 0);
    else
        m_entries.RenameChild(label->key.GetView(), key);
    label->key = key;
}

XpResult BcLabelFile::Write(std::vector<BcLabel>* labels, const XpString& look)
{
    std::vector<BcLabel*> moved;
    for (BcLabel& label : *labels) {
        const bool waits = label.picture.missing || label.isAside;
        if (!label.key.IsEmpty() && (waits ? label.key.Find('/') >= 0 : label.key == label.picture.name))
            continue;
        moved.push_back(&label);
        if (label.key.IsEmpty())
            continue;
        // First all make room, as pictures may have exchanged their names.
        const XpString between = FindFreeKey(m_entries, "/" + label.key);
        m_entries.RenameChild(label.key.GetView(), between);
        label.key = between;
    }
    for (BcLabel* const label : moved)
        PutInPlace(label);
    for (BcLabel& label : *labels) {
        XpIniDict& entry = dynamic_cast<XpIniDict&>(*m_entries.GetChild(label.key.GetView()));
        WriteMarks(entry, label);
        const BcKnownPicture stored = ReadPicture(label.key, entry);
        if (stored.file == XpFileFacts() || !stored.SaysTheSameAs(label.picture))
            WritePicture(entry, label.picture.ForOthers());
    }
    std::string text = XpWritePropertyList(m_entries);
    if (text.size() > m_comfortableSize) {
        if (const XpResult result = MakeRoom(labels))
            return result;
        text = XpWritePropertyList(m_entries);
    }
    if (text.size() > largestFile)
        return XpErrFileNotSupported;
    const XpString formerHash = std::exchange(m_hash, HashText(text));
    Remember(*labels, look, true); // before writing, as the program may be killed in between
    return m_isDamaged            ? m_entries.SaveOverDamagedFile(m_path)
           : m_hash == formerHash ? XpOK
                                  : XpWriteWholeFile(m_path, text);
}

// Moves the entries of the pictures that are missing longest into another file, unless most pictures are
// there: in a folder through which all new pictures go, they would add up for years.
XpResult BcLabelFile::MakeRoom(std::vector<BcLabel>* labels)
{
    std::vector<BcLabel*> missing;
    for (BcLabel& label : *labels)
        if (label.picture.missing)
            missing.push_back(&label);
    if (missing.size() * 2 < labels->size())
        return XpOK;
    std::ranges::sort(missing, {}, [](const BcLabel* label) { return label->picture.missing; });
    missing.resize((missing.size() + 1) / 2);
    XpIniDict former;
    for (const BcLabel* const label : missing)
        former.TakeChild(label->key, m_entries);
    const XpString path = XpAddFreeEnding(m_path, ".old");
    if (const XpResult result = former.SaveToFile(path))
        return result;
    for (BcLabel* const label : missing)
        label->key = "";
    BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE, BfMakeData(BfFormatString("Errors/File/LabelsFull", path)));
    return XpOK;
}
