#include "BcFolderLabels.h"

#include <algorithm>
#include <ctime>

namespace {

// Returns hashes of the name, pixels and birth of a picture: one of them mostly stays when its file is
// renamed or edited, and few pictures share one.
std::vector<size_t> GetSigns(const BcKnownPicture& picture)
{
    std::vector<size_t> signs;
    for (const XpString& text : {picture.name, picture.content.pixels})
        if (!text.IsEmpty())
            signs.push_back(std::hash<std::string_view>()(text.GetView()));
    if (picture.file.born)
        signs.push_back(size_t(picture.file.born));
    return signs;
}

} // namespace

void BcFolderLabels::Entry::Take(const BcClicks& later, bool isRateDue)
{
    clicks.Add(later);
    later.PutInto(&label.rate, &label.color);
    if (later.rate)
        label.picture.isRateDue = isRateDue;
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
        if (!entry.HasMarks())
            continue;
        first = std::min(first, entry.label.picture.seen);
        last = std::max(last, entry.label.picture.seen);
    }
    return {std::min(first, last), last};
}

std::optional<BcLabel> BcFolderLabels::Find(const XpString& name) const
{
    BcLabel label;
    if (const auto found = m_found.find(name); found != m_found.end()) {
        label = found->second->label;
        label.picture.isRateDue &= found->second->isFound; // in doubt, the stars may be another picture's
    }
    if (!GetMarks(name, &label.rate, &label.color))
        return {};
    const auto clicks = m_clicks.find(name);
    label.picture.isRateDue |=
        clicks != m_clicks.end() && clicks->second.rate && !clicks->second.picture.name.IsEmpty();
    return label;
}

bool BcFolderLabels::GetMarks(const XpString& name, xpint32* rate, xpint32* color) const
{
    const auto found = m_found.find(name);
    const auto clicks = m_clicks.find(name);
    *rate = found != m_found.end() ? found->second->label.rate : 0;
    *color = found != m_found.end() ? found->second->label.color : 0;
    if (clicks != m_clicks.end())
        clicks->second.PutInto(rate, color);
    return found != m_found.end() || clicks != m_clicks.end();
}

bool BcFolderLabels::IsRateDue(const XpString& name) const
{
    const std::optional<BcLabel> label = Find(name);
    return label && label->picture.isRateDue;
}

void BcFolderLabels::AddSigns(Entry& entry)
{
    for (const size_t sign : GetSigns(entry.label.picture))
        m_signs.emplace(sign, &entry);
}

// Returns the first entry that fits; null when there is none. `fits` must be false for all entries that share
// no sign with the picture.
template <class Condition>
BcFolderLabels::Entry* BcFolderLabels::FindEntry(const BcKnownPicture& picture, Condition fits)
{
    if (m_signs.empty())
        std::ranges::for_each(m_entries, [this](Entry& entry) { AddSigns(entry); });
    Entry* found = nullptr;
    for (const size_t sign : GetSigns(picture)) {
        const auto [first, end] = m_signs.equal_range(sign);
        for (auto entry = first; entry != end; ++entry) {
            if (entry->second == found || !fits(*entry->second))
                continue;
            if (found)
                return &*std::ranges::find_if(m_entries, fits); // slow, but there are seldom several
            found = entry->second;
        }
    }
    return found;
}

BcFolderLabels::Entry* BcFolderLabels::FindExpected(const XpString& name)
{
    return FindEntry({.name = name}, [&](const Entry& entry) {
        return entry.isExpected && entry.label.picture.name == name;
    });
}

template <class Condition>
void BcFolderLabels::Erase(Condition condition)
{
    m_signs.clear();
    std::erase_if(m_found, [&](const auto& found) { return condition(*found.second); });
    std::erase_if(m_entries, condition);
}

// What the user and the program do

void BcFolderLabels::SetRate(const XpString& name, xpint32 rate, const XpFileFacts& shown)
{
    Click(name, {.rate = rate}, shown);
}

