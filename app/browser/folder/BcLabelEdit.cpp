#include "BcLabelEdit.h"

#include "ListFolderFiles.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

namespace {

// Null when there is none. Other programs may keep something else in the file.
XpIniDict* FindEntry(const XpIniDict& labels, const XpString& name)
{
    return dynamic_cast<XpIniDict*>(labels.GetChild(name.GetView()));
}

template <class Number = xpint32>
std::optional<Number> ReadNumber(const XpIniDict& entry, const char* key)
{
    const XpIniElement* element = entry.GetChild(key);
    Number number = 0;
    return element && element->GetValue(&number) == XpOK ? std::optional(number) : std::nullopt;
}

XpString ReadText(const XpIniDict& entry, const char* key)
{
    XpString text;
    if (const XpIniElement* element = entry.GetChild(key))
        (void)element->GetValue(&text);
    return text;
}

// Empty for an entry that another program has made.
BcFingerprint ReadPicture(const XpIniDict& entry)
{
    return {.state = ReadText(entry, "State"),
            .content = ReadText(entry, "Content"),
            .taken = ReadText(entry, "Taken"),
            .frame = ReadText(entry, "Frame"),
            .seen = ReadNumber<int64_t>(entry, "Seen").value_or(0)};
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

void WritePicture(XpIniDict& entry, const BcFingerprint& picture)
{
    WriteValue(entry, "State", XpIniNodeString, picture.state.c_str());
    WriteValue(entry, "Content", XpIniNodeString, picture.content.c_str());
    WriteValue(entry, "Taken", XpIniNodeString, picture.taken.c_str());
    WriteValue(entry, "Frame", XpIniNodeString, picture.frame.c_str());
    WriteValue(entry, "Seen", XpIniNodeInt, picture.seen);
    (void)entry.RemoveChild("File"); // how earlier versions of the program knew it
}

// Whether the entry of a name is still that of the picture that has the name now. Whoever edits a picture
// changes its pixels, but not when it was taken. A file that was there before is the next one of a burst.
bool IsOf(const BcFingerprint& entry, const BcFingerprint& picture)
{
    constexpr int64_t roundedOff = 2; // seconds, on memory cards
    const bool isSameFrame = entry.frame.IsEmpty() || picture.frame.IsEmpty() || entry.frame == picture.frame;
    return entry.content.IsEmpty() || picture.content.IsEmpty() || entry.content == picture.content ||
           (entry.taken == picture.taken && isSameFrame && picture.written + roundedOff >= entry.seen);
}

// Gives the picture's entry its name. That of another picture makes room: it waits under a name that no file
// has, the content of its own picture.
void PutInPlace(XpIniDict* labels, const XpString& name, XpString formerName, const BcFingerprint& picture)
{
    const auto isOfPicture = [&](const XpString& key) {
        const XpIniDict* const entry = FindEntry(*labels, key);
        return entry && ReadPicture(*entry).content == picture.content;
    };
    if (!formerName.IsEmpty() && !isOfPicture(formerName))
        formerName = isOfPicture(picture.content) ? picture.content : "";
    if (const XpIniDict* const entry = FindEntry(*labels, name)) {
        const BcFingerprint known = ReadPicture(*entry);
        if (formerName.IsEmpty() ? !IsOf(known, picture) : !isOfPicture(name))
            labels->RenameChild(name.GetView(), known.content);
    }
    if (!formerName.IsEmpty())
        labels->RenameChild(formerName.GetView(), name);
}

} // namespace

BcLabelEntry BcLabelEntry::Read(const XpIniDict& labels, const XpString& name)
{
    const XpIniDict* const entry = FindEntry(labels, name);
    return entry ? BcLabelEntry{ReadNumber(*entry, "Rate"), ReadNumber(*entry, "Color"), ReadPicture(*entry)}
                 : BcLabelEntry();
}

void BcLabelEdit::Apply(XpIniDict* labels) const
{
    const BcFingerprint now = picture.value_or(BcFingerprint());
    PutInPlace(labels, name, formerName, now);
    if (!FindEntry(*labels, name)) {
        if (rate.value_or(0) == 0 && color == 0)
            return;
        (void)labels->RemoveChild(name.GetView());
        (void)labels->AddChild(name.GetView(), XpIniNodeDict, 0);
    }
    XpIniDict& entry = *FindEntry(*labels, name);
    const auto oldRate = ReadNumber(entry, "Rate");
    const auto oldColor = ReadNumber(entry, "Color");
    if (rate || !oldRate)
        WriteValue(entry, "Rate", XpIniNodeInt, int64_t{rate.value_or(0)});
    if (changedColors || !oldColor)
        WriteValue(entry, "Color", XpIniNodeInt,
                   int64_t{(oldColor.value_or(0) & ~changedColors) | (color & changedColors)});
    if (!now.state.IsEmpty())
        WritePicture(entry, now);
}

XpString BcFindFormerName(const XpString& folder, const std::map<XpString, BcFingerprint>& entries,
                          const XpString& name, const BcFingerprint& picture)
{
    if (const auto own = entries.find(name);
        picture.content.IsEmpty() || (own != entries.end() && own->second.content == picture.content))
        return {};
    for (const auto& [former, known] : entries)
        if (known.content == picture.content && !(BcReadPixels(XpJoinPath(folder, former)) == known.content))
            return former;
    return {};
}

std::vector<BcLabelEdit> BcFollowPictures(const XpString& folder,
                                          const std::map<XpString, BcFingerprint>& entries,
                                          const std::set<XpString>& names, const std::stop_token& stop)
{
    std::map<XpString, BcFingerprint> changed; // pictures whose names have an entry that doesn't know them
    std::map<XpString, XpString> strays;       // names of entries by the picture that isn't there any more
    for (const auto& [name, known] : entries) {
        const XpString state = stop.stop_requested() ? known.state : XpGetFileState(XpJoinPath(folder, name));
        if (!state.IsEmpty() && state == known.state)
            continue;
        if (!state.IsEmpty())
            changed[name] = BcReadFingerprint(XpJoinPath(folder, name));
        if (!known.content.IsEmpty() && (state.IsEmpty() || !(changed[name].content == known.content)))
            strays[known.content] = name;
    }

    std::vector<BcLabelEdit> edits;
    for (const XpString& name : names) {
        const auto entry = entries.find(name);
        const auto now = changed.find(name);
        const bool isKnown =
            entry != entries.end() && (now == changed.end() || now->second.content == entry->second.content);
        if (strays.empty() || isKnown || stop.stop_requested() || !IsBrowsedFile(name))
            continue;
        const auto found = strays.find(BcReadPixels(XpJoinPath(folder, name)));
        if (found == strays.end())
            continue;
        BcLabelEdit& edit = edits.emplace_back();
        edit.name = name;
        edit.formerName = found->second;
        edit.picture = BcReadFingerprint(XpJoinPath(folder, name));
        strays.erase(found);
    }
    if (stop.stop_requested())
        return {}; // some may be found under other names
    // After the others, for only what isn't found elsewhere was edited.
    for (const auto& [name, picture] : changed) {
        BcLabelEdit& edit = edits.emplace_back();
        edit.name = name;
        edit.picture = picture;
    }
    return edits;
}
