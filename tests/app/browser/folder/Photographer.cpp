#include "Photographer.h"

#include <algorithm>

namespace {

bool IsOutside(const std::string& name)
{
    return name.starts_with("out/");
}

std::string GetExtension(const std::string& name)
{
    return name.substr(name.find('.'));
}

} // namespace

// Takes bursts, frames without light, scans that don't say when they were made, and raw files.
void Photographer::FillFolder()
{
    const int count = 4 + Roll(8);
    for (int i = 0; i < count; ++i) {
        Shot shot{++m_lastShot, 1 + i / 3, 0, 0, ".JPG"};
        switch (Roll(6)) {
        case 0:
            shot.pixels = 0; // black
            shot.moment = 100 + i;
            break;
        case 1:
            shot.moment = 0;
            shot.extension = ".TIF";
            break;
        case 2:
            shot.moment = 0;
            break;
        case 3:
            shot.extension = ".KT2";
            break;
        case 4:
            shot.frame = 1 + i;
            break;
        default:
            break;
        }
        const std::string name = "P" + std::to_string(i) + shot.extension;
        m_world.Write(name, shot, true, false);
        m_pictures[name].shot = shot;
        Note("there is " + name + " with pixels " + std::to_string(shot.pixels) + " of " +
             std::to_string(shot.moment) + "." + std::to_string(shot.frame));
    }
}

void Photographer::Mark(const std::string& name)
{
    int& marks = m_pictures.at(name).marks;
    if (Roll(3)) {
        marks = Roll(6) * 10 + marks % 10;
        m_world.GiveStars(name, marks / 10);
    } else {
        marks = marks / 10 * 10 + Roll(8);
        m_world.GiveColor(name, marks % 10);
    }
    Note(name + " has " + std::to_string(marks) + " now");
}

// Whether the content alone tells which picture it is: the pixels when its date was corrected, the fraction
// of the second when it was edited.
bool Photographer::IsUnique(const std::string& name) const
{
    const Picture& picture = m_pictures.at(name);
    if (m_world.KeepsBirths() != m_world.KeepsNumbers())
        return false; // a new file may look like one that was there
    const bool isRedated = picture.shot.moment != picture.before.moment;
    if (picture.isTouched && picture.shot.pixels != picture.before.pixels)
        return picture.shot.frame && !isRedated && !HasEditedCopy(name, picture.shot);
    // A picture that gets the name of another one of its second may be taken for that one, edited.
    const bool isOnlyOne = std::ranges::none_of(m_pictures, [&](const auto& other) {
        return other.first != name && (other.second.shot.moment == picture.shot.moment ||
                                       other.second.before.moment == picture.shot.moment);
    });
    return picture.isNewFile && isRedated && isOnlyOne && picture.shot.moment && picture.shot.pixels &&
           !HasTwin(name);
}

// Whether the picture could still be told from all others after one more change. It couldn't when an equal
// one was touched since the last look. One with new pixels, or in a new file that isn't the only one taken at
// its time, is known by nothing but its place.
bool Photographer::MayTouch(const std::string& name) const
{
    const Picture& picture = m_pictures.at(name);
    const bool isPainted = picture.isTouched && picture.shot.pixels != picture.before.pixels;
    if (IsUnique(name))
        return true;
    const bool isUnknown = picture.isNewFile && (!picture.shot.HasOwnMoment() || !picture.shot.pixels ||
                                                 picture.shot.moment != picture.before.moment ||
                                                 HasEditedCopy(name, picture.shot));
    if (!KnowsFiles() && (picture.isNewFile || HasTwin(name)))
        return false;
    // Where births aren't known, a picture with another name and date is taken for a new file.
    if (!m_world.KeepsBirths() && picture.isTouched)
        return false;
    // Where files have no numbers, a picture that was changed in place shares only its birth with its burst,
    // not the time of writing. The next one that gets its name would be taken for it, edited.
    const bool isLikeItsBurst = picture.isChangedInPlace && !m_world.KeepsNumbers();
    return !picture.isLeftBehind && !isPainted && !isUnknown && !isLikeItsBurst &&
           !HasTouchedTwin(name, picture.shot);
}

