#pragma once

#include "XpFileQueries.h"

#include <map>
#include <optional>

// The pictures' files of a folder, as one look has found them.
//
// The clocks of cameras, computers and disks disagree, and are set anew. So each look is compared with the
// one before, also with the last one of an earlier run of the program: what wasn't there then has come since,
// whatever its times say.
struct BcFolderFiles
{
    std::map<XpString, XpFileFacts> files; // by name
    bool isComplete = true;                // otherwise only what lies untouched under its name is found
    bool isCompared = false;               // otherwise only their times tell which files were there before
    // Where a volume doesn't number its files: those that look, by size and date, like some of the look
    // before, and like how many.
    std::map<XpString, int> alike;
    int64_t lastArrival = 0;
    int64_t timeShift = 0; // that was taken off all times of the volume

    // Takes what a look has found, and those files at which nobody had to look again. The one before learns
    // of another time zone.
    void Compare(const std::map<XpString, XpFileFacts>& seen, const std::map<XpString, XpFileFacts>& others,
                 BcFolderFiles* before);
    void Add(const XpString& name, XpFileFacts file, const BcFolderFiles* before);

    // Whether nobody has touched the file with this name since, or put one there. Where a volume doesn't
    // number its files, one that looked like it may have got the name.
    bool IsUntouched(const XpString& name, const std::optional<XpFileFacts>& now) const;

    // Files that have gone since may come back. Where a volume tells no births, they can't be told from
    // others.
    void KeepGone(const BcFolderFiles& before);

    // Fewer files look like this one than before, or none did then.
    bool HasLostOneLike(const XpString& name) const;

    // By how much files are later now: a memory card has the times of the time zone in which it is mounted.
    int64_t FindTimeShift(const std::map<XpString, XpFileFacts>& now) const;
    static XpFileFacts TakeOff(int64_t timeShift, XpFileFacts file);

    // What the next run needs to know of this look, as text. All files that had arrived when each picture was
    // last seen are alike.
    XpString Describe(int64_t seen) const;
    void Remember(const XpString& description);

private:
    void Count(const XpFileFacts& file, int change);

    std::map<uint64_t, int64_t> m_arrivals;  // by all that a file may be known by
    std::map<uint64_t, int> m_sizesAndDates; // how many files have a size and date
    std::map<uint64_t, int> m_bursts;        // the most that ever had one birth, too
};
