#include "BcFollowPictures.h"

#include "XpDateTime.h"
#include "XpPathText.h"

#include <algorithm>
#include <set>

namespace {

enum Answer
{
    No,
    Yes,
    Unknown, // until the file is read
};

// Of two facts of which one may not be known.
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

// Times in full seconds, or in the steps of a memory card, are shared by a whole burst. Others only by
// copies.
bool HasSameExactTime(const XpFileFacts& then, const XpFileFacts& now)
{
    constexpr int64_t coarse = 10'000'000;
    return now.IsUntouchedSince(then) && now.written % coarse != 0;
}

// By which a volume knows its files: numbers, or the times of their births. Some know only how they look.
uint64_t GetIdentity(const XpFileFacts& file)
{
    return file.number ? file.number : uint64_t(file.born ? file.born : file.written ^ file.size);
}

// Many programs drop what a picture says about itself, but few add when a scan was taken.
bool IsOfOtherMoment(const BcPictureContent& then, const BcPictureContent& now)
{
    const auto isNew = [](const XpString& before, const XpString& text) {
        return !text.IsEmpty() && !(text == before);
    };
    return then.IsRead() && (isNew(then.taken, now.taken) || isNew(then.frame, now.frame));
}

bool IsOfSameMoment(const BcPictureContent& then, const BcPictureContent& now)
{
    return !IsOfOtherMoment(then, now);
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

XpString GetPixels(const BcPictureContent& content)
{
    return content.pixels.IsEmpty() ? content.formerPixels : content.pixels;
}

// To the fraction of a second; of a camera that doesn't write those, a whole burst may have one.
XpString GetExactMoment(const BcPictureContent& content)
{
    return content.taken.IsEmpty() || content.frame.IsEmpty() ? "" : content.taken + " " + content.frame;
}

bool HasSamePixels(const BcPictureContent& then, const BcPictureContent& now)
{
    return Agree(then.pixels, now.pixels) || Agree(then.formerPixels, now.formerPixels);
}

// Only their moments tell two black frames apart. Earlier versions looked at less of a picture.
bool ShowsTheSame(const BcPictureContent& then, const BcPictureContent& now)
{
    const bool isUnique = then.isFinal || (Agree(then.pixels, now.pixels) && !now.isPlain);
    return HasSamePixels(then, now) && (isUnique || !IsOfOtherMoment(then, now));
}

// Whoever edits a picture changes its pixels, but not when it was taken, or corrects that, but not its
// pixels. Nobody edits those of a raw file.
bool MayBeEdited(const BcPictureContent& then, const BcPictureContent& now)
{
    return HasSamePixels(then, now) || (!IsOfOtherMoment(then, now) && !(then.isFinal && now.isFinal));
}

// The first letter tells JPG and JPEG from TIF and TIFF. The raw file of a camera is never the one made of
// it. Nothing for a picture whose name earlier versions of the program didn't keep.
char GetFormat(const XpString& name)
{
    const XpString extension = XpGetExtension(name);
    return extension.GetLength() > 1 ? char(extension[1] | 0x20) : '\0';
}

bool IsOfOtherKind(const XpString& then, const XpString& now)
{
    return Differ(GetFormat(then), GetFormat(now));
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
    using Compare = std::function<bool(const BcPictureContent& then, const BcPictureContent& now)>;
    using GetSign = XpString (*)(const BcPictureContent& content);

    void TryNames(Fits fits, bool withMissing = false);
    void TryIdentities(Fits fits);
    void TryNewcomers();
    void ReadNewcomers();
    std::vector<XpString> FindNewcomers(const BcKnownPicture& picture, const XpString& sign,
                                        const Compare& fits) const;
    std::vector<std::pair<size_t, XpString>> FindOnlyOnes(GetSign getSign, const Compare& fits) const;
    void Try(size_t picture, const XpString& name, Fits fits);
    void Claim(size_t picture, const XpString& name, BcWhereabouts::State state);
    const XpString* FindName(const XpString& name) const;
    bool WasBeside(const BcKnownPicture& picture, const XpString& name) const;
    bool IsLeft(size_t picture) const { return m_found[picture].state == BcWhereabouts::Gone; }
    const XpFileFacts& GetFile(const XpString& name) const { return m_folder.files.at(name); }

    // What the file says once it is read.
    template <class Condition>
    Answer Check(const XpString& name, Condition holds) const
    {
        const BcPictureContent* const content = m_ask(name);
        return !content ? Unknown : holds(*content) ? Yes : No;
    }

    // Whether the file holds the picture, because
    Answer IsNamedByOthers(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsAsItWas(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsRenamed(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasItsNameAndPixels(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasItsPixelsAndMoment(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasOnlyAnotherMoment(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsEdited(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsWrittenAnew(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsOnlyOneOfItsMoment(const XpString& name) const;

    const std::vector<BcKnownPicture>& m_pictures;
    const BcFolderFiles& m_folder;
    const BcAskForContent& m_ask;
    std::vector<BcWhereabouts> m_found;
    std::vector<size_t> m_order; // first those that were there lately: a missing one may have been a copy
    std::set<XpString> m_taken;
    std::multimap<uint64_t, XpString> m_identities;
    std::map<XpString, XpString> m_spellings;
    std::multimap<XpString, XpString> m_newcomers; // by their pixels and moments
    int64_t m_lastUnread = 0;
    int64_t m_firstUnreadable = INT64_MAX; // it may still be on its way
};

Search::Search(const std::vector<BcKnownPicture>& pictures, const BcFolderFiles& folder,
               const BcAskForContent& ask)
    : m_pictures(pictures), m_folder(folder), m_ask(ask), m_found(pictures.size())
{
    for (const bool isMissing : {false, true})
        for (size_t i = 0; i < pictures.size(); ++i)
            if (isMissing == (pictures[i].missing != 0))
                m_order.push_back(i);
    for (const auto& [name, file] : folder.files) {
        m_identities.emplace(GetIdentity(file), name);
        m_spellings.emplace(FoldCase(name), name);
    }
}

// By programs that know pictures by their names.
Answer Search::IsNamedByOthers(const BcKnownPicture& picture, const XpString&) const
{
    return picture.file == XpFileFacts() ? Yes : No;
}

Answer Search::IsAsItWas(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    // Without numbers, a whole burst may look alike. What isn't read yet is known by nothing else.
    const bool isKnown = Agree(picture.file.number, file.number) || !picture.content.IsRead();
    return HasSameExactTime(picture.file, file) ||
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
    return HasSameExactTime(picture.file, file) ||
                   (isOnlyOne && BcIsSameFile(picture.file, file) && file.IsUntouchedSince(picture.file))
               ? Yes
               : No;
}

// Somebody may have corrected the camera's clock in it. But if the file is as it was, only under another
// name, it is one of several black frames.
Answer Search::HasItsNameAndPixels(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead())
        return No;
    const bool mayBeCorrected = !m_folder.alike.contains(name);
    return Check(name, [&](const BcPictureContent& now) {
        return ShowsTheSame(picture.content, now) || (mayBeCorrected && HasSamePixels(picture.content, now));
    });
}

Answer Search::HasItsPixelsAndMoment(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead())
        return No;
    return Check(name, [&](const BcPictureContent& now) { return ShowsTheSame(picture.content, now); });
}

// The clock was corrected by a program that keeps the date of the file. On a memory card, another black frame
// of its burst would look the same: it may have got the name when one has gone, or when others are there.
Answer Search::HasOnlyAnotherMoment(const BcKnownPicture& picture, const XpString& name) const
{
    if (!picture.content.IsRead() || m_folder.HasLostOneLike(name) ||
        !GetFile(name).IsUntouchedSince(picture.file))
        return No;
    const BcPictureContent* const content = m_ask(name);
    if (!content)
        return Unknown;
    if (!HasSamePixels(picture.content, *content))
        return No;
    for (const auto& [other, file] : m_folder.files) {
        if (!file.IsUntouchedSince(picture.file))
            continue;
        const BcPictureContent* const black = m_ask(other);
        if (!black)
            return Unknown;
        if (HasSamePixels(*content, *black) && IsOfOtherMoment(*content, *black))
            return No;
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
    const int64_t written = std::max(file.written, file.born ? file.born : file.arrived) + m_folder.timeShift;
    // Otherwise it is another picture that has only got the name, unless it says when it was taken.
    const bool isNew = m_folder.isCompared
                           ? !m_folder.alike.contains(name)
                           : Agree(picture.file.number, file.number) || written > picture.seen;
    const bool isAwaited = picture.file == XpFileFacts(); // it is made of another one
    // Some programs delete the old file before they write the new one, but not long before.
    constexpr int64_t second = 1'000'000'000;
    const bool isInTime = !picture.missing || isAwaited || written / second < picture.missing + 60;
    if ((!isNew && m_folder.isCompared) || !isInTime)
        return No;
    const BcPictureContent* const content = m_ask(name);
    if (!content || content->pixels.IsEmpty())
        return Unknown; // it may still be on its way
    const bool isOfItsMoment =
        Agree(picture.content.taken, content->taken) && (picture.content.frame == content->frame);
    // On a memory card, the next one of its burst has its date, and may have got its name.
    const bool mayBeNext = Agree(picture.file.born, file.born) && file.written == picture.file.written;
    const bool isSure = (!picture.missing && !mayBeNext && (isNew || isOfItsMoment)) ||
                        (isOfItsMoment && (isAwaited || !content->frame.IsEmpty()));
    return isSure && MayBeEdited(picture.content, *content) ? Yes : No;
}

// Whether the file was in the folder beside the picture. Where only its times tell that, they take no picture
// from the file that has its name.
bool Search::WasBeside(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const XpString* const itsName = FindName(picture.name);
    const bool hasItsName = itsName && *itsName == name;
    if (file.arrived > picture.seen || (hasItsName && !m_folder.isCompared))
        return false;
    if (file.number || file.born)
        return IsOtherFile(picture.file, file);
    // Several that look alike may have exchanged their names. If one has gone, that may be the picture.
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
    // Nothing is ever handed to a file of another kind, or one that was there all along.
    const bool isOther = m_taken.contains(name) || IsOfOtherKind(known.name, name) || WasBeside(known, name);
    const Answer answer = isOther ? No : (this->*fits)(known, name);
    if (answer != No)
        Claim(picture, name, answer == Yes ? BcWhereabouts::Found : BcWhereabouts::Open);
}

const XpString* Search::FindName(const XpString& name) const
{
    if (const auto file = m_folder.files.find(name); file != m_folder.files.end())
        return &file->first;
    const auto other = m_spellings.find(FoldCase(name)); // as a memory card or another program has it
    return other != m_spellings.end() ? &other->second : nullptr;
}

// What has the name of a missing picture is another one, unless it proves to be that.
void Search::TryNames(Fits fits, bool withMissing)
{
    for (const size_t i : m_order)
        if (const XpString* const name =
                IsLeft(i) && (withMissing || !m_pictures[i].missing) ? FindName(m_pictures[i].name) : nullptr)
            Try(i, *name, fits);
}

// First those under new names: a copy that has kept its own isn't the picture.
void Search::TryIdentities(Fits fits)
{
    for (const size_t i : m_order) {
        const auto [first, end] = m_identities.equal_range(GetIdentity(m_pictures[i].file));
        for (const bool isNew : {true, false}) {
            if (!IsLeft(i))
                break;
            for (auto file = first; file != end && m_found[i].state != BcWhereabouts::Found; ++file)
                if (isNew == (GetFile(file->second).arrived > m_pictures[i].seen))
                    Try(i, file->second, fits);
        }
    }
}

// Files that were brought to the folder, or back to it, under any name.
void Search::ReadNewcomers()
{
    int64_t firstSeen = INT64_MAX;
    for (size_t i = 0; i < m_pictures.size(); ++i)
        if (IsLeft(i))
            firstSeen = std::min(firstSeen, m_pictures[i].seen);
    for (const auto& [name, file] : m_folder.files) {
        if (m_taken.contains(name) || file.arrived <= firstSeen)
            continue;
        const BcPictureContent* const content = m_ask(name);
        if (!content) {
            m_lastUnread = std::max(m_lastUnread, file.arrived);
        } else if (!content->IsRead()) {
            m_firstUnreadable = std::min(m_firstUnreadable, file.arrived);
        } else {
            for (const XpString& sign : {content->pixels, content->formerPixels, GetExactMoment(*content)})
                m_newcomers.emplace(sign, name);
        }
    }
}

// Those that share this sign with the picture, and fit; one with its name comes first.
std::vector<XpString> Search::FindNewcomers(const BcKnownPicture& picture, const XpString& sign,
                                            const Compare& fits) const
{
    std::vector<XpString> names;
    const auto [first, end] = m_newcomers.equal_range(sign);
    for (auto entry = first; entry != end && !sign.IsEmpty(); ++entry) {
        const XpString& name = entry->second;
        if (!m_taken.contains(name) && GetFile(name).arrived > picture.seen &&
            !IsOfOtherKind(picture.name, name) && fits(picture.content, *m_ask(name)))
            names.insert(name == picture.name ? names.begin() : names.end(), name);
    }
    return names;
}

// Each that fits no other picture, with the one that fits no other file.
std::vector<std::pair<size_t, XpString>> Search::FindOnlyOnes(GetSign getSign, const Compare& fits) const
{
    std::map<XpString, std::vector<size_t>> wanted;
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        const BcPictureContent& content = m_pictures[i].content;
        if (!IsLeft(i) || !content.IsRead())
            continue;
        const std::vector<XpString> names = FindNewcomers(m_pictures[i], getSign(content), fits);
        if (names.size() == 1)
            wanted[names.front()].push_back(i);
    }
    std::vector<std::pair<size_t, XpString>> found;
    for (const auto& [name, pictures] : wanted)
        if (pictures.size() == 1)
            found.emplace_back(pictures.front(), name);
    return found;
}

void Search::TryNewcomers()
{
    ReadNewcomers();
    for (const size_t i : m_order) {
        const BcKnownPicture& picture = m_pictures[i];
        if (!IsLeft(i) || !picture.content.IsRead())
            continue;
        const std::vector<XpString> names =
            FindNewcomers(picture, GetPixels(picture.content), IsOfSameMoment);
        if (!names.empty())
            Claim(i, names.front(), BcWhereabouts::Found);
        else if (m_lastUnread > picture.seen)
            m_found[i].state = BcWhereabouts::Open;
    }
    // Somebody has corrected the dates. A black frame is known by the same correction.
    std::set<int64_t> corrections;
    for (const auto& [picture, name] : FindOnlyOnes(GetPixels, ShowsTheSame)) {
        corrections.insert(GetCorrection(m_pictures[picture].content, *m_ask(name)));
        Claim(picture, name, BcWhereabouts::Found);
    }
    const auto isCorrected = [&](const BcPictureContent& then, const BcPictureContent& now) {
        return HasSamePixels(then, now) && corrections.contains(GetCorrection(then, now));
    };
    for (const auto& [picture, name] : FindOnlyOnes(GetPixels, isCorrected))
        if (!m_pictures[picture].missing)
            Claim(picture, name, BcWhereabouts::Found);
    for (const auto& [picture, name] : FindOnlyOnes(GetExactMoment, MayBeEdited))
        if (const Answer answer = m_pictures[picture].missing ? No : IsOnlyOneOfItsMoment(name); answer != No)
            Claim(picture, name, answer == Yes ? BcWhereabouts::Found : BcWhereabouts::Open);
}

// Otherwise it may be a copy, or have been one all along.
Answer Search::IsOnlyOneOfItsMoment(const XpString& name) const
{
    Answer answer = Yes;
    for (const auto& [other, file] : m_folder.files) {
        if (other == name || IsOfOtherKind(name, other))
            continue;
        const BcPictureContent* const content = m_ask(other);
        if (!content)
            answer = Unknown; // all are read at once
        else if (GetExactMoment(*content) == GetExactMoment(*m_ask(name)))
            return No;
    }
    return answer;
}

// Each step takes only pictures and files that those before it have left.
std::vector<BcWhereabouts> Search::Run()
{
    TryNames(&Search::IsNamedByOthers);
    TryNames(&Search::IsAsItWas);
    if (!m_folder.isComplete)
        for (size_t i = 0; i < m_found.size(); ++i)
            if (IsLeft(i))
                m_found[i].state = BcWhereabouts::Open;
    TryIdentities(&Search::IsRenamed);
    TryNames(&Search::HasItsNameAndPixels);
    TryIdentities(&Search::HasItsPixelsAndMoment);
    TryNames(&Search::HasOnlyAnotherMoment);
    TryIdentities(&Search::IsEdited);
    TryNewcomers();
    TryNames(&Search::IsWrittenAnew);
    TryNames(&Search::IsWrittenAnew, true);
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
