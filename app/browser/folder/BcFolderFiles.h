#pragma once

#include "XpFileQueries.h"

#include <map>
#include <optional>

// The pictures' files of a folder, as one look has found them. BcFolderLabels.h explains the words.
//
// The clocks of cameras, computers and disks disagree, so times don't tell which files are new. Instead, each
// look is compared with the one before, even from an earlier run of the program: files that weren't there
// then get greater arrivals.
struct BcFolderFiles
{
    std::map<XpString, XpFileFacts> files; // by name
    bool isComplete = true;  // if not, only marked files were looked at, and renamed ones aren't found
    bool isCompared = false; // with an earlier look; if not, only times tell which files are new
    // By file name: how many files had this one's size and date before. Leaves out files for which there were
    // none, and those whose birth shows that they are new. Empty where the volume numbers its files.
    std::map<XpString, int> alike;
    int64_t lastArrival = 0;
    int64_t timeShift = 0; // nanoseconds that were taken off all times, as after a change of the time zone

    // Takes the files that a look has `seen`, and the `others`, at which nobody had to look again. If the
    // time zone has changed since the look `before`, its timeShift changes, too.
    void Compare(const std::map<XpString, XpFileFacts>& seen, const std::map<XpString, XpFileFacts>& others,
                 BcFolderFiles* before);
    void Add(const XpString& name, XpFileFacts file, const BcFolderFiles* before);

    // Whether the file with this name is as it was at the look, or still doesn't exist. Where the volume
    // doesn't number its files, false when several look alike: another one may have got the name.
    bool IsUntouched(const XpString& name, const std::optional<XpFileFacts>& now) const;

    // Adds the arrivals that `before` knows, as files that have gone may come back, unless there are too
    // many. Only where the volume tells births: otherwise other files could pass for them.
    void KeepGone(const BcFolderFiles& before);

    // Whether a file with this one's size and date has gone, by the count in `alike`. Also true when `alike`
    // doesn't have the name.
    bool HasLostOneLike(const XpString& name) const;

    // Returns by how many nanoseconds all times are later `now`: the times of a memory card depend on the
    // time zone in which it is mounted.
    int64_t FindTimeShift(const std::map<XpString, XpFileFacts>& now) const;
    static XpFileFacts TakeOff(int64_t timeShift, XpFileFacts file);

    // Returns what the next run of the program needs to know of this look, for Remember. Arrivals up to
    // `seen` are all written as `seen`, because these files are new to no picture.
    XpString Describe(int64_t seen) const;
    void Remember(const XpString& description);

private:
    void Count(const XpFileFacts& file, int change);

    std::map<uint64_t, int64_t> m_arrivals;  // by GetIdentities, also of files that have gone
    std::map<uint64_t, int> m_sizesAndDates; // by size and date: how many files have them
    std::map<uint64_t, int> m_bursts;        // by size, date and birth: how many files had them at most
};