bool Photographer::HasTouchedTwin(const std::string& name, const Shot& shot) const
{
    return std::ranges::any_of(m_pictures, [&](const auto& other) {
        return other.first != name && other.second.isTouched &&
               (other.second.shot.IsTwinOf(shot) || other.second.before.IsTwinOf(shot));
    });
}

bool Photographer::HasEditedCopy(const std::string& name, const Shot& shot) const
{
    return std::ranges::any_of(m_pictures, [&](const auto& other) {
        return other.first != name && other.second.shot.moment == shot.moment &&
               other.second.shot.frame == shot.frame;
    });
}

bool Photographer::HasTwin(const std::string& name) const
{
    const Shot& shot = m_pictures.at(name).shot;
    return std::ranges::any_of(m_pictures, [&](const auto& other) {
        return other.first != name && other.second.shot.IsTwinOf(shot);
    });
}

// Whether a picture outside shows the same or is of the same moment: a new file could as well be that one,
// brought back.
bool Photographer::HasTwinOutside(const std::string& name, const Shot& shot) const
{
    return std::ranges::any_of(m_pictures, [&](const auto& other) {
        const Shot& outside = other.second.shot;
        const bool isOfSameMoment =
            shot.moment && shot.frame && outside.moment == shot.moment && outside.frame == shot.frame;
        return other.first != name && IsOutside(other.first) && (isOfSameMoment || outside.IsTwinOf(shot));
    });
}

std::string Photographer::Choose(bool isOutside)
{
    std::vector<std::string> names;
    for (const auto& [name, picture] : m_pictures)
        if (IsOutside(name) == isOutside && MayTouch(name))
            names.push_back(name);
    return names.empty() ? "" : names[size_t(Roll(int(names.size())))];
}

std::string Photographer::ChooseFreeName(const std::string& extension)
{
    const std::string oddNames[] = {"M\xfcller", "M\xf6ller", "M\x01ller"}; // from an old disc
    for (;;) {
        const size_t number = size_t(Roll(30));
        const bool isOdd = number < std::size(oddNames) && m_world.KeepsNumbers(); // not on a memory card
        const std::string name = (isOdd ? oddNames[number] : "P" + std::to_string(number)) + extension;
        if (IsFree(name))
            return name;
    }
}

// Returns a name that no picture had at the last look. Otherwise a new file without a date could be taken for
// that picture, edited.
std::string Photographer::ChooseNameForNewFile(const std::string& extension)
{
    for (;;)
        if (const std::string name = ChooseFreeName(extension); !m_namesBefore.contains(name))
            return name;
}

// Where only the name tells a file from others, a moved one is taken for a new one.
std::string Photographer::ChooseNameForMoved(const std::string& extension)
{
    return KnowsFiles() ? ChooseFreeName(extension) : ChooseNameForNewFile(extension);
}

void Photographer::Move(const std::string& from, const std::string& to)
{
    Note(from + " -> " + to);
    m_world.Rename(from, to);
    m_pictures[to] = m_pictures[from];
    m_pictures[to].isTouched = true;
    m_pictures[to].isNewFile |= !KnowsFiles();
    m_pictures.erase(from);
}

void Photographer::Swap(const std::string& name)
{
    const std::string other = Choose();
    if (other == name || other.empty() || GetExtension(other) != GetExtension(name) ||
        m_pictures[name].shot.IsTwinOf(m_pictures[other].shot))
        return;
    Move(name, "out/between");
    Move(other, name);
    Move("out/between", other);
}

// Each takes the name of the one before.
void Photographer::NumberAnew(const std::string& extension)
{
    std::string free = ChooseNameForMoved(extension);
    std::vector<std::string> names;
    for (const auto& [name, unused] : m_pictures)
        if (!IsOutside(name) && GetExtension(name) == extension)
            names.push_back(name);
    if (!std::ranges::all_of(names, [&](const std::string& name) { return MayTouch(name); }))
        return;
    for (const std::string& name : names) {
        Move(name, free);
        free = name;
    }
}

