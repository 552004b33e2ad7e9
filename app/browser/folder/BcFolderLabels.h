#pragma once

#include "BcLabelFile.h"

#include <list>
#include <set>

// The stars and colour labels of one folder, in memory: those of its label file, with what was clicked since.
// Uses no disk: BcPictureFolder looks at the files and tells what it has found.
//
// Has no lock of its own: its owner, BcPictureFolder, guards it with m_labelMutex. Whoever calls a method
// holds that, mostly through BcPictureFolder::Lock. For GetFiles, m_diskMutex is enough.
//
// In doubt, marks mostly stay with their picture's name. A click belongs to the file that the user saw. If
// that proves to hold another picture, the click stays with the file, and the older marks follow their own
// picture.
//
// What words mean here, and in the classes around this one:
//
//   picture    what was photographed, whatever becomes of its file's name, date and pixels
//   file       holds one picture; later, another picture may be found under its name
//   number     by which the volume knows a file, also under another name. Not all volumes have lasting ones
//   birth      when a file was made on this volume; not all volumes keep it
//   arrival    of a file: greater for those that came to the folder later
//   marks      the stars and colour labels of a picture
//   due        stars that may still have to go into the picture's own file
//   entry      what is kept of a picture, here or in the label file: its marks, and how it was last found
//   missing    a picture that no file of the folder holds. Its marks wait until it comes back
//   expected   a picture whose marks are here already, while its file is still being copied, moved or made
//   look       finding out which files the folder has, with their numbers, sizes and dates. It opens none
//   question   a file that must be read before it is clear where all pictures are
//   click      marks that the user has changed, until the label file has them for the right picture. Those
//              that this program gives to a copy or a new picture count, too
//   seen       of a click: there was a look at its file since. Of a picture: see BcKnownPicture
//   doubtful   a click that is saved before it is clear which picture its file holds
//   label      a colour label, or a BcLabel: the marks of a picture with all else that its entry says
class BcFolderLabels
{
public:
    BcFolderLabels() { m_files.isComplete = false; }
    BcFolderLabels(BcFolderLabels&&) = default;
    BcFolderLabels& operator=(BcFolderLabels&&) = default;

    bool IsEmpty() const { return m_entries.empty() && m_clicks.empty(); }
    // The names under which the pictures were last found, without those of missing ones.
    std::set<XpString> GetNames() const;
    // The smallest and the largest BcKnownPicture::seen of all pictures with marks.
    std::pair<int64_t, int64_t> GetSeen() const;
    // The marks of the picture that has this name now. Nothing when nothing is known of them.
    std::optional<BcLabel> Find(const XpString& name) const;
    bool GetMarks(const XpString& name, xpint32* rate, xpint32* color) const;
    bool IsRateDue(const XpString& name) const;
    // Whether the file with this name certainly still holds the picture whose marks are shown for it. `file`
    // is what the disk says of it now.
    bool IsKnown(const XpString& name, const std::optional<XpFileFacts>& file) const
    {
        return m_files.IsUntouched(name, file) && !IsInDoubt(name) && !m_clicks.contains(name);
    }

    // Clicks of the user on the file that was shown under this name. Another program may have renamed it:
    // `shown` tells which file it was, if that is known.
    void SetRate(const XpString& name, xpint32 rate, const XpFileFacts& shown = {});
    void SetColors(const XpString& name, xpint32 color, xpint32 changed, const XpFileFacts& shown = {});
    // What this program does to files, as BcLabelInfo says. SendAhead keeps a label for the picture that will
    // come under this name. Confirm returns whether the name has other marks now, and LetGo whether an entry
    // is left for the missing picture.
    void SendAhead(const BcLabel& label, const XpString& name);
    bool Confirm(const XpString& name, const XpFileFacts& file, const BcPictureContent& content);
    bool LetGo(const XpString& name);

    // What was found on the disk: SetFiles follows a look at the files `seen`, SetContent the reading of a
    // picture. Then Locate finds the pictures, and returns whether any name has other marks now.
    const BcFolderFiles& GetFiles() const { return m_files; }
    void SetFiles(BcFolderFiles files, const std::set<XpString>& seen);
    // `file` tells how the file was when it was read. Returns false when it has changed since.
    bool SetContent(const XpString& name, const XpFileFacts& file, const BcPictureContent& content);
    bool Locate();