void BcFolderLabels::SetColors(const XpString& name, xpint32 color, xpint32 changed, const XpFileFacts& shown)
{
    Click(name, {.rate = {}, .color = color, .changedColors = changed}, shown);
}

void BcFolderLabels::Click(const XpString& name, const BcClicks& later, const XpFileFacts& shown)
{
    NamedClicks& clicks = m_clicks[name];
    clicks.Add(later);
    clicks.order = ++m_lastClick;
    clicks.isSeen = clicks.isBeingSaved = false;
    clicks.picture = DescribeFile(name);
    clicks.shown = shown;
    (void)Tell(name); // whoever handles the click notifies everybody
}

bool BcFolderLabels::Tell(const XpString& name)
{
    Told& told = m_told[name];
    const Told before = told;
    (void)GetMarks(name, &told.rate, &told.color);
    told.isRateDue = IsRateDue(name);
    return !(before == told);
}

void BcFolderLabels::SendAhead(const BcLabel& label, const XpString& name)
{
    Entry entry;
    entry.label = {.picture = label.picture, .rate = label.rate, .color = label.color};
    entry.label.picture.name = name;
    entry.label.picture.seen = m_files.lastArrival;
    entry.label.picture.missing = std::time(nullptr);
    entry.isExpected = true;
    entry.clicks = {.rate = label.rate, .color = label.color, .changedColors = BcAllLabelBits};
    AddOrMerge(std::move(entry));
}

// Adds an entry for a picture that isn't found yet. If there is one already, because the picture was here
// before, or another program has given stars to its name, that one gets the new marks instead.
void BcFolderLabels::AddOrMerge(Entry entry)
{
    const BcKnownPicture& picture = entry.label.picture;
    Entry* const former = FindEntry(picture, [&](const Entry& other) {
        const BcKnownPicture& known = other.label.picture;
        const bool hasOnlyName = known.file == XpFileFacts() && known.name == picture.name;
        // An expected picture with the content of a missing one is that one. One that is here may be a copy.
        const bool isBack =
            entry.isExpected && !known.content.pixels.IsEmpty() && known.content == picture.content;
        return hasOnlyName ||
               (!other.isFound && !other.isExpected && (isBack || BcIsSameFile(known.file, picture.file)));
    });
    if (!former) {
        m_entries.push_back(std::move(entry));
        AddSigns(m_entries.back());
        return;
    }
    if (!(picture.file == XpFileFacts() && picture.content == BcPictureContent())) {
        former->label.picture = picture;
        AddSigns(*former);
    }
    former->Take(entry.clicks, picture.isRateDue);
    former->isExpected |= entry.isExpected;
}

bool BcFolderLabels::Confirm(const XpString& name, const XpFileFacts& file, const BcPictureContent& content)
{
    m_files.Add(name, file, &m_files);
    m_contents.erase(name);
    Entry* const expected = FindExpected(name);
    const auto found = m_found.find(name);
    if (!expected && found == m_found.end())
        return false;
    Entry* const entry = expected ? expected : found->second;
    BcKnownPicture& picture = entry->label.picture;
    if (!entry->isExpected)
        picture.content = content; // it was developed or turned
    picture.name = name;
    picture.file = file;
    picture.file.arrived = 0;
    picture.missing = 0;
    picture.seen = m_files.lastArrival;
    entry->isExpected = false;
    entry->isFound = true;
    AddSigns(*entry);
    m_found[name] = entry;
    return Tell(name);
}