void Photographer::PutIntoTrash(const std::string& name)
{
    const Picture& picture = m_pictures[name];
    // A copy of it that has just come may be the picture, edited and renamed.
    if (picture.shot.frame && HasEditedCopy(name, picture.shot))
        return;
    if (!picture.isNewFile && picture.shot.moment == picture.before.moment &&
        picture.shot.pixels == picture.before.pixels) // otherwise the program has never seen it as it is
        Move(name, "out/" + std::to_string(m_lastShot++) + GetExtension(name));
}

// Moves a picture back into the folder, or copies it there and removes it outside.
void Photographer::BringBack()
{
    const std::string gone = Choose(true);
    if (gone.empty() || HasTwinOutside(gone, m_pictures[gone].shot))
        return;
    const bool isMoved = Roll(2);
    // A scan may be younger than all that lay beside the picture that had the name, and would be taken for
    // that one, edited.
    const bool isToldFromOthers = m_world.KeepsBirths() && m_pictures[gone].shot.moment;
    const std::string target = isMoved && isToldFromOthers ? ChooseFreeName(GetExtension(gone))
                                                           : ChooseNameForNewFile(GetExtension(gone));
    if (isMoved) {
        Move(gone, target);
    } else {
        Note(gone + " comes back as a copy " + target);
        m_world.Copy(gone, target, Roll(2));
        m_world.Remove(gone);
        m_pictures[target] = m_pictures[gone];
        m_pictures.erase(gone);
    }
    m_pictures[target].isTouched = m_pictures[target].isNewFile = true;
}

// The copy has none of its marks.
void Photographer::Copy(const std::string& name)
{
    const Picture& picture = m_pictures[name];
    const std::string copy = ChooseNameForNewFile(GetExtension(name));
    // A copy with the name of a picture that has gone and was taken in the same second may as well be that
    // one, edited.
    const bool mayBeOther = std::ranges::any_of(m_pictures, [&](const auto& other) {
        return other.second.lastName == copy && other.second.shot.moment == picture.shot.moment;
    });
    if (picture.isTouched || mayBeOther || HasTwinOutside(name, picture.shot))
        return;
    Note(copy + " is a copy of " + name);
    m_world.Copy(name, copy, Roll(2));
    m_pictures[copy] = {picture.shot, 0, true, picture.shot, true};
}

void Photographer::WriteTags(const std::string& name)
{
    Picture& picture = m_pictures[name];
    if (picture.isTouched && !m_world.KeepsNumbers())
        return; // under this name, the next picture of the burst would look the same
    if (!KnowsFiles() && HasTwinOutside(name, picture.shot))
        return;
    ++picture.shot.tags;
    // Black frames keep their dates: nothing else tells them apart.
    if (picture.shot.extension != ".KT2" && picture.shot.pixels && !picture.isTouched && Roll(3) == 0)
        picture.shot.moment = picture.shot.frame = 0;
    const bool isOfItsMoment = picture.shot.HasOwnMoment() && picture.shot.moment == picture.before.moment;
    const bool isKnown = (isOfItsMoment && picture.shot.pixels) || !picture.isTouched; // also in a new file
    const bool isNewFile = Roll(2) && isKnown && !HasTwinOutside(name, picture.shot);
    Rewrite("tags", name, isNewFile);
    picture.isNewFile |= !m_world.KeepsNumbers();
}

// Another program turns the picture, or paints on it.
void Photographer::ChangePixels(const std::string& name)
{
    Picture& picture = m_pictures[name];
    if (picture.shot.IsRaw() || picture.isTouched)
        return;
    picture.shot.pixels = ++m_lastShot;
    Rewrite("pixels", name, Roll(2));
}

// The script writes the edited picture beside the original, or under its name after it has moved that away.
// The program sees the step between.
void Photographer::EditByScript(const std::string& name)
{
    Picture& picture = m_pictures[name];
    Shot edited = picture.shot;
    edited.pixels = ++m_lastShot;
    const std::string between = "edited" + edited.extension;
    const std::string original = "out/" + std::to_string(m_lastShot) + edited.extension;
    if (picture.shot.IsRaw() || !picture.shot.moment || !picture.shot.pixels || picture.isTouched)
        return;
    const bool keepsOriginal = Roll(2);
    Note("a script edits " + name + (keepsOriginal ? " and keeps the original" : " beside it"));
    m_world.SetClock(24); // it came yesterday
    if (keepsOriginal)
        m_world.Rename(name, original);
    else
        m_world.Write(between, edited, true, false);
    m_world.Glance();
    if (keepsOriginal)
        m_world.Write(name, edited, true, false);
    else
        m_world.Rename(between, name);
    m_world.Look();
    if (keepsOriginal)
        m_pictures[original] = {picture.shot, 0, true, picture.shot, false, false, true};
    picture.shot = picture.before = edited;
}

