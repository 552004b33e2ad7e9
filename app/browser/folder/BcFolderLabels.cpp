#include "BcFolderLabels.h"

#include <algorithm>
#include <ctime>

void BcFolderLabels::Clicks::Add(const Clicks& later)
{
    if (later.rate)
        rate = later.rate;
    color = (color & ~later.changedColors) | (later.color & later.changedColors);
    changedColors |= later.changedColors;
}

void BcFolderLabels::Clicks::PutInto(xpint32* oldRate, xpint32* oldColor) const
{
    *oldRate = rate.value_or(*oldRate);
    *oldColor = (*oldColor & ~changedColors) | (color & changedColors);
}

void BcFolderLabels::Entry::Take(const Clicks& later)
{
    clicks.Add(later);
    later.PutInto(&label.rate, &label.color);
    label.picture.isRateDue |= later.rate.has_value();
    isBeingSaved = false;
}

std::set<XpString> BcFolderLabels::GetNames() const
{
    std::set<XpString> names;
    for (const Entry& entry : m_entries)
        if (!entry.label.picture.missing)
            names.insert(entry.label.picture.name);
    return names;
}

std::pair<int64_t, int64_t> BcFolderLabels::GetSeen() const
{
    int64_t first = INT64_MAX;
    int64_t last = 0;
    for (const Entry& entry : m_entries) {
        first = std::min(first, entry.label.picture.seen);
        last = std::max(last, entry.label.picture.seen);
    }
    return {first, last};
}

std::optional<BcLabel> BcFolderLabels::Find(const XpString& name) const
{
    BcLabel label;
    if (const auto found = m_found.find(name); found != m_found.end())
        label = m_entries[found->second].label;
    if (!GetMarks(name, &label.rate, &label.color))
        return {};
    const auto clicks = m_clicks.find(name);
    label.picture.isRateDue |= clicks != m_clicks.end() && clicks->second.rate;
    return label;
}

bool BcFolderLabels::GetMarks(const XpString& name, xpint32* rate, xpint32* color) const
{
    const auto found = m_found.find(name);
    const auto clicks = m_clicks.find(name);
    *rate = found != m_found.end() ? m_entries[found->second].label.rate : 0;
    *color = found != m_found.end() ? m_entries[found->second].label.color : 0;
    if (clicks != m_clicks.end())
        clicks->second.PutInto(rate, color);
    return found != m_found.end() || clicks != m_clicks.end();
}

bool BcFolderLabels::IsRateDue(const XpString& name) const
{
    const std::optional<BcLabel> label = Find(name);
    return label && label->picture.isRateDue;
}

template <class Condition>
void BcFolderLabels::Erase(Condition condition)
{
    if (std::erase_if(m_entries, condition) == 0)
        return;
    m_found.clear();
    for (size_t i = 0; i < m_entries.size(); ++i)
        if (m_entries[i].isFound)
            m_found.try_emplace(m_entries[i].label.picture.name, i);
}

// What the user and the program do

void BcFolderLabels::SetRate(const XpString& name, xpint32 rate)
{
    Click(name, {.rate = rate});
}

void BcFolderLabels::SetColors(const XpString& name, xpint32 color, xpint32 changed)
{
    Click(name, {.rate = {}, .color = color, .changedColors = changed});
}

void BcFolderLabels::Click(const XpString& name, const Clicks& later)
{
    NamedClicks& clicks = m_clicks[name];
    clicks.Add(later);
    clicks.isSeen = false;
    (void)Tell(name); // who clicks does it
}

bool BcFolderLabels::Tell(const XpString& name)
{
    auto& [rate, color] = m_told[name];
    const std::pair before(rate, color);
    (void)GetMarks(name, &rate, &color);
    return before != std::pair(rate, color);
}

void BcFolderLabels::SendAhead(const BcLabel& label, const XpString& name)
{
    Entry entry;
    entry.label = label;
    entry.label.key = "";
    entry.label.stored = {};
    entry.label.picture.name = name;
    entry.label.picture.seen = m_files.lastArrival;
    entry.label.picture.missing = std::time(nullptr);
    entry.isExpected = true;
    entry.clicks = {.rate = label.rate, .color = label.color, .changedColors = BcAllLabelBits};
    Expect(std::move(entry));
}