    // The files that must be read before all pictures can be found.
    const std::set<XpString>& GetQuestions() const { return m_questions; }
    // The names of files with which something is to be done when there is time.
    struct Work
    {
        std::vector<XpString> unseen; // clicked since the last look at them
        std::vector<XpString> starsDue;
        std::vector<XpString> unread; // not read yet, or changed since

        bool operator==(const Work&) const = default;
    };
    Work GetWork() const;
    // Says that these stars needn't go into the file any more. `file` is how it is after they were written;
    // nothing when it has no place for them, or had them already.
    void SetRateWritten(const XpString& name, xpint32 rate, const std::optional<XpFileFacts>& file);

    bool HasClicks() const;
    // Whether there is anything to save. New files in the folder only count `withArrivals`.
    bool HasNews(bool withArrivals = false) const;
    // Takes the labels that the label file holds now, and adds the clicks. Returns the same as Locate.
    bool Load(const std::vector<BcLabel>& labels);
    // Returns all labels for writing. Later clicks wait for the next time.
    std::vector<BcLabel> GetLabels();
    // Called when these labels are saved. `withClicks` is false when only this computer remembers them,
    // because the label file is left to other programs.
    void SetSaved(const std::vector<BcLabel>& labels, bool withClicks = true);

private:
    struct Entry
    {
        BcLabel label;
        bool isFound = false;      // it is certain which file holds the picture
        bool isExpected = false;   // the picture is still to come under its name
        BcClicks clicks{};         // that the label file doesn't have for this picture yet
        bool isBeingSaved = false; // GetLabels has given it out, and nothing was clicked since

        bool HasMarks() const { return label.rate || label.color || label.picture.isRateDue; }
        // Adds later clicks. Unless `isRateDue`, their stars needn't go into the picture's file any more,
        // which may have newer ones.
        void Take(const BcClicks& later, bool isRateDue = true);
    };
    struct NamedClicks : BcClicks
    {
        BcKnownPicture picture{}; // as it was known at the click; empty for clicks from the label file
        XpFileFacts shown{};      // the file that the user saw, as far as the grid knew it
        int64_t order = 0;        // grows with each click
        bool isSeen = false;
        bool isBeingSaved = false;
    };
    struct Told
    {
        xpint32 rate = 0;
        xpint32 color = 0;
        bool isRateDue = false; // then these stars are shown, and not those in the picture's file

        bool operator==(const Told&) const = default;
    };

    void AddSigns(Entry& entry);
    template <class Condition>
    Entry* FindEntry(const BcKnownPicture& picture, Condition fits);
    Entry* FindExpected(const XpString& name);
    template <class Condition>
    void Erase(Condition condition);
    void Click(const XpString& name, const BcClicks& later, const XpFileFacts& shown);
    bool Tell(const XpString& name); // puts its marks into m_told, and returns whether they are new there
    bool IsForOtherFile(const XpString& name, const NamedClicks& clicks) const;
    void FollowClicks();
    void AddOrMerge(Entry entry);
    void FindPictures();
    void Remember(const BcWhereabouts& found, BcKnownPicture* picture) const;
    bool IsInDoubt(const XpString& name) const;
    // Puts the clicks into the entries of their pictures, except those in doubt. Returns whether any is for a
    // file that has gone.
    bool TakeClicks(bool withUnseen);
    BcKnownPicture DescribeFile(const XpString& name) const;
    Entry& GetEntry(const XpString& name);

    std::list<Entry> m_entries;
    // The entries by the signs of their pictures (name, pixels and birth), to find one quickly among
    // thousands. Outdated signs may stay, but none may be missing: whoever changes a picture calls AddSigns,
    // or clears this map, and the next search fills it again.
    std::multimap<size_t, Entry*> m_signs;
    std::map<XpString, Entry*> m_found; // by the names of their files; in doubt, by the last known ones
    // By the names of the clicked files. They stay here until it is known which pictures the files hold.
    std::map<XpString, NamedClicks> m_clicks;
    std::map<XpString, Told> m_told; // by file name: the marks that the views were last told of
    BcFolderFiles m_files;
    std::map<XpString, BcPictureContent> m_contents; // by file name; dropped when the file may have changed
    std::set<XpString> m_questions;
    int64_t m_lastSaving = 0;
    int64_t m_lastClick = 0;
};