// The clock of the camera was wrong. Now each picture says that it was taken when the next one was.
void Photographer::CorrectDates()
{
    const auto correct = [](Shot shot) {
        shot.moment += shot.moment ? 1 : 0;
        return shot;
    };
    for (const auto& [name, picture] : m_pictures)
        if (!IsOutside(name) &&
            (picture.isTouched || !MayTouch(name) || HasTwinOutside(name, correct(picture.shot))))
            return;
    // Some are turned as well, but never the marked one that tells by how much the clock was wrong.
    const auto isProof = [&](const auto& picture) {
        const Shot& shot = picture.second.shot;
        return !IsOutside(picture.first) && picture.second.marks && shot.moment && shot.pixels;
    };
    const auto proof = std::ranges::find_if(m_pictures, isProof);
    for (auto& [name, picture] : m_pictures) {
        if (IsOutside(name) || !picture.shot.moment)
            continue;
        picture.shot = correct(picture.shot);
        if (proof != m_pictures.end() && name != proof->first && !picture.shot.IsRaw() &&
            picture.shot.pixels && !HasTwin(name) && Roll(4) == 0)
            picture.shot.pixels = ++m_lastShot;
        const bool isTurned = picture.shot.pixels != picture.before.pixels;
        // Equal pictures stay in their files: new ones could get each other's numbers.
        Rewrite(isTurned ? "turned, and date" : "date", name, Roll(2) && !HasTwin(name));
    }
}

void Photographer::Rewrite(const char* part, const std::string& name, bool isNewFile)
{
    Picture& picture = m_pictures[name];
    Note(part + (" of " + name) + (isNewFile ? ", anew" : ", in place"));
    m_world.Write(name, picture.shot, isNewFile, Roll(2));
    picture.isTouched = true;
    picture.isNewFile |= isNewFile;
    picture.isChangedInPlace |= !isNewFile;
}

// Takes a picture with the camera or the scanner.
void Photographer::Take(const std::string& extension)
{
    ++m_lastShot;
    // However often the dates of others are corrected, none gets this one.
    const Shot shot{m_lastShot, Roll(2) ? m_lastShot * 1000 : 0, 0, 0, extension};
    const std::string name = shot.moment ? ChooseFreeName(extension) : ChooseNameForNewFile(extension);
    Note("new " + name + " of " + std::to_string(shot.moment));
    m_world.Write(name, shot, true, false);
    m_pictures[name] = {shot, 0, true, shot, true};
}

// Saves a raw file with settings beside the one from the camera.
void Photographer::SaveRaw(const std::string& name)
{
    const std::string target = name.substr(0, name.find('.')) + ".PNX";
    if (GetExtension(name) != ".KT2" || !IsFree(target))
        return;
    Shot shot = m_pictures[name].shot;
    shot.extension = ".PNX";
    if (HasTwinOutside(target, shot) || HasTouchedTwin(target, shot))
        return;
    Note("saved " + target);
    m_world.Write(target, shot, true, false);
    m_pictures[target] = {shot, 0, true, shot, true};
}

void Photographer::DoSomething()
{
    const std::string name = Choose();
    if (name.empty())
        return;
    const std::string extension = GetExtension(name);
    switch (Roll(15)) {
    case 0:
    case 1:
        return Move(name, ChooseNameForMoved(extension));
    case 2:
        return Swap(name);
    case 3:
        return NumberAnew(extension);
    case 4:
    case 5:
        return PutIntoTrash(name);
    case 6:
    case 7:
        return BringBack();
    case 8:
        return Copy(name);
    case 9:
        return WriteTags(name);
    case 10:
        return ChangePixels(name);
    case 11:
        return Take(extension);
    case 12:
        return CorrectDates();
    case 13:
        return EditByScript(name);
    default:
        return SaveRaw(name);
    }
}

