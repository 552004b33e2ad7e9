#include "BcFollowPictures.h"

#include "XpDateTime.h"
#include "XpPathText.h"

#include <algorithm>
#include <set>
#include <string>

namespace {

enum Answer
{
    No,
    Yes,
    Unknown, // until the file is read
};

// Two facts differ, or agree, only when both are known.
template <class Fact>
bool Differ(const Fact& a, const Fact& b)
{
    return !(a == Fact()) && !(b == Fact()) && !(a == b);
}

template <class Fact>
bool Agree(const Fact& a, const Fact& b)
{
    return !(a == Fact()) && a == b;
}

bool IsOtherFile(const XpFileFacts& then, const XpFileFacts& now)
{
    return Differ(then.number, now.number) || Differ(then.born, now.born);
}

constexpr int64_t minute = 60'000'000'000;

// Whether the file may have been copied to the folder, as the next picture of a burst, and not written there.
// A copy keeps its date, which is then over 2 s (the steps of memory cards) older than its birth. Without
// births, a file counts as a copy unless its date is over a minute later than that of `then`.
bool MayBeCopied(const XpFileFacts& then, const XpFileFacts& now)
{
    constexpr int64_t step = 2'000'000'000;
    return now.born ? now.written < now.born - step : now.written - then.written <= minute;
}

// Whether the file was written in the folder after the other one had come. Files that come together mostly do
// so within a minute.
bool IsMadeLater(const XpFileFacts& then, const XpFileFacts& now)
{
    const bool areBirthsKnown = then.born && now.born;
    return (!areBirthsKnown || now.born - then.born > minute) && !MayBeCopied(then, now);
}

// Scripts write an edited picture beside the old one, and give it the old name at once: such a file was last
// changed soon after its birth. Files that have just been copied here together are as young, but don't count.
bool WasTemporary(const XpFileFacts& then, const XpFileFacts& now)
{
    const int64_t age = now.changed - now.born; // less than nothing when the clock was set back
    const bool cameTogether = now.born - then.born <= minute && MayBeCopied(then, now);
    return now.number && now.born && age >= 0 && age < minute && !cameTogether;
}

// Returns what a file keeps when it is renamed: its number, or its birth. Some volumes have neither: then its
// date and size must do.
uint64_t GetIdentity(const XpFileFacts& file)
{
    return file.number ? file.number : uint64_t(file.born ? file.born : file.written ^ file.size);
}

// Whether `now` was taken at another moment than `then`. When `now` tells none, it may be the same picture:
// many programs drop the moment. If only `now` tells one, it is another: few programs add it, as to a scan.
bool IsOfOtherMoment(const BcPictureContent& then, const BcPictureContent& now)
{
    const auto isNew = [](const XpString& before, const XpString& text) {
        return !text.IsEmpty() && !(text == before);
    };
    return then.IsRead() && (isNew(then.taken, now.taken) || isNew(then.subSecond, now.subSecond));
}

// By how many seconds the camera's clock was set right.
int64_t GetCorrection(const BcPictureContent& then, const BcPictureContent& now)
{
    const auto getTime = [](const BcPictureContent& content) {
        XpDateTime time;
        (void)time.Parse(content.taken, "%d:%d:%d %d:%d:%d");
        return time.ToTime_t();
    };
    return getTime(now) - getTime(then);
}

// Returns when a picture was taken, to the fraction of a second. Empty if the camera doesn't write fractions:
// a whole burst may have the same second.
XpString GetExactMoment(const BcPictureContent& content)
{
    return content.taken.IsEmpty() || content.subSecond.IsEmpty() ? ""
                                                                  : content.taken + " " + content.subSecond;
}

bool HasSamePixels(const BcPictureContent& then, const BcPictureContent& now)
{
    return Agree(then.pixels, now.pixels);
}

// Returns the first letter of the extension, which tells JPG and JPEG from TIF and TIFF, and a camera's raw
// file (KT2) from the one made from it (PNX).
char GetFormat(const XpString& name)
{
    const XpString extension = XpGetExtension(name);
    return extension.GetLength() > 1 ? char(extension[1] | 0x20) : '\0';
}

bool IsOfOtherKind(const XpString& then, const XpString& now)
{
    return GetFormat(then) != GetFormat(now);
}

XpString FoldCase(const XpString& name)
{
    std::string folded(name.GetView());
    std::ranges::transform(folded, folded.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
    return XpString(folded.c_str());
}

class Search
{
public:
    Search(const std::vector<BcKnownPicture>& pictures, const BcFolderFiles& folder,
           const BcAskForContent& ask);

    std::vector<BcWhereabouts> Run();

private:
    using Fits = Answer (Search::*)(const BcKnownPicture&, const XpString&) const;
    using Compare = bool (Search::*)(const BcPictureContent& then, const BcPictureContent& now) const;
    using GetSign = XpString (*)(const BcPictureContent& content);

    void TryNames(Fits fits, bool withMissing = false);
    void TryIdentities(Fits fits);
    void TryNewcomers();
    void StayWithNames();
    void ReadNewcomers();
    std::vector<XpString> FindNewcomers(const BcKnownPicture& picture, GetSign getSign, Compare fits) const;
    void TryOnlyOnes(GetSign getSign, Compare fits, bool withMissing = false);
    void Try(size_t picture, const XpString& name, Fits fits);
    void Claim(size_t picture, const XpString& name, BcWhereabouts::State state);
    const XpString* FindName(const XpString& name) const;
    bool HasItsName(const BcKnownPicture& picture, const XpString& name) const;
    bool WasBeside(const BcKnownPicture& picture, const XpString& name) const;
    bool IsSought(size_t picture) const { return m_found[picture].state == BcWhereabouts::Gone; }
    const XpFileFacts& GetFile(const XpString& name) const { return m_folder.files.at(name); }

    const BcPictureContent* Ask(const XpString& name) const
    {
        const BcPictureContent* const content = m_ask(name);
        m_isUnread |= !content;
        return content;
    }
    // Tells whether the condition holds for the file's content, once that is read.
    template <class Condition>
    Answer Check(const XpString& name, Condition holds) const
    {
        const BcPictureContent* const content = Ask(name);
        return !content ? Unknown : holds(*content) ? Yes : No;
    }

    bool HasItsExactTime(const BcKnownPicture& picture, const XpString& name) const;
    void FindCorrections();
    bool IsOfItsMoment(const BcPictureContent& then, const BcPictureContent& now) const;
    bool ShowsTheSame(const BcPictureContent& then, const BcPictureContent& now) const;
    bool SaysTheSame(const BcPictureContent& then, const BcPictureContent& now) const { return then == now; }
    bool MayBeEdited(const BcPictureContent& then, const BcPictureContent& now) const;

    // Each of these tests another reason why the file may hold the picture.
    Answer IsNamedByOthers(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsAsItWas(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsRenamed(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasItsNameAndPixels(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasItsPixelsAndMoment(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasOnlyAnotherMoment(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsEdited(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsWrittenAnew(const BcKnownPicture& picture, const XpString& name) const;

    const std::vector<BcKnownPicture>& m_pictures;
    const BcFolderFiles& m_folder;
    const BcAskForContent& m_ask;
    std::vector<BcWhereabouts> m_found;
    std::set<XpString> m_taken;
    std::multimap<uint64_t, XpString> m_identities;
    std::map<XpString, XpString> m_spellings;
    std::multimap<XpString, XpString> m_newcomers; // names of new files, by pixels and by exact moments
    std::set<int64_t> m_corrections;               // of the camera's clock, in seconds
    mutable bool m_isUnread = false;               // some file that was asked for isn't read yet
    int64_t m_firstUnreadable = INT64_MAX;         // arrival of the first new file that can't be read yet
};

Search::Search(const std::vector<BcKnownPicture>& pictures, const BcFolderFiles& folder,
               const BcAskForContent& ask)
    : m_pictures(pictures), m_folder(folder), m_ask(ask), m_found(pictures.size())
{
    for (const auto& [name, file] : folder.files) {
        m_identities.emplace(GetIdentity(file), name);
        m_spellings.emplace(FoldCase(name), name);
    }
}

// Somebody may have corrected the camera's clock in all pictures, and edited some of them, too. Those that
// weren't edited tell by how much.
void Search::FindCorrections()
{
    bool isNeeded = false;
    for (size_t i = 0; i < m_pictures.size(); ++i)
        isNeeded |= IsSought(i) && !m_pictures[i].missing && !m_pictures[i].content.taken.IsEmpty() &&
                    FindName(m_pictures[i].name);
    if (!isNeeded)
        return;
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        const BcPictureContent& then = m_pictures[i].content;
        if (m_found[i].state != BcWhereabouts::Found || then.taken.IsEmpty())
            continue;
        // One edited picture is no reason to read thousands that haven't changed. But on a memory card, a
        // file that has kept its date may have changed all the same.
        const XpFileFacts& known = m_pictures[i].file;
        const XpFileFacts& file = GetFile(m_found[i].name);
        const bool tellsChanges = file.number || file.changed != file.written;
        if (tellsChanges && file.IsUntouchedSince(known) && file.changed == known.changed)
            continue;
        const BcPictureContent* const now = Ask(m_found[i].name);
        if (now && HasSamePixels(then, *now) && !(now->taken == then.taken))
            m_corrections.insert(GetCorrection(then, *now));
    }
}

// Whether both were taken at the same moment, also when the camera's clock was corrected since.
bool Search::IsOfItsMoment(const BcPictureContent& then, const BcPictureContent& now) const
{
    return !IsOfOtherMoment(then, now) ||
           (then.subSecond == now.subSecond && m_corrections.contains(GetCorrection(then, now)));
}

// Only their moments tell two black frames apart.
bool Search::ShowsTheSame(const BcPictureContent& then, const BcPictureContent& now) const
{
    return HasSamePixels(then, now) && (then.isFinal || !now.isPlain || IsOfItsMoment(then, now));
}

// Few edits change both the pixels and when the picture was taken. Nobody edits the pixels of a raw file.
bool Search::MayBeEdited(const BcPictureContent& then, const BcPictureContent& now) const
{
    return HasSamePixels(then, now) || (IsOfItsMoment(then, now) && !(then.isFinal && now.isFinal));
}

// Marks in an entry that another program has made belong to whatever file has the name.
Answer Search::IsNamedByOthers(const BcKnownPicture& picture, const XpString&) const
{
    return picture.file == XpFileFacts() ? Yes : No;
}

// Whether the file's date proves that it holds the picture. One in full seconds, or in the steps of a memory
// card, may be that of a whole burst. A more exact one is only shared by copies, and by files that a program
// has written at once.
bool Search::HasItsExactTime(const BcKnownPicture& picture, const XpString& name) const
{
    constexpr int64_t coarse = 10'000'000;
    const auto alike = m_folder.alike.find(name);
    return GetFile(name).IsUntouchedSince(picture.file) && picture.file.written % coarse != 0 &&
           (alike == m_folder.alike.end() || alike->second == 1);
}

Answer Search::IsAsItWas(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    // Without numbers, a whole burst may look alike. But of an unread picture, nothing else is known.
    const bool isKnown = Agree(picture.file.number, file.number) || !picture.content.IsRead();
    return HasItsExactTime(picture, name) ||
                   (isKnown && !IsOtherFile(picture.file, file) && file.IsUntouchedSince(picture.file))
               ? Yes
               : No;
}

Answer Search::IsRenamed(const BcKnownPicture& picture, const XpString& name) const
{
    if (picture.missing)
        return No; // the next file may have got its number
    const XpFileFacts& file = GetFile(name);
    // Several that were copied to a memory card in one moment have one birth there.
    const bool isOnlyOne = m_identities.count(GetIdentity(file)) == 1;
    return HasItsExactTime(picture, name) ||
                   (isOnlyOne && BcIsSameFile(picture.file, file) && file.IsUntouchedSince(picture.file))
               ? Yes
               : No;
}

// The pixels are enough, as somebody may have corrected the camera's clock in the file. But on a memory card,
// an unchanged file may be another black frame of the burst that has got the name.
Answer Search::HasItsNameAndPixels(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead())
        return No;
    const bool mayBeCorrected = !m_folder.alike.contains(name);
    return Check(name, [&](const BcPictureContent& now) {
        return mayBeCorrected ? HasSamePixels(picture.content, now) : ShowsTheSame(picture.content, now);
    });
}

Answer Search::HasItsPixelsAndMoment(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead() || IsOfOtherKind(picture.name, name))
        return No;
    return Check(name, [&](const BcPictureContent& now) { return ShowsTheSame(picture.content, now); });
}

// Whether the camera's clock was corrected in the file, by a program that keeps the file's date. On a memory
// card, another black frame of the burst would look the same, and may have got the name: so the answer is no
// when a file like this one has gone, or when there is another such frame.
Answer Search::HasOnlyAnotherMoment(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead() || m_folder.HasLostOneLike(name) ||
        !GetFile(name).IsUntouchedSince(picture.file))
        return No;
    const BcPictureContent* const now = Ask(name);
    if (!now || !HasSamePixels(picture.content, *now))
        return now ? No : Unknown;
    for (const auto& [other, file] : m_folder.files) {
        const BcPictureContent* const black = file.IsUntouchedSince(picture.file) ? Ask(other) : now;
        if (!black || (HasSamePixels(*now, *black) && IsOfOtherMoment(*now, *black)))
            return black ? No : Unknown;
    }
    return Yes;
}

Answer Search::IsEdited(const BcKnownPicture& picture, const XpString& name) const
{
    if (!BcIsSameFile(picture.file, GetFile(name)))
        return No;
    return Check(name, [&](const BcPictureContent& now) { return MayBeEdited(picture.content, now); });
}

Answer Search::IsWrittenAnew(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const bool wasBeside = WasBeside(picture, name) && !WasTemporary(picture.file, file);
    if (wasBeside && (picture.missing || !IsMadeLater(picture.file, file)))
        return No;
    const BcPictureContent* const now = Ask(name);
    if (!now || now->pixels.IsEmpty())
        return Unknown; // it may still be on its way
    // The next one of a burst may have got the name. On a memory card, it has the same date.
    const bool mayBeNext = (Agree(picture.file.born, file.born) && file.written == picture.file.written) ||
                           (picture.missing && (!picture.isNameFree || MayBeCopied(picture.file, file)));
    const bool isAwaited = picture.file == XpFileFacts(); // BcLabelInfo::HandOnAhead has announced it
    const bool isOfItsMoment = Agree(picture.content.taken, now->taken) &&
                               picture.content.subSecond == now->subSecond &&
                               (isAwaited || !mayBeNext || !now->subSecond.IsEmpty());
    const bool isDoubtful = picture.missing || mayBeNext || wasBeside;
    return (isOfItsMoment || !isDoubtful) && MayBeEdited(picture.content, *now) ? Yes : No;
}

bool Search::HasItsName(const BcKnownPicture& picture, const XpString& name) const
{
    const XpString* const itsName = FindName(picture.name);
    return itsName && *itsName == name;
}

// Whether the file was in the folder beside the picture, and so holds another one. For the file that has the
// picture's name, times alone don't prove that.
bool Search::WasBeside(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const bool hasItsName = HasItsName(picture, name);
    if (file.arrived > picture.seen || (hasItsName && !m_folder.isCompared))
        return false;
    if (file.number || file.born)
        return IsOtherFile(picture.file, file);
    // Files that look alike may have exchanged their names, so this one may hold the picture. But if one of
    // them has gone, that may have been the picture's.
    return !hasItsName && (picture.missing || m_folder.HasLostOneLike(name));
}

void Search::Claim(size_t picture, const XpString& name, BcWhereabouts::State state)
{
    m_found[picture] = {state, name};
    if (state == BcWhereabouts::Found) // an unread file may hold any of several
        m_taken.insert(name);
}

void Search::Try(size_t picture, const XpString& name, Fits fits)
{
    const BcKnownPicture& known = m_pictures[picture];
    // A file that has the picture's name and shows the same (ShowsTheSame) holds it, whatever number and
    // times the picture had: they may be those of another computer. And an edited picture may have been
    // written beside the old one.
    const bool mayHaveBeenBeside =
        (fits == &Search::HasItsPixelsAndMoment && HasItsName(known, name)) || fits == &Search::IsWrittenAnew;
    const bool isOther = m_taken.contains(name) || (!mayHaveBeenBeside && WasBeside(known, name));
    const Answer answer = isOther ? No : (this->*fits)(known, name);
    if (answer != No)
        Claim(picture, name, answer == Yes ? BcWhereabouts::Found : BcWhereabouts::Open);
}

const XpString* Search::FindName(const XpString& name) const
{
    if (const auto file = m_folder.files.find(name); file != m_folder.files.end())
        return &file->first;
    const auto other = m_spellings.find(FoldCase(name)); // in other capitals, as on a memory card
    return other != m_spellings.end() ? &other->second : nullptr;
}

// Tests for each picture the file that has its name. If the picture is missing, that file holds another one
// until the opposite is proven: so only tests that can prove it are made `withMissing`.
void Search::TryNames(Fits fits, bool withMissing)
{
    for (size_t i = 0; i < m_pictures.size(); ++i)
        if (const XpString* const name = IsSought(i) && (withMissing || !m_pictures[i].missing)
                                             ? FindName(m_pictures[i].name)
                                             : nullptr)
            Try(i, *name, fits);
}

// Tests for each picture the files with its number or birth. New ones come first: a copy that was there
// before isn't the picture. Among files of which nobody knows which came later, as in a folder from
// elsewhere, the one with the picture's name comes first.
void Search::TryIdentities(Fits fits)
{
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        const BcKnownPicture& picture = m_pictures[i];
        const auto [first, end] = m_identities.equal_range(GetIdentity(picture.file));
        std::vector<XpString> names;
        for (auto file = first; file != end && IsSought(i); ++file)
            names.push_back(file->second);
        std::ranges::stable_partition(names, [&](const XpString& name) { return HasItsName(picture, name); });
        for (const bool isNew : {true, false}) {
            if (!IsSought(i))
                break;
            for (const XpString& name : names)
                if (m_found[i].state != BcWhereabouts::Found &&
                    isNew == (GetFile(name).arrived > picture.seen))
                    Try(i, name, fits);
        }
    }
}

// Asks what the new files hold: they were brought to the folder, or back to it, under any name.
void Search::ReadNewcomers()
{
    int64_t firstSeen = INT64_MAX;
    for (size_t i = 0; i < m_pictures.size(); ++i)
        if (IsSought(i))
            firstSeen = std::min(firstSeen, m_pictures[i].seen);
    for (const auto& [name, file] : m_folder.files) {
        if (m_taken.contains(name) || file.arrived <= firstSeen)
            continue;
        const BcPictureContent* const content = Ask(name);
        if (!content)
            continue;
        if (!content->IsRead())
            m_firstUnreadable = std::min(m_firstUnreadable, file.arrived);
        for (const XpString& sign : {content->pixels, GetExactMoment(*content)})
            m_newcomers.emplace(sign, name);
    }
}

// Returns the new files that share this sign with the picture, and fit.
std::vector<XpString> Search::FindNewcomers(const BcKnownPicture& picture, GetSign getSign,
                                            Compare fits) const
{
    std::vector<XpString> names;
    const XpString sign = getSign(picture.content);
    const auto [first, end] = m_newcomers.equal_range(sign);
    for (auto entry = first; entry != end && !sign.IsEmpty(); ++entry) {
        const XpString& name = entry->second;
        if (!m_taken.contains(name) && GetFile(name).arrived > picture.seen &&
            !IsOfOtherKind(picture.name, name) && (this->*fits)(picture.content, *Ask(name)))
            names.push_back(name);
    }
    return names;
}

// Gives a picture the new file that fits it when neither fits anything else. Copies count as one.
void Search::TryOnlyOnes(GetSign getSign, Compare fits, bool withMissing)
{
    struct Group
    {
        std::vector<size_t> pictures{};
        std::vector<XpString> names{};
    };
    std::map<XpString, Group> groups; // by what their files hold
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        if (!IsSought(i) || !m_pictures[i].content.IsRead())
            continue;
        const std::vector<XpString> names = FindNewcomers(m_pictures[i], getSign, fits);
        const auto isCopy = [&](const XpString& name) { return *Ask(name) == *Ask(names.front()); };
        if (names.empty() || !std::ranges::all_of(names, isCopy))
            continue;
        const BcPictureContent& now = *Ask(names.front());
        Group& group = groups[now.pixels + now.taken + now.subSecond];
        group.pictures.push_back(i);
        group.names = names;
    }
    for (const auto& [content, group] : groups) {
        const auto& [pictures, names] = group;
        const auto isCopy = [&, first = pictures.front()](size_t i) {
            return m_pictures[i].content == m_pictures[first].content;
        };
        if (!std::ranges::all_of(pictures, isCopy))
            continue;
        for (size_t i = 0; i < std::min(pictures.size(), names.size()); ++i) {
            const BcKnownPicture& picture = m_pictures[pictures[i]];
            if (picture.missing && !withMissing)
                continue;
            m_corrections.insert(GetCorrection(picture.content, *Ask(names[i])));
            Claim(pictures[i], names[i], BcWhereabouts::Found);
        }
    }
}

void Search::TryNewcomers()
{
    constexpr auto getPixels = [](const BcPictureContent& content) { return content.pixels; };
    ReadNewcomers();
    // First the files whose content is still the same: others may be copies in which only the camera's clock
    // was corrected.
    TryOnlyOnes(getPixels, &Search::SaysTheSame, true);
    TryOnlyOnes(getPixels, &Search::ShowsTheSame, true);
    // The same again: with the corrections of the clock that were found now, black frames can be told apart.
    TryOnlyOnes(getPixels, &Search::ShowsTheSame);
    TryOnlyOnes(GetExactMoment, &Search::MayBeEdited);
}

// Until all files are read that were asked for, nobody knows whether the remaining pictures have gone: they
// stay with the files that have their names.
void Search::StayWithNames()
{
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        BcWhereabouts& found = m_found[i];
        if (found.state == BcWhereabouts::Gone && m_isUnread)
            found.state = BcWhereabouts::Open;
        if (found.state != BcWhereabouts::Open)
            continue;
        const XpString* const name = m_pictures[i].missing ? nullptr : FindName(m_pictures[i].name);
        found.name = name && m_taken.insert(*name).second ? *name : "";
    }
}

// Each step takes only pictures and files that those before it have left.
std::vector<BcWhereabouts> Search::Run()
{
    TryNames(&Search::IsNamedByOthers);
    TryNames(&Search::IsAsItWas);
    if (!m_folder.isComplete)
        for (size_t i = 0; i < m_found.size(); ++i)
            if (IsSought(i))
                m_found[i].state = BcWhereabouts::Open;
    TryIdentities(&Search::IsRenamed);
    TryNames(&Search::HasItsNameAndPixels);
    TryIdentities(&Search::HasItsPixelsAndMoment);
    TryNames(&Search::HasOnlyAnotherMoment);
    FindCorrections();
    TryIdentities(&Search::IsEdited);
    TryNames(&Search::HasItsPixelsAndMoment, true);
    TryNewcomers();
    TryNames(&Search::IsWrittenAnew, true);
    StayWithNames();
    for (size_t i = 0; i < m_found.size(); ++i) {
        const int64_t before = m_pictures[i].seen;
        int64_t& seen = m_found[i].seen;
        seen = m_found[i].state == BcWhereabouts::Found ? m_folder.lastArrival
               : m_found[i].state == BcWhereabouts::Gone
                   ? std::min(m_folder.lastArrival, m_firstUnreadable - 1)
                   : before;
        seen = std::max(seen, before);
    }
    return std::move(m_found);
}

} // namespace

// The numbers of deleted files are given to new ones, and a camera may give one birth, in full seconds, to a
// whole burst.
bool BcIsSameFile(const XpFileFacts& then, const XpFileFacts& now)
{
    constexpr int64_t second = 1'000'000'000;
    return !IsOtherFile(then, now) && Agree(then.born, now.born) &&
           (Agree(then.number, now.number) || now.born % second != 0);
}

std::vector<BcWhereabouts> BcFollowPictures(const std::vector<BcKnownPicture>& pictures,
                                            const BcFolderFiles& folder, const BcAskForContent& ask)
{
    return Search(pictures, folder, ask).Run();
}
