#pragma once

#include "BcPictureFolder.h"
#include "XpChosenFile.h"

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <thread>

// The stars and colour labels that the user gives to pictures: "QMXLabelInfo.xml" in their folder, by file
// name.
//
// They belong to the picture, not to its name. Follow finds out where the pictures are now, whatever other
// programs have done to their files. What this program does to them itself, it tells: nobody has to guess.
// The marks of a picture that isn't there wait until it comes back.
//
// What the user clicks is seen at once, and written two seconds later into what the file holds then: so
// several programs may work on one folder, and each changes only what was clicked in it. Whatever fails
// leaves the old file, and the click for the next try.
//
// Any thread may call the methods. A picture is named by its full path. GetRateAndColor, AreStarsDue,
// SetRate, SetColors and SendAhead only work on memory, all others on files. A disk that hangs holds up no
// other folder.
class BcLabelInfo
{
public:
    // The one object. It lives as long as the program.
    static BcLabelInfo& GetInstance();

    BcLabelInfo(const BcLabelInfo&) = delete;
    BcLabelInfo& operator=(const BcLabelInfo&) = delete;

    // Reads the label file of a folder, and gives the marks to all pictures that are as they were. The others
    // get theirs from Follow.
    void Open(const XpString& folder);
    // Gives the marks to their pictures again after the files with these names may have changed, come or
    // gone, or another program has written the label file; without names, after anything.
    // BF_NOTIFY_BROWSER_RATING_CHANGED tells each time when more is known: first what a look at names, sizes
    // and dates tells, then what is found by reading pictures.
    void Follow(const XpString& folder, const std::set<XpString>& names, const std::stop_token& stop = {});

    // What is known now of the picture that has this name now: ask again whenever
    // BF_NOTIFY_BROWSER_RATING_CHANGED comes. 0 to 5 stars, and label bits.
    // XpErrIni, and 0, for a picture without marks, or whose marks aren't found yet.
    XpResult GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color);
    // The stars that the picture's file holds itself, or will in a moment: they come before those of the
    // label file. Opens the file. Nothing when it has no place for them, or couldn't be read, which
    // `hasFailed` tells unless it is null.
    std::optional<xpint8u> ReadStars(const XpString& path, bool* hasFailed = nullptr);
    // Whether the user has given stars that may still have to go into the picture's file.
    bool AreStarsDue(const XpString& path);

    // For the file that was shown to the user under this path, if that is known: another program may have
    // renamed it. The stars also go into the picture's file, if that has a place for them.
    void SetRate(const XpString& path, xpint8u rate, const XpFileFacts& shown = {});
    // Only the changed bits.
    void SetColors(const XpString& path, xpint8u color, xpint8u changed, const XpFileFacts& shown = {});

    // What the program does to files itself:

    // Before a file is written anew: afterwards nobody could tell any more whose marks it has, if another
    // program has just renamed it. Looks at the whole folder only when that may be.
    void Recognize(const XpString& path);
    // After a picture was made of another one, as by converting it. It gets the marks of that, unless it has
    // some.
    void HandOn(const XpChosenFile& from, const XpString& to);
    // Before that, under a name that may be free. Then the marks wait there, and no interruption leaves the
    // file without them: Confirm follows, or LetGo.
    void HandOnAhead(const XpChosenFile& from, const XpString& to);
    // Before a file is copied or moved to a name that is free. Its marks wait there; once that folder is
    // saved, which is left to the caller, no interruption leaves the file anywhere without them. Confirm
    // follows when the file has arrived.
    void SendAhead(const XpString& from, const XpString& to);
    // After a file was written anew, turned, or brought to this name: it holds the picture whose marks are
    // here.
    void Confirm(const XpString& path);
    // After a file was deleted or moved away, or didn't come. Whatever gets its name is another picture.
    void LetGo(const XpString& path);

    // Writes what was clicked in a folder, or in all, at once. What can't be written is kept for the next
    // save, at the latest that at the end of the program, and the user is told once for each folder.
    XpResult Save(const XpString& folder);
    XpResult Save();
    // Does so for all at the end of the program, and once more when the marked pictures are read. Waits no
    // longer than that: a server may have gone.
    void SaveWithin(std::chrono::seconds time);
    // Those with clicks that could not be written yet.
    std::vector<XpString> GetUnsavedFolders();
    // Saves, and forgets all folders.
    void Close();

private:
    // At most two threads are at work for each: one finds out what belongs to the clicks, and one saves them
    // in time, however long the other is held up by a picture.
    struct Job
    {
        int requests = 0; // not answered yet
        std::jthread thread{};
    };
    struct Folder : BcPictureFolder
    {
        using BcPictureFolder::BcPictureFolder;

        std::optional<std::chrono::steady_clock::time_point> saveTime;
        Job finding;
        Job saving;
    };
    using Work = std::function<void(const std::stop_token& stop)>;

    BcLabelInfo() = default;
    ~BcLabelInfo() { End(); }

    // Nothing when that has none, or this has some.
    std::optional<BcLabel> FindMarksFor(const XpString& path, const XpChosenFile& original);
    Folder& GetFolder(const XpString& path);
    std::vector<Folder*> GetFolders();
    void Wake(Folder& folder);
    void FindOut(Folder& folder);
    void SaveSoon(Folder& folder, bool isAtEnd = false);
    void SaveWithNext(Folder& folder);
    void SaveInTime(Folder& folder, const std::stop_token& stop);
    XpResult SaveNow(Folder& folder);
    void Request(Job* job, const Work& work);
    void End();

    std::mutex m_mutex;                   // guards what follows; nobody uses a folder while holding it
    std::map<XpString, Folder> m_folders; // none ever goes
    std::stop_source m_stop;
    bool m_isSavingAtOnce = false; // whatever is due later
    std::condition_variable m_changed;
    std::vector<std::jthread> m_leaving; // with nothing more to do: each keeps its memory until it is joined
};
