#include "BcFollowPictures.h"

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

// The first letter tells JPG and JPEG from TIF and TIFF. The raw file of a camera is never the one made of
// it.
char GetFormat(const XpString& name)
{
    const XpString extension = XpGetExtension(name);
    return extension.GetLength() > 1 ? char(extension[1] | 0x20) : '\0';
}

XpString FoldCase(const XpString& name)
{
    std::string folded(name.GetView());
    std::ranges::transform(folded, folded.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
    return XpString(folded.c_str());
}

// Times in full seconds, or in the steps of a memory card, are shared by a whole burst. Others only by
// copies.
bool IsCopy(const XpFileFacts& then, const XpFileFacts& now)
{
    constexpr int64_t coarse = 10'000'000;
    return now.IsUntouchedSince(then) && now.written % coarse != 0;
}

// Cameras may give one to a whole burst.
bool IsExact(int64_t birth)
{
    constexpr int64_t second = 1'000'000'000;
    return birth % second != 0;
}

// As far as the volume can tell. Memory cards know only the births, which a whole burst may share.
bool MayBeSameFile(const XpFileFacts& then, const XpFileFacts& now)
{
    return !Differ(then.number, now.number) && !Differ(then.born, now.born) &&
           (Agree(then.number, now.number) || Agree(then.born, now.born));
}

uint64_t GetNumber(const XpFileFacts& file)
{
    return file.number ? file.number : uint64_t(file.born);
}

bool IsSameFile(const XpFileFacts& then, const XpFileFacts& now)
{
    return !Differ(then.number, now.number) && Agree(then.born, now.born) &&
           (Agree(then.number, now.number) || IsExact(now.born));
}

bool IsRead(const BcPictureContent& content)
{
    return !content.pixels.IsEmpty() || !content.formerPixels.IsEmpty();
}

// Many programs drop what a picture says about itself, but few add when a scan was taken.
bool IsOfOtherMoment(const BcPictureContent& then, const BcPictureContent& now)
{
    const auto isNew = [](const XpString& before, const XpString& text) {
        return !text.IsEmpty() && !(text == before);
    };
    return IsRead(then) && (isNew(then.taken, now.taken) || isNew(then.frame, now.frame));
}

bool HasSamePixels(const BcPictureContent& then, const BcPictureContent& now)
{
    return Agree(then.pixels, now.pixels) || Agree(then.formerPixels, now.formerPixels);
}

// Whoever edits a picture changes its pixels, but not when it was taken. Nobody edits those of a raw file.
bool MayBeEdited(const BcPictureContent& then, const BcPictureContent& now)
{
    return HasSamePixels(then, now) || (!IsOfOtherMoment(then, now) && !(then.isFinal && now.isFinal));
}

// Another one of its burst would have been as it is when the picture was last seen.
bool IsProbablySameFile(const BcKnownPicture& picture, const XpFileFacts& file)
{
    return MayBeSameFile(picture.file, file) &&
           (Agree(picture.file.number, file.number) || file.written > picture.seen);
}

// Nothing is ever handed to a picture that was there all along.
bool WasBeside(const BcKnownPicture& picture, const XpFileFacts& file)
{
    return (Differ(picture.file.number, file.number) || Differ(picture.file.born, file.born)) &&
           file.arrived <= picture.seen;
}

bool MayHaveCome(const BcKnownPicture& picture, const XpString& name, const XpFileFacts& file)
{
    const char format = GetFormat(picture.name); // earlier versions of the program didn't keep it
    return file.arrived > picture.seen && (format == '\0' || format == GetFormat(name));
}

class Search
{
public:
    Search(const std::vector<BcKnownPicture>& pictures, const BcFolderFiles& folder,
           const BcAskForContent& ask);

    std::vector<BcWhereabouts> Run();

private:
    using Fits = Answer (Search::*)(const BcKnownPicture&, const XpString&) const;

    void TryNames(Fits fits);
    void TryNumbers(Fits fits);
    void TryNewcomers();
    template <class Key, class Condition>
    void TryIndex(size_t picture, const std::multimap<Key, XpString>& index, const Key& key,
                  Condition condition);
    void Try(size_t picture, const XpString& name, Fits fits);
    void Claim(size_t picture, const XpString& name, BcWhereabouts::State state);
    const XpString* FindName(const XpString& name) const;
    bool IsLeft(size_t picture) const { return m_found[picture].state == BcWhereabouts::Gone; }
    const XpFileFacts& GetFile(const XpString& name) const { return m_folder.files.at(name); }

    template <class Question>
    Answer Ask(const XpString& name, Question question) const
    {
        const BcPictureContent* const content = m_ask(name);
        return !content ? Unknown : question(*content) ? Yes : No;
    }

    // Whether the file holds the picture, because
    Answer IsAsItWas(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsRenamed(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsSamePicture(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsTaggedInPlace(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsEditedInPlace(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsCopiedWithFolder(const BcKnownPicture& picture, const XpString& name) const;
    Answer HasItsPixels(const BcKnownPicture& picture, const XpString& name) const;
    Answer IsWrittenAnew(const BcKnownPicture& picture, const XpString& name) const;

    const std::vector<BcKnownPicture>& m_pictures;
    const BcFolderFiles& m_folder;
    const BcAskForContent& m_ask;
    std::vector<BcWhereabouts> m_found;
    std::set<XpString> m_taken;
    std::multimap<uint64_t, XpString> m_numbers;
    std::map<XpString, XpString> m_spellings;
    int64_t m_firstUnreadable = INT64_MAX; // it may still be on its way
};

Search::Search(const std::vector<BcKnownPicture>& pictures, const BcFolderFiles& folder,
               const BcAskForContent& ask)
    : m_pictures(pictures), m_folder(folder), m_ask(ask), m_found(pictures.size())
{
    for (const auto& [name, file] : folder.files) {
        if (const uint64_t number = GetNumber(file))
            m_numbers.emplace(number, name);
        if (folder.ignoresCase)
            m_spellings.emplace(FoldCase(name), name);
    }
}

Answer Search::IsAsItWas(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const bool isOfOtherProgram = picture.file == XpFileFacts(); // which knows pictures by their names
    return isOfOtherProgram || (Agree(picture.file.number, file.number) &&
                                MayBeSameFile(picture.file, file) && file.IsUntouchedSince(picture.file))
               ? Yes
               : No;
}

Answer Search::IsRenamed(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    return MayBeSameFile(picture.file, file) &&
                   (IsSameFile(picture.file, file) ? file.IsUntouchedSince(picture.file)
                                                   : IsCopy(picture.file, file))
               ? Yes
               : No;
}

Answer Search::IsSamePicture(const BcKnownPicture& picture, const XpString& name) const
{
    if (!MayBeSameFile(picture.file, GetFile(name)))
        return No;
    return Ask(name, [&](const BcPictureContent& content) {
        return HasSamePixels(picture.content, content) && picture.content.taken == content.taken &&
               picture.content.frame == content.frame;
    });
}

Answer Search::IsTaggedInPlace(const BcKnownPicture& picture, const XpString& name) const
{
    if (!IsProbablySameFile(picture, GetFile(name)))
        return No;
    return Ask(name, [&](const BcPictureContent& content) {
        return HasSamePixels(picture.content, content) && !IsOfOtherMoment(picture.content, content);
    });
}

Answer Search::IsEditedInPlace(const BcKnownPicture& picture, const XpString& name) const
{
    if (!IsSameFile(picture.file, GetFile(name)))
        return No;
    return Ask(name, [&](const BcPictureContent& content) { return MayBeEdited(picture.content, content); });
}

Answer Search::IsCopiedWithFolder(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const bool isSame =
        IsRead(picture.content) ? IsCopy(picture.file, file) : file.IsUntouchedSince(picture.file);
    return isSame && !picture.missing ? Yes : No;
}

Answer Search::HasItsPixels(const BcKnownPicture& picture, const XpString& name) const
{
    if (picture.missing || !IsRead(picture.content))
        return No;
    return Ask(name, [&](const BcPictureContent& content) {
        return HasSamePixels(picture.content, content) && !IsOfOtherMoment(picture.content, content);
    });
}

Answer Search::IsWrittenAnew(const BcKnownPicture& picture, const XpString& name) const
{
    const XpFileFacts& file = GetFile(name);
    const bool isNew = (file.born ? file.born : file.arrived) > picture.seen; // and wasn't only moved here
    if (picture.missing || !(isNew || IsProbablySameFile(picture, file)))
        return No;
    const BcPictureContent* const content = m_ask(name);
    if (!content || content->pixels.IsEmpty())
        return Unknown; // it may still be on its way
    return MayBeEdited(picture.content, *content) ? Yes : No;
}

void Search::Claim(size_t picture, const XpString& name, BcWhereabouts::State state)
{
    m_found[picture] = {state, name};
    m_taken.insert(name);
}

void Search::Try(size_t picture, const XpString& name, Fits fits)
{
    const BcKnownPicture& known = m_pictures[picture];
    const Answer answer =
        m_taken.contains(name) || WasBeside(known, GetFile(name)) ? No : (this->*fits)(known, name);
    if (answer != No)
        Claim(picture, name, answer == Yes ? BcWhereabouts::Found : BcWhereabouts::Open);
}

const XpString* Search::FindName(const XpString& name) const
{
    if (const auto file = m_folder.files.find(name); file != m_folder.files.end())
        return &file->first;
    const auto other = m_folder.ignoresCase ? m_spellings.find(FoldCase(name)) : m_spellings.end();
    return other != m_spellings.end() ? &other->second : nullptr;
}

void Search::TryNames(Fits fits)
{
    for (size_t i = 0; i < m_pictures.size(); ++i)
        if (const XpString* const name = IsLeft(i) ? FindName(m_pictures[i].name) : nullptr)
            Try(i, *name, fits);
}

void Search::TryNumbers(Fits fits)
{
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        const auto [first, end] = m_numbers.equal_range(GetNumber(m_pictures[i].file));
        for (auto file = first; file != end && IsLeft(i); ++file)
            Try(i, file->second, fits);
    }
}

// Of several files, takes the one that is most likely the picture's own.
template <class Key, class Condition>
void Search::TryIndex(size_t picture, const std::multimap<Key, XpString>& index, const Key& key,
                      Condition condition)
{
    const BcKnownPicture& known = m_pictures[picture];
    const XpString* best = nullptr;
    const auto [first, end] = index.equal_range(key);
    for (auto entry = first; entry != end && IsLeft(picture); ++entry) {
        const XpString& name = entry->second;
        if (!m_taken.contains(name) && MayHaveCome(known, name, GetFile(name)) && condition(name) &&
            (!best || name == known.name))
            best = &name;
    }
    if (best)
        Claim(picture, *best, BcWhereabouts::Found);
}

// Files that were brought to the folder, or back to it.
void Search::TryNewcomers()
{
    std::vector<size_t> left;
    std::map<char, int64_t> seen; // by format, the earliest of those
    const auto getSeen = [&](char format) -> int64_t& {
        return seen.try_emplace(format, INT64_MAX).first->second;
    };
    for (size_t i = 0; i < m_pictures.size(); ++i) {
        if (!IsLeft(i))
            continue;
        left.push_back(i);
        int64_t& first = getSeen(GetFormat(m_pictures[i].name));
        first = std::min(first, m_pictures[i].seen);
    }
    std::vector<XpString> newcomers;
    for (const auto& [name, file] : m_folder.files)
        if (!m_taken.contains(name) && file.arrived > std::min(getSeen(GetFormat(name)), getSeen('\0')))
            newcomers.push_back(name);

    std::multimap<int64_t, XpString> byTime;
    for (const XpString& name : newcomers)
        byTime.emplace(GetFile(name).written, name);
    for (const size_t i : left)
        TryIndex(i, byTime, m_pictures[i].file.written,
                 [&](const XpString& name) { return IsCopy(m_pictures[i].file, GetFile(name)); });

    std::multimap<XpString, XpString> byPixels;
    std::map<char, int64_t> unread; // by format, the latest
    for (const XpString& name : newcomers) {
        if (m_taken.contains(name))
            continue;
        const BcPictureContent* const content = m_ask(name);
        if (!content)
            for (const char format : {GetFormat(name), '\0'})
                unread[format] = std::max(unread[format], GetFile(name).arrived);
        else if (content->pixels.IsEmpty())
            m_firstUnreadable = std::min(m_firstUnreadable, GetFile(name).arrived);
        else
            for (const XpString& pixels : {content->pixels, content->formerPixels})
                byPixels.emplace(pixels, name);
    }
    for (const size_t i : left) {
        const BcPictureContent& content = m_pictures[i].content;
        const auto isOfItsMoment = [&](const XpString& name) {
            return !IsOfOtherMoment(content, *m_ask(name));
        };
        for (const XpString& pixels : {content.pixels, content.formerPixels})
            if (!pixels.IsEmpty())
                TryIndex(i, byPixels, pixels, isOfItsMoment);
        if (IsLeft(i) && unread[GetFormat(m_pictures[i].name)] > m_pictures[i].seen)
            m_found[i].state = BcWhereabouts::Open;
    }
}

// Each step takes only pictures and files that those before it have left.
std::vector<BcWhereabouts> Search::Run()
{
    TryNames(&Search::IsAsItWas);
    if (!m_folder.isComplete)
        for (size_t i = 0; i < m_found.size(); ++i)
            if (IsLeft(i))
                m_found[i].state = BcWhereabouts::Open;
    TryNumbers(&Search::IsRenamed);
    TryNumbers(&Search::IsSamePicture);
    TryNumbers(&Search::IsEditedInPlace);
    TryNumbers(&Search::IsTaggedInPlace);
    TryNames(&Search::IsCopiedWithFolder);
    TryNames(&Search::HasItsPixels);
    TryNewcomers();
    TryNames(&Search::IsWrittenAnew);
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

std::optional<int64_t> BcFolderFiles::FindArrival(const XpString& name, const XpFileFacts& file) const
{
    if (file.number || file.born) {
        const auto known = m_arrivals.find({file.number, file.born});
        return known != m_arrivals.end() ? std::optional(known->second) : std::nullopt;
    }
    const auto known = files.find(name);
    const bool wasThere = known != files.end() && known->second.IsUntouchedSince(file);
    return wasThere ? std::optional(known->second.arrived) : std::nullopt;
}

void BcFolderFiles::Add(const XpString& name, XpFileFacts file, const BcFolderFiles* before)
{
    lastArrival = std::max(lastArrival, file.arrived);
    if (before) {
        file.arrived =
            before->FindArrival(name, file).value_or(std::max(file.arrived, before->lastArrival + 1));
        lastArrival = std::max({lastArrival, file.arrived, before->lastArrival});
    }
    m_arrivals[{file.number, file.born}] = file.arrived;
    files[name] = file;
}

std::vector<BcWhereabouts> BcFollowPictures(const std::vector<BcKnownPicture>& pictures,
                                            const BcFolderFiles& folder, const BcAskForContent& ask)
{
    return Search(pictures, folder, ask).Run();
}