// The picture may have been here before, or another program may have given stars to the name. Then that entry
// goes on with the marks that the picture has now.
void BcFolderLabels::Expect(Entry entry)
{
    const BcKnownPicture& picture = entry.label.picture;
    const auto former = std::ranges::find_if(m_entries, [&](const Entry& other) {
        const BcKnownPicture& known = other.label.picture;
        const bool hasOnlyName = known.file == XpFileFacts() && known.name == picture.name;
        // What comes was here before. What is here may be a copy of that.
        const bool isBack =
            entry.isExpected && !known.content.pixels.IsEmpty() && known.content == picture.content;
        return hasOnlyName ||
               (!other.isFound && !other.isExpected && (isBack || BcIsSameFile(known.file, picture.file)));
    });
    if (former == m_entries.end()) {
        m_entries.push_back(std::move(entry));
        return;
    }
    if (!(picture.file == XpFileFacts() && picture.content == BcPictureContent()))
        former->label.picture = picture;
    former->Take(entry.clicks);
    former->isExpected |= entry.isExpected;
}

bool BcFolderLabels::Confirm(const XpString& name, const XpFileFacts& file, const BcPictureContent& content)
{
    m_files.Add(name, file, &m_files);
    m_contents.erase(name);
    const auto isThere = [&](const Entry& entry) {
        return entry.label.picture.name == name && entry.isExpected;
    };
    const auto isKept = [&](const Entry& entry) {
        return entry.label.picture.name == name && !entry.label.picture.missing;
    };
    auto entry = std::ranges::find_if(m_entries, isThere);
    if (entry == m_entries.end())
        entry = std::ranges::find_if(m_entries, isKept);
    if (entry == m_entries.end())
        return false;
    BcKnownPicture& picture = entry->label.picture;
    if (!entry->isExpected)
        picture.content = content; // it was developed or turned
    picture.file = file;
    picture.file.arrived = 0;
    picture.missing = 0;
    picture.seen = m_files.lastArrival;
    entry->isExpected = false;
    entry->isFound = true;
    m_found[name] = size_t(entry - m_entries.begin());
    return Tell(name);
}

void BcFolderLabels::LetGo(const XpString& name)
{
    Erase([&](const Entry& entry) { // it was sent ahead, and its picture will not come
        return entry.isExpected && entry.label.key.IsEmpty() && entry.label.picture.name == name;
    });
    for (Entry& entry : m_entries) {
        if (!(entry.label.picture.name == name))
            continue;
        if (!entry.label.picture.missing)
            entry.label.picture.missing = std::time(nullptr);
        entry.isFound = false;
        entry.isExpected = false;
    }
    m_found.erase(name);
    m_told.erase(name);
    m_files.files.erase(name);
    m_contents.erase(name);
}

// Looks and readings

void BcFolderLabels::SetFiles(BcFolderFiles files, const std::set<XpString>& seen)
{
    // Without numbers, another file may look the same.
    std::erase_if(m_contents, [&](const auto& content) {
        const auto before = m_files.files.find(content.first);
        const auto now = files.files.find(content.first);
        return before == m_files.files.end() || now == files.files.end() ||
               !(before->second == now->second) || (seen.contains(content.first) && !now->second.number);
    });
    m_files = std::move(files);
    for (auto& [name, clicks] : m_clicks)
        clicks.isSeen |= seen.contains(name);
}

bool BcFolderLabels::SetContent(const XpString& name, const XpFileFacts& file,
                                const BcPictureContent& content)
{
    const auto known = m_files.files.find(name);
    if (known == m_files.files.end() || !known->second.IsUntouchedSince(file))
        return false;
    m_contents[name] = content;
    return true;
}

bool BcFolderLabels::Locate()
{
    FindPictures();
    TakeClicks(m_questions);
    const auto before = std::exchange(m_told, {});
    for (const auto& [name, index] : m_found)
        (void)Tell(name);
    for (const auto& [name, clicks] : m_clicks)
        (void)Tell(name);
    return before != m_told;
}