bool BcFolderLabels::LetGo(const XpString& name)
{
    const auto isLost = [&](const Entry& entry) { // it was sent ahead, and its picture will not come
        return entry.isExpected && entry.label.key.IsEmpty() && entry.label.picture.name == name;
    };
    if (FindEntry({.name = name}, isLost))
        Erase(isLost);
    if (const auto clicks = m_clicks.extract(name))
        GetEntry(name).Take(clicks.mapped()); // or the next file with the name would get them
    const auto found = m_found.find(name);
    Entry* entry = found != m_found.end() ? found->second : FindExpected(name);
    const bool isKnown = entry;
    for (; entry; entry = FindExpected(name)) {
        if (!entry->label.picture.missing)
            entry->label.picture.missing = std::time(nullptr);
        entry->clicks.isSaved |= entry->isExpected; // their picture didn't come: nobody would miss them
        entry->isFound = false;
        entry->isExpected = false;
    }
    m_found.erase(name);
    m_told.erase(name);
    m_files.files.erase(name);
    m_contents.erase(name);
    return isKnown;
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
    if (m_files.isComplete)
        FollowClicks();
}

// Whether the user has clicked another file than the one that had this name at the last look. False when
// nobody can tell, as where the volume doesn't number its files.
bool BcFolderLabels::IsForOtherFile(const XpString& name, const NamedClicks& clicks) const
{
    const XpFileFacts& shown = clicks.shown;
    const auto& files = m_files.files;
    if (!shown.number || files.empty() || !files.begin()->second.number)
        return false;
    const auto file = files.find(name);
    if (file == files.end())
        return true;
    // Pictures that were restored from a backup have new numbers.
    const bool mayBeRestored = !shown.born && file->second.IsUntouchedSince(shown);
    return file->second.number != shown.number && !mayBeRestored;
}

// Moves clicks to the names that their files have now. A file that isn't there any more was deleted, or saved
// anew: its clicks stay with the name.
void BcFolderLabels::FollowClicks()
{
    std::vector<XpString> lost;
    for (const auto& [name, clicks] : m_clicks)
        if (clicks.isSeen && IsForOtherFile(name, clicks))
            lost.push_back(name);
    if (lost.empty())
        return;
    std::map<uint64_t, XpString> names;
    for (const auto& [name, file] : m_files.files)
        names.emplace(file.number, name);
    // All are taken out of m_clicks before the first is put back, as files may have exchanged names.
    std::vector<std::pair<XpString, NamedClicks>> found;
    for (const XpString& name : lost) {
        const XpFileFacts shown = m_clicks[name].shown;
        const auto now = names.find(shown.number);
        if (now == names.end())
            continue;
        const XpFileFacts& file = m_files.files.at(now->second);
        // A new file may have got the number of the one that was shown.
        if (shown.born ? file.born == shown.born : file.IsUntouchedSince(shown))
            found.emplace_back(now->second, m_clicks.extract(name).mapped());
    }
    for (auto& [name, clicks] : found) {
        // Both names may have clicks: the grid may have shown the old one still, or the new one already.
        auto [all, later] = std::ranges::minmax({clicks, m_clicks[name]}, {}, &NamedClicks::order);
        all.Add(later);
        all.isSaved = false;
        static_cast<BcClicks&>(clicks) = all;
        clicks.order = later.order;
        clicks.isBeingSaved = false;
        m_clicks[name] = clicks;
    }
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
    if (TakeClicks(false))
        FindPictures(); // a clicked file that has gone may have another name now
    const auto before = std::exchange(m_told, {});
    for (const auto& [name, entry] : m_found)
        (void)Tell(name);
    for (const auto& [name, clicks] : m_clicks)
        (void)Tell(name);
    return before != m_told;
}