// In a copied folder, all files are new: a picture with an equal one outside would look as if that had come
// back.
bool Photographer::MayCopyFolder()
{
    for (const auto& [name, picture] : m_pictures)
        if (!IsOutside(name) && HasTwinOutside(name, picture.shot))
            return false;
    for (auto& [name, picture] : m_pictures)
        picture.isLeftBehind |= IsOutside(name);
    return true;
}

void Photographer::CopyFolder()
{
    if (!MayCopyFolder())
        return;
    Note("the folder is copied");
    m_world.CopyFolder();
    m_world.Look();
}

void Photographer::MarkOnTheWay()
{
    if (!MayCopyFolder())
        return;
    Note("taken along");
    m_world.TakeAlong();
    m_world.Look();
    for (int i = Roll(4); i > 0; --i)
        if (const std::string name = Choose(); !name.empty())
            Mark(name);
    Note("copied back");
    m_world.CopyBack();
    for (auto& [name, picture] : m_pictures)
        if (!IsOutside(name))
            picture.isTouched = picture.isNewFile = true;
}

void Photographer::ChangeTimes()
{
    const int hours = Roll(2) ? 2 : -1;
    // The program recognizes another time zone only by files that it has seen before.
    int files = 0;
    int newFiles = 0;
    for (const auto& [name, picture] : m_pictures) {
        files += !IsOutside(name);
        newFiles += picture.isNewFile && !IsOutside(name);
    }
    const bool isMountedAnew = Roll(2) && newFiles * 3 < files;
    Note((isMountedAnew ? "mounted with times shifted by " : "clock set by ") + std::to_string(hours) +
         " hours");
    if (isMountedAnew)
        m_world.MountInOtherTimeZone(hours);
    else
        m_world.SetClock(hours);
}

// A copy that got the name of the original is the picture, as far as anybody can tell.
Photographer::Pictures::iterator Photographer::FindCopyInItsPlace(const std::string& name, int marks)
{
    const Picture& picture = m_pictures.at(name);
    return std::ranges::find_if(m_pictures, [&](const auto& other) {
        return other.second.marks == marks && other.second.shot.IsTwinOf(picture.shot) &&
               (other.second.lastName == name || other.first == picture.lastName);
    });
}

std::string Photographer::Check()
{
    m_world.Look();
    m_namesBefore.clear();
    for (auto& [name, picture] : m_pictures) {
        picture.isTouched = picture.isNewFile = false;
        picture.before = picture.shot;
        if (IsOutside(name))
            continue;
        m_namesBefore.insert(name);
        const int marks = m_world.GetMarks(name);
        if (const auto copy = marks != picture.marks ? FindCopyInItsPlace(name, marks) : m_pictures.end();
            copy != m_pictures.end())
            std::swap(copy->second.marks, picture.marks);
        if (marks != picture.marks)
            return m_story + name + " has " + std::to_string(marks) + " instead of " +
                   std::to_string(picture.marks);
    }
    for (auto& [name, picture] : m_pictures)
        if (!IsOutside(name))
            picture.lastName = name;
    return "";
}

std::string Photographer::Work(int looks)
{
    FillFolder();
    for (int look = 0; look < looks; ++look) {
        Note("-- look");
        if (const std::string fault = Check(); !fault.empty())
            return fault;
        for (int i = Roll(3); i > 0; --i) {
            const std::string name = Choose();
            if (name.empty())
                break;
            Mark(name);
        }
        if (Roll(8) == 0)
            CopyFolder();
        if (Roll(8) == 0)
            MarkOnTheWay();
        if (Roll(4) == 0) {
            Note("restarted");
            m_world.Restart();
            if (!m_world.KeepsBirths() || Roll(2))
                m_world.Look();
        }
        const bool areTimesChanged = Roll(6) == 0;
        for (int i = Roll(5); i > 0; --i) {
            DoSomething();
            if (Roll(8) == 0) {
                Note("a glance");
                m_world.Glance();
                for (const auto& [name, picture] : m_pictures)
                    m_namesBefore.insert(name);
                if (const std::string name = Choose(); !name.empty() && Roll(2))
                    Mark(name);
            }
        }
        if (areTimesChanged)
            ChangeTimes();
    }
    return Check();
}
