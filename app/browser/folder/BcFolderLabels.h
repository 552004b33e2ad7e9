#pragma once

#include "BcLabelFile.h"

#include <list>
#include <set>

// The labels of one folder in memory: those of its label file, with what was clicked since, each at the
// picture to which it belongs. Uses no disk: others look at the folder and tell what they have found.
//
// In doubt, they stay with the picture's name: they leave it only when it is proven that another picture has
// it now. What is clicked belongs to the file that the user saw. If that proves to hold another picture, the
// click stays there, and nothing else does.
class BcFolderLabels
{
public:
    BcFolderLabels() { m_files.isComplete = false; }
    BcFolderLabels(BcFolderLabels&&) = default;
    BcFolderLabels& operator=(BcFolderLabels&&) = default;

    bool IsEmpty() const { return m_entries.empty() && m_clicks.empty(); }
    // Those under which the pictures were last seen.
    std::set<XpString> GetNames() const;
    // The arrivals of the last pictures that each, and that any of them was compared with.
    std::pair<int64_t, int64_t> GetSeen() const;
    // Of the picture that has this name now. Nothing when it has none, or while that isn't known.
    std::optional<BcLabel> Find(const XpString& name) const;
    bool GetMarks(const XpString& name, xpint32* rate, xpint32* color) const;
    bool IsRateDue(const XpString& name) const;
    // Whether the file with this name still holds the picture whose marks it shows, for sure.
    bool IsKnown(const XpString& name, const std::optional<XpFileFacts>& file) const
    {
        return m_files.IsUntouched(name, file) && !IsInDoubt(name) && !m_clicks.contains(name);
    }

    // What the user does to the file that was shown under this name. Another program may have renamed it.
    void SetRate(const XpString& name, xpint32 rate, const XpFileFacts& shown = {});
    void SetColors(const XpString& name, xpint32 color, xpint32 changed, const XpFileFacts& shown = {});
    // What the program does. A label may be sent ahead of its picture, and then waits for it alone. Confirm
    // answers whether the picture has other marks now, and LetGo whether it had any.
    void SendAhead(const BcLabel& label, const XpString& name);
    bool Confirm(const XpString& name, const XpFileFacts& file, const BcPictureContent& content);
    bool LetGo(const XpString& name);

    // Looks and readings. Each is followed by Locate, which answers whether any picture has other marks now.
    const BcFolderFiles& GetFiles() const { return m_files; }
    void SetFiles(BcFolderFiles files, const std::set<XpString>& seen);
    // False when the file isn't any more what was read.
    bool SetContent(const XpString& name, const XpFileFacts& file, const BcPictureContent& content);
    bool Locate();

    // Files that must be read to find the pictures that are left.
    const std::set<XpString>& GetQuestions() const { return m_questions; }
    // Files that are to be looked at, given their stars, and read, when there is time.
    struct Work
    {
        std::vector<XpString> unseen;
        std::vector<XpString> unrated;
        std::vector<XpString> unread;

        bool operator==(const Work&) const = default;
    };
    Work GetWork() const;
    // With nothing when the file has no place for them.
    void SetRateWritten(const XpString& name, xpint32 rate, const std::optional<XpFileFacts>& file);

    bool HasClicks() const;
    // Whether there is more to save than last time. That other pictures have come is saved along with the
    // rest.
    bool HasNews(bool withArrivals = false) const;
    // Takes what the file holds now, and puts the clicks into it. Answers as Locate does.
    bool Load(const std::vector<BcLabel>& labels);
    // For writing. What is clicked from now on isn't in it.
    std::vector<BcLabel> GetLabels();
    // Without the clicks when only this computer remembers the labels, and others have the label file.
    void SetSaved(const std::vector<BcLabel>& labels, bool withClicks = true);

private:
    struct Entry
    {
        BcLabel label;
        bool isFound = false;      // for sure
        bool isExpected = false;   // at its name, from elsewhere
        BcClicks clicks{};         // that aren't in the label file yet
        bool isBeingSaved = false; // with all clicks

        bool HasMarks() const { return label.rate || label.color || label.picture.isRateDue; }
        // The stars of another entry may be older than those in the picture's file: then they aren't due.
        void Take(const BcClicks& later, bool isRateDue = true);
    };
    struct NamedClicks : BcClicks
    {
        BcKnownPicture picture{}; // that the user saw; none for those of an earlier run
        XpFileFacts shown{};      // its file, as far as the grid knew it
        int64_t order = 0;        // grows with each click
        bool isSeen = false;
        bool isBeingSaved = false;
    };
    struct Told
    {
        xpint32 rate = 0;
        xpint32 color = 0;
        bool isRateDue = false; // then the stars come before those in the picture's file

        bool operator==(const Told&) const = default;
    };

    void AddSigns(Entry& entry);
    template <class Condition>
    Entry* FindEntry(const BcKnownPicture& picture, Condition fits);
    Entry* FindExpected(const XpString& name);
    template <class Condition>
    void Erase(Condition condition);
    void Click(const XpString& name, const BcClicks& later, const XpFileFacts& shown);
    bool Tell(const XpString& name); // whether it has other marks than were told
    bool IsForOtherFile(const XpString& name, const NamedClicks& clicks) const;
    void FollowClicks();
    void AddOrMerge(Entry entry);
    void FindPictures();
    void Remember(const BcWhereabouts& found, BcKnownPicture* picture) const;
    bool IsInDoubt(const XpString& name) const;
    // But those in doubt. Answers whether some are for a file that isn't there any more.
    bool TakeClicks(bool withUnseen);
    BcKnownPicture DescribeFile(const XpString& name) const;
    Entry& GetEntry(const XpString& name);

    std::list<Entry> m_entries;
    // By names, pixels and births of their pictures, to find one among thousands. May lead to too many, never
    // to too few: whoever changes a picture adds its new signs, or clears all until the next search.
    std::multimap<size_t, Entry*> m_signs;
    std::map<XpString, Entry*> m_found; // by the names of their files; in doubt, those that they had
    // For the files that had these names then, until it is known which pictures they hold.
    std::map<XpString, NamedClicks> m_clicks;
    std::map<XpString, Told> m_told; // what everybody has heard of
    BcFolderFiles m_files;
    std::map<XpString, BcPictureContent> m_contents; // of files as they are now
    std::set<XpString> m_questions;
    int64_t m_lastSaving = 0;
    int64_t m_lastClick = 0;
};