void BcFolderLabels::FindPictures()
{
    m_signs.clear();
    std::vector<Entry*> marked;
    std::vector<BcKnownPicture> pictures;
    for (Entry& entry : m_entries) {
        entry.isFound = false;
        // A picture without marks must be found, too, if the user has taken them away: otherwise it would get
        // those of an equal picture that has gone.
        const BcKnownPicture& picture = entry.label.picture;
        const bool isBare =
            !picture.missing && picture.content.IsRead() && m_files.files.contains(picture.name);
        if (!entry.HasMarks() && !isBare)
            continue;
        marked.push_back(&entry);
        pictures.push_back(picture);
    }
    m_questions.clear();
    m_found.clear();
    const std::vector<BcWhereabouts> found =
        BcFollowPictures(pictures, m_files, [&](const XpString& name) -> const BcPictureContent* {
            const auto content = m_contents.find(name);
            if (content != m_contents.end())
                return &content->second;
            m_questions.insert(name);
            return nullptr;
        });
    for (size_t i = 0; i < found.size(); ++i) {
        Entry& entry = *marked[i];
        BcKnownPicture& picture = entry.label.picture;
        const bool hasOnlyName = picture.file == XpFileFacts() && !picture.missing;
        entry.isFound = found[i].state == BcWhereabouts::Found || hasOnlyName;
        entry.isExpected &= found[i].state != BcWhereabouts::Found;
        // Another program may have renamed the file right before the click.
        if (found[i].state == BcWhereabouts::Found && !m_files.files.contains(picture.name))
            if (const auto clicks = m_clicks.extract(picture.name))
                entry.Take(clicks.mapped());
        if (entry.isFound || !found[i].name.IsEmpty())
            m_found.try_emplace(found[i].name.IsEmpty() ? picture.name : found[i].name, &entry);
        // While there are questions, each picture's old state stays. Compared with its file, it may tell what
        // was done to all pictures, such as a correction of the clock, and so where the others are.
        if (m_questions.empty())
            Remember(found[i], &picture);
    }
    for (Entry& entry : m_entries) {
        BcKnownPicture& picture = entry.label.picture;
        if (!entry.HasMarks() && !picture.missing &&
            m_found.try_emplace(picture.name, &entry).first->second != &entry)
            picture.missing = std::time(nullptr); // another picture has its name now
    }
}

void BcFolderLabels::Remember(const BcWhereabouts& found, BcKnownPicture* picture) const
{
    picture->seen = found.seen;
    if (found.state == BcWhereabouts::Found) {
        const int64_t changed = picture->content.IsRead() ? picture->file.changed : 0;
        picture->name = found.name;
        picture->file = m_files.files.at(found.name);
        picture->file.arrived = 0;
        picture->missing = 0;
        picture->isNameFree = false;
        if (const auto content = m_contents.find(found.name);
            content != m_contents.end() && content->second.IsRead()) {
            picture->content = content->second;
        } else if (changed) {
            picture->file.changed = changed; // so GetWork has it read again if the file has changed
        }
    } else if (found.state == BcWhereabouts::Gone && !(picture->file == XpFileFacts())) {
        picture->isNameFree =
            (picture->isNameFree || !picture->missing) && !m_files.files.contains(picture->name);
        if (!picture->missing)
            picture->missing = std::time(nullptr);
    }
}

// Whether the file may hold another picture than the one whose marks are shown for it; if none are shown,
// whether it may hold a marked one.
bool BcFolderLabels::IsInDoubt(const XpString& name) const
{
    const auto found = m_found.find(name);
    const bool hasMarks = found != m_found.end() && found->second->HasMarks();
    return hasMarks ? !found->second->isFound : !m_files.isComplete || !m_questions.empty();
}

// Returns the entry of the picture that the file holds, as far as that is known, and makes one if there is
// none. In an entry without marks, the picture is described anew, from the file.
BcFolderLabels::Entry& BcFolderLabels::GetEntry(const XpString& name)
{
    Entry*& entry = m_found[name];
    if (!entry)
        entry = &m_entries.emplace_back();
    if (entry->HasMarks())
        return *entry;
    m_signs.clear();
    entry->label.picture = DescribeFile(name);
    return *entry;
}

BcKnownPicture BcFolderLabels::DescribeFile(const XpString& name) const
{
    BcKnownPicture picture{.name = name, .file = {}, .content = {}, .seen = m_files.lastArrival};
    if (const auto file = m_files.files.find(name); file != m_files.files.end())
        picture.file = file->second;
    picture.file.arrived = 0;
    return picture;
}