void BcFolderLabels::FindPictures()
{
    std::vector<BcKnownPicture> pictures;
    for (const Entry& entry : m_entries)
        pictures.push_back(entry.label.picture);
    m_questions.clear();
    m_found.clear();
    m_hasFormerPixels = false;
    const std::vector<BcWhereabouts> found =
        BcFollowPictures(pictures, m_files, [&](const XpString& name) -> const BcPictureContent* {
            const auto content = m_contents.find(name);
            if (content != m_contents.end())
                return &content->second;
            m_questions.insert(name);
            return nullptr;
        });
    for (size_t i = 0; i < found.size(); ++i) {
        Entry& entry = m_entries[i];
        BcKnownPicture& picture = entry.label.picture;
        const bool hasOnlyName = picture.file == XpFileFacts() && !picture.missing;
        entry.isFound = found[i].state == BcWhereabouts::Found || hasOnlyName;
        picture.seen = found[i].seen;
        if (found[i].state == BcWhereabouts::Found) {
            const int64_t changed = picture.content.IsRead() ? picture.file.changed : 0;
            picture.name = found[i].name;
            picture.file = m_files.files.at(picture.name);
            picture.file.arrived = 0;
            picture.missing = 0;
            entry.isExpected = false;
            if (const auto content = m_contents.find(picture.name);
                content != m_contents.end() && !content->second.pixels.IsEmpty()) {
                picture.content = content->second;
                picture.content.formerPixels = "";
            } else if (changed) {
                picture.file.changed = changed; // until it is read again
            }
        } else if (found[i].state == BcWhereabouts::Gone && !hasOnlyName && !picture.missing) {
            picture.missing = std::time(nullptr);
        }
        m_hasFormerPixels |= picture.content.pixels.IsEmpty() && !picture.content.formerPixels.IsEmpty();
        if (entry.isFound)
            m_found.try_emplace(picture.name, i);
    }
}

// Of a picture that has none, as far as is known.
void BcFolderLabels::AddEntry(const XpString& name)
{
    for (Entry& other : m_entries)
        if (other.label.picture.name == name && !other.label.picture.missing)
            other.label.picture.missing = std::time(nullptr); // until its picture is found
    BcKnownPicture picture{.name = name, .file = {}, .content = {}, .seen = m_files.lastArrival};
    if (const auto file = m_files.files.find(name); file != m_files.files.end())
        picture.file = file->second;
    picture.file.arrived = 0;
    m_entries.push_back({{picture}, true});
}

void BcFolderLabels::TakeClicks(const std::set<XpString>& questions)
{
    std::erase_if(m_clicks, [&](const auto& click) {
        const auto& [name, clicks] = click;
        if (!clicks.isSeen || questions.contains(name))
            return false; // it may have an entry already
        const auto [found, isNew] = m_found.try_emplace(name, m_entries.size());
        if (isNew)
            AddEntry(name);
        m_entries[found->second].Take(clicks);
        return true;
    });

    // A picture may turn out to have an older entry, or another program may have given stars to its name.
    // That one counts, but for what was clicked here.
    for (Entry& entry : m_entries) {
        const auto other = m_found.find(entry.label.picture.name);
        if (entry.isFound || entry.clicks.IsEmpty() || other == m_found.end() ||
            !m_entries[other->second].label.picture.file.IsUntouchedSince(entry.label.picture.file))
            continue;
        m_entries[other->second].Take(entry.clicks);
        entry.clicks = {};
    }
}

BcFolderLabels::Work BcFolderLabels::GetWork() const
{
    Work work;
    for (const auto& [name, clicks] : m_clicks)
        if (!clicks.isSeen)
            work.unseen.push_back(name);
    if (HasClicks())
        work.unread.assign(m_questions.begin(), m_questions.end());
    for (const Entry& entry : m_entries) {
        const BcKnownPicture& picture = entry.label.picture;
        if (!entry.isFound || !m_files.files.contains(picture.name))
            continue;
        if (entry.label.picture.isRateDue)
            work.unrated.push_back(picture.name);
        const bool isRead = !picture.content.pixels.IsEmpty() &&
                            picture.file.changed == m_files.files.at(picture.name).changed;
        if (!isRead && !m_contents.contains(picture.name))
            work.unread.push_back(picture.name);
    }
    return work;
}

