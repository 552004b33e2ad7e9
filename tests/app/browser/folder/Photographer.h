#pragma once

#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

// What a file shows, and what it says about itself.
struct Shot
{
    int pixels = 0; // equal in copies, and 0 in all black frames
    int moment = 0; // 0 when it doesn't say when it was taken
    int frame = 0;  // tells pictures of one moment apart; 0 when the file doesn't
    int tags = 0;   // how often other programs have written tags
    std::string extension;

    // Whether it says when it was taken, and shares that moment with no other picture of its burst.
    bool HasOwnMoment() const { return moment >= 100 || (moment && frame); }
    bool IsRaw() const { return extension == ".KT2" || extension == ".PNX"; }
    // Whether both show the same. Dates don't count, as they may be corrected, but only they tell black
    // frames apart.
    bool IsTwinOf(const Shot& other) const
    {
        return pixels == other.pixels && extension == other.extension &&
               (pixels || ((moment == other.moment || !moment || !other.moment) &&
                           (frame == other.frame || !frame || !other.frame)));
    }
};

// A folder, what may be done to its files, and the program that looks at it now and then. Names that begin
// with "out/" lie in another folder of the same volume.
class PictureWorld
{
public:
    virtual ~PictureWorld() = default;

    virtual void Write(const std::string& name, const Shot& shot, bool isNewFile, bool keepsDate) = 0;
    virtual void Rename(const std::string& from, const std::string& to) = 0;
    virtual void Copy(const std::string& from, const std::string& to, bool keepsDate) = 0;
    virtual void Remove(const std::string& name) = 0;
    // Copies the folder with all dates to another volume, where the program looks at it from now on. Files
    // outside stay behind.
    virtual void CopyFolder() = 0;
    // Does the same for a while: CopyBack copies all files of the copy over those in the original folder,
    // also the one with the marks.
    virtual void TakeAlong() = 0;
    virtual void CopyBack() = 0;
    // Computers take the times on a memory card for those of their own time zone.
    virtual void MountInOtherTimeZone(int hours) = 0;
    virtual void SetClock(int hours) = 0; // ahead by so many
    // Whether a file tells when it was made. Otherwise the program only knows that of files that come while
    // it runs.
    virtual bool KeepsBirths() const = 0;
    // Whether files have numbers, by which they are known under any name.
    virtual bool KeepsNumbers() const = 0;

    virtual void Look() = 0;
    // A look that is too short to read all pictures that must be read.
    virtual void Glance() = 0;
    virtual void Restart() = 0;
    // Sometimes the stars are saved, and the program is closed, before it knows which picture the file holds.
    virtual void GiveStars(const std::string& name, int stars) = 0;
    virtual void GiveColor(const std::string& name, int color) = 0;
    virtual int GetMarks(const std::string& name) = 0; // ten times the stars, and the colour
};

// Does at random what photographers and their programs do to a folder, and knows which marks each picture has
// to have. Leaves out only what no person could tell from the files either: which of two equal ones is the
// one that was marked when both were touched between two looks.
class Photographer
{
public:
    Photographer(PictureWorld& world, unsigned seed) : m_world(world), m_random(seed) {}

    // What went wrong, with all that led to it; empty when all was right.
    std::string Work(int looks);

private:
    struct Picture
    {
        Shot shot;
        int marks = 0;
        bool isTouched = false;        // since the last look
        Shot before{};                 // at the last look
        bool isNewFile = false;        // since the last look
        bool isChangedInPlace = false; // at any time
        bool isLeftBehind = false;     // on the volume from which the folder was copied
        std::string lastName{};        // under which the last look in the folder has found it
    };
    using Pictures = std::map<std::string, Picture>;

    void FillFolder();
    void Mark(const std::string& name);
    bool MayCopyFolder();
    void CopyFolder();
    void MarkOnTheWay();
    void ChangeTimes();
    void DoSomething();
    void Move(const std::string& from, const std::string& to);
    void Swap(const std::string& name);
    void NumberAnew(const std::string& extension);
    void PutIntoTrash(const std::string& name);
    void BringBack();
    void Copy(const std::string& name);
    void WriteTags(const std::string& name);
    void ChangePixels(const std::string& name);
    void EditByScript(const std::string& name);
    void CorrectDates();
    void Rewrite(const char* part, const std::string& name, bool isNewFile);
    void Take(const std::string& extension);
    void SaveRaw(const std::string& name);
    Pictures::iterator FindCopyInItsPlace(const std::string& name, int marks);
    std::string Check();

    bool MayTouch(const std::string& name) const;
    bool IsUnique(const std::string& name) const;
    bool HasTouchedTwin(const std::string& name, const Shot& shot) const;
    bool HasEditedCopy(const std::string& name, const Shot& shot) const;
    bool HasTwin(const std::string& name) const;
    bool HasTwinOutside(const std::string& name, const Shot& shot) const;
    bool KnowsFiles() const { return m_world.KeepsBirths() || m_world.KeepsNumbers(); }
    bool IsFree(const std::string& name) const { return !m_pictures.contains(name); }
    std::string Choose(bool isOutside = false);
    std::string ChooseFreeName(const std::string& extension);
    std::string ChooseNameForNewFile(const std::string& extension);
    std::string ChooseNameForMoved(const std::string& extension);
    void Note(const std::string& line) { m_story += line + "\n"; }
    int Roll(int count) { return int(m_random() % unsigned(count)); }

    PictureWorld& m_world;
    std::mt19937 m_random;
    Pictures m_pictures;
    std::set<std::string> m_namesBefore; // at the last look
    std::string m_story;
    int m_lastShot = 0;
};