bool BcFolderLabels::TakeClicks(bool withUnseen)
{
    bool isAnyGone = false;
    std::erase_if(m_clicks, [&](const auto& click) {
        const auto& [name, clicks] = click;
        const bool isDoubtful = !clicks.isSeen && (!withUnseen || IsForOtherFile(name, clicks));
        if (isDoubtful || IsInDoubt(name))
            return false;
        Entry& entry = GetEntry(name);
        const bool isGone = !entry.HasMarks() && !(clicks.picture.file == XpFileFacts()) &&
                            m_files.isComplete && !m_files.files.contains(name);
        if (isGone)
            entry.label.picture = clicks.picture;
        isAnyGone |= isGone;
        entry.isFound = true;
        entry.Take(clicks);
        return true;
    });
    return isAnyGone;
}

BcFolderLabels::Work BcFolderLabels::GetWork() const
{
    Work work;
    for (const auto& [name, clicks] : m_clicks)
        if (!clicks.isSeen)
            work.unseen.push_back(name);
    if (!m_clicks.empty())
        work.unread.assign(m_questions.begin(), m_questions.end());
    for (const auto& [name, entry] : m_found) {
        const BcKnownPicture& picture = entry->label.picture;
        const auto file = m_files.files.find(name);
        if (!entry->isFound || file == m_files.files.end())
            continue;
        if (picture.isRateDue)
            work.starsDue.push_back(name);
        const bool isRead = picture.content.IsRead() && picture.file.changed == file->second.changed;
        if (!isRead && !m_contents.contains(name))
            work.unread.push_back(name);
    }
    return work;
}

void BcFolderLabels::SetRateWritten(const XpString& name, xpint32 rate,
                                    const std::optional<XpFileFacts>& file)
{
    const auto found = m_found.find(name);
    if (found == m_found.end())
        return;
    BcLabel& label = found->second->label;
    if (label.rate == rate)
        label.picture.isRateDue = false;
    if (!file)
        return;
    m_files.Add(name, *file, &m_files);
    label.picture.file = *file;
    label.picture.file.arrived = 0;
    if (!m_signs.empty()) // otherwise the next search adds the signs of all entries
        AddSigns(*found->second);
}

// The label file

bool BcFolderLabels::HasClicks() const
{
    const auto isNew = [](const BcClicks& clicks) { return !clicks.IsEmpty() && !clicks.isSaved; };
    return std::ranges::any_of(m_clicks, [&](const auto& click) { return isNew(click.second); }) ||
           std::ranges::any_of(m_entries, [&](const Entry& entry) { return isNew(entry.clicks); });
}

bool BcFolderLabels::HasNews(bool withArrivals) const
{
    return HasClicks() || std::ranges::any_of(m_entries, [&](const Entry& entry) {
               BcKnownPicture picture = entry.label.picture;
               if (!withArrivals)
                   picture.seen = entry.label.stored.seen;
               return !entry.clicks.IsEmpty() || !(picture == entry.label.stored);
           });
}