void BcFolderLabels::SetRateWritten(const XpString& name, xpint32 rate,
                                    const std::optional<XpFileFacts>& file)
{
    const auto found = m_found.find(name);
    if (found == m_found.end())
        return;
    BcLabel& label = m_entries[found->second].label;
    if (label.rate == rate)
        label.picture.isRateDue = false;
    if (!file)
        return;
    m_files.Add(name, *file, &m_files);
    label.picture.file = *file;
    label.picture.file.arrived = 0;
}

// The label file

bool BcFolderLabels::HasClicks() const
{
    return !m_clicks.empty() ||
           std::ranges::any_of(m_entries, [](const Entry& entry) { return !entry.clicks.IsEmpty(); });
}

bool BcFolderLabels::HasNews(bool withArrivals) const
{
    return !m_clicks.empty() || std::ranges::any_of(m_entries, [&](const Entry& entry) {
        BcKnownPicture picture = entry.label.picture;
        if (!withArrivals)
            picture.seen = entry.label.stored.seen;
        return !entry.clicks.IsEmpty() || !(picture == entry.label.stored);
    });
}

void BcFolderLabels::Load(const std::vector<BcLabel>& labels)
{
    std::vector<Entry> former = std::exchange(m_entries, {});
    std::map<XpString, Entry*> byKey;
    for (Entry& entry : former)
        if (!entry.label.key.IsEmpty())
            byKey[entry.label.key] = &entry;
    for (const BcLabel& label : labels) {
        Entry& entry = m_entries.emplace_back();
        entry.label = label;
        const auto known = byKey.find(label.key);
        if (known == byKey.end() || !(known->second->label.stored == label.picture))
            continue; // another program knows better
        entry.label.picture = known->second->label.picture;
        entry.isExpected = known->second->isExpected;
        entry.Take(std::exchange(known->second->clicks, {}));
    }
    FindPictures();
    for (Entry& entry : former) {
        if (entry.clicks.IsEmpty())
            continue;
        const BcKnownPicture& picture = entry.label.picture;
        const auto same = m_found.find(picture.name);
        if (same != m_found.end() && !picture.missing) {
            m_entries[same->second].Take(entry.clicks);
            continue;
        }
        entry.label.key = "";
        entry.label.stored = {};
        Expect(std::move(entry));
    }
}

std::vector<BcLabel> BcFolderLabels::GetLabels()
{
    for (auto& [name, clicks] : m_clicks)
        clicks.isSeen = true; // or nobody could in time
    TakeClicks({});
    // No entry is made only to say that there are no marks.
    Erase([](const Entry& entry) {
        const BcLabel& label = entry.label;
        return label.key.IsEmpty() && !label.rate && !label.color && !label.picture.isRateDue;
    });
    std::vector<BcLabel> labels;
    for (Entry& entry : m_entries) {
        entry.isBeingSaved = true;
        entry.label.saving = ++m_lastSaving;
        labels.push_back(entry.label);
    }
    return labels;
}

void BcFolderLabels::SetSaved(const std::vector<BcLabel>& labels)
{
    std::map<int64_t, const BcLabel*> saved;
    for (const BcLabel& label : labels)
        saved[label.saving] = &label;
    for (Entry& entry : m_entries) {
        const auto label = saved.find(entry.label.saving);
        if (label == saved.end())
            continue; // it came meanwhile
        entry.label.key = label->second->key;
        entry.label.stored = label->second->stored;
        if (entry.isBeingSaved && m_questions.empty())
            entry.clicks = {};
    }
    // Others have got their room in the file.
    Erase([](const Entry& entry) { return entry.isBeingSaved && entry.label.key.IsEmpty(); });
}