bool BcFolderLabels::Load(const std::vector<BcLabel>& labels)
{
    std::list<Entry> former = std::exchange(m_entries, {});
    std::map<XpString, Entry*> byKey;
    for (Entry& entry : former)
        if (!entry.label.key.IsEmpty())
            byKey[entry.label.key] = &entry;
    for (auto& [name, clicks] : m_clicks)
        if (clicks.isSaved) // the label file has them, and may say something else by now
            static_cast<BcClicks&>(clicks) = {.isSaved = true};
    for (const BcLabel& label : labels) {
        Entry& entry = m_entries.emplace_back();
        entry.label = label;
        const auto known = byKey.find(label.key);
        const bool isKnown = known != byKey.end();
        // A doubtful click that this program has written, and that waits no more, has found its picture.
        const auto clicks = m_clicks.find(label.picture.name);
        const bool isWaiting = clicks != m_clicks.end() && clicks->second.isSaved;
        if (!label.doubtful.IsEmpty() &&
            (isWaiting || !isKnown || !(known->second->label.doubtful == label.doubtful))) {
            BcClicks& named = m_clicks[label.picture.name];
            const BcClicks later = std::exchange(named, label.doubtful);
            named.Add(later);
        }
        if (!isKnown || !known->second->label.stored.SaysTheSameAs(label.picture)) {
            const auto here = isKnown ? known : byKey.find(label.picture.name);
            if (here != byKey.end())
                entry.label.picture.KnowFileFrom(here->second->label.picture);
            continue;
        }
        entry.label.picture = known->second->label.picture;
        entry.label.stored = known->second->label.stored;
        entry.isExpected = known->second->isExpected;
        entry.Take(std::exchange(known->second->clicks, {}), entry.label.picture.isRateDue);
    }
    std::erase_if(m_clicks, [](const auto& click) { return click.second.IsEmpty(); });
    FindPictures();
    for (Entry& entry : former) {
        if (entry.clicks.IsEmpty())
            continue;
        const BcKnownPicture& picture = entry.label.picture;
        const auto same = m_found.find(picture.name);
        if (same != m_found.end() && !picture.missing) {
            same->second->Take(entry.clicks, picture.isRateDue);
            continue;
        }
        entry.label.key = "";
        entry.label.stored = {};
        AddOrMerge(std::move(entry));
    }
    return Locate();
}

std::vector<BcLabel> BcFolderLabels::GetLabels()
{
    TakeClicks(true); // also unseen ones, as a look may take too long
    for (Entry& entry : m_entries)
        entry.label.doubtful = {};
    for (auto& [name, clicks] : m_clicks) {
        BcLabel& label = GetEntry(name).label;
        label.picture.name = name; // it may be spelled differently now
        label.doubtful = clicks;
        label.doubtful.isSaved = true;
        clicks.isBeingSaved = true;
    }
    // The label file gets no new entries that would only say that a picture has no marks.
    Erase([](const Entry& entry) {
        return entry.label.key.IsEmpty() && !entry.HasMarks() && entry.label.doubtful.IsEmpty();
    });
    std::vector<BcLabel> labels;
    for (Entry& entry : m_entries) {
        const auto found = m_found.find(entry.label.picture.name);
        entry.label.isAside = found != m_found.end() && found->second != &entry;
        entry.isBeingSaved = true;
        entry.label.saving = ++m_lastSaving;
        labels.push_back(entry.label);
    }
    return labels;
}

void BcFolderLabels::SetSaved(const std::vector<BcLabel>& labels, bool withClicks)
{
    std::map<int64_t, const BcLabel*> saved;
    for (const BcLabel& label : labels)
        saved[label.saving] = &label;
    for (Entry& entry : m_entries) {
        const auto label = saved.find(entry.label.saving);
        if (label == saved.end())
            continue; // it came meanwhile
        entry.label.key = label->second->key;
        entry.label.stored = label->second->picture;
        if (entry.isBeingSaved && withClicks)
            entry.clicks = {};
    }
    if (!withClicks)
        return;
    for (auto& [name, clicks] : m_clicks)
        clicks.isSaved |= clicks.isBeingSaved;
    // Clicks that were saved as doubtful may have found their pictures meanwhile.
    for (const BcLabel& label : labels) {
        const auto found = m_found.find(label.picture.name);
        if (found == m_found.end())
            continue;
        BcClicks clicks = found->second->clicks;
        clicks.isSaved = true;
        if (clicks == label.doubtful)
            found->second->clicks = clicks;
    }
    // Entries without a key had to make room in the label file.
    Erase([](const Entry& entry) { return entry.isBeingSaved && entry.label.key.IsEmpty(); });
}
