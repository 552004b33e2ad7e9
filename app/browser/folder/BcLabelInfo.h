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

// The stars and colour labels that the user gives to pictures: their marks. Each folder of pictures keeps
// them in "QMXLabelInfo.xml", by file name. BcFolderLabels.h explains all words.
//
// Marks belong to the picture, not to its name. Follow finds out where the pictures are after other programs
// have changed their files. What this program does to files itself, it tells this class: so nobody has to
// guess. The marks of a missing picture wait until it comes back.
//
// What the user clicks is shown at once. About two seconds later, it is added to what the label file holds by
// then: so what other programs have written there meanwhile stays. When saving fails, the old file stays, and
// the click waits for the next try.
//
// Any thread may call the methods. A picture is named by its full path. GetRateAndColor, AreStarsDue,
// SetRate, SetColors, SendAhead and GetUnsavedFolders only work on memory, all others on files. A disk that
// hangs holds up no other folder, except in Save().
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
    // gone, or another program has written the label file. Without names, any file may have changed.
    // BF_NOTIFY_BROWSER_RATING_CHANGED tells each time when more is known: first what a look at names, sizes
    // and dates tells, then what is found by reading pictures.
    void Follow(const XpString& folder, const std::set<XpString>& names, const std::stop_token& stop = {});

    // Gives 0 to 5 stars and the label bits of the picture that has this path now, as far as they are known:
    // ask again whenever BF_NOTIFY_BROWSER_RATING_CHANGED comes. Returns XpErrIni, and gives 0, when
    // nothing is known of its marks.
    XpResult GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color);
    // The stars that the picture's file holds itself, or is still to get: they take precedence over those of
    // the label file. Opens the file. Nothing when it has no place for them, or couldn't be read, which
    // `hasFailed` tells unless it is null.
    std::optional<xpint8u> ReadStars(const XpString& path, bool* hasFailed = nullptr);
    // Whether the user has given stars that may still have to go into the picture's file.
    bool AreStarsDue(const XpString& path);

    // Gives stars to the file that the user saw under this path. Another program may have renamed it: `shown`
    // tells which file it was, if that is known. The stars also go into the file, if it has a place for them.
    void SetRate(const XpString& path, xpint8u rate, const XpFileFacts& shown = {});
    // The same for colour labels, which don't go into the file. Only the bits in `changed` are taken from
    // `color`.
    void SetColors(const XpString& path, xpint8u color, xpint8u changed, const XpFileFacts& shown = {});

    // What the program does to files itself:

    // Before a file is written anew: if another program has just renamed it, nobody could tell afterwards
    // whose marks it has. Looks at the whole folder only if that may have happened.
    void Recognize(const XpString& path);
    // After a picture was made from another one, as by converting it. The new one gets the marks of its
    // original, unless it has some.
    void HandOn(const XpChosenFile& from, const XpString& to);
    // The same before the new picture is made, so that no interruption leaves it without its marks: they wait
    // under its name, unless a file has that already. Confirm follows, or LetGo.
    void HandOnAhead(const XpChosenFile& from, const XpString& to);
    // Before SendAhead is called for a folder: marks given to one that was at this path before would wait for
    // that one.
    void LookWhichIsThere(const XpString& folder) { (void)GetFolder(folder).IsKnown(""); }
    // Before a file is copied or moved to a name that is free. Its marks wait there: once the caller has
    // saved that folder, no interruption leaves the file anywhere without them. Confirm follows when the file
    // has arrived, or LetGo.
    void SendAhead(const XpString& from, const XpString& to);
    // After a file was written anew, turned, or brought to this name: it holds the picture whose marks are
    // here.
    void Confirm(const XpString& path);
    // After a file was deleted or moved away, or didn't come. What gets its name next counts as another
    // picture until its content tells otherwise.
    void LetGo(const XpString& path);

    // Writes what was clicked in a folder, or in all, at once. What can't be written is kept for the next
    // save, at the latest the one at the end of the program, and the user is told, but not again at each try.
    XpResult Save(const XpString& folder);
    XpResult Save();
    // Saves all folders at the end of the program, and once more when the marked pictures are read. Waits no
    // longer than this time: a server may have gone.
    void SaveWithin(std::chrono::seconds time);
    // Returns the folders with clicks that aren't written yet.
    std::vector<XpString> GetUnsavedFolders();
    // Saves, and forgets all folders.
    void Close();

private:
    // Work on a folder that is done by a thread of its own. There are two for each folder, so that clicks are
    // saved in time even while a picture holds up the other one.
    struct Job
    {
        int requests = 0; // calls of Request that the thread hasn't answered yet
        std::jthread thread{};
    };
    struct Folder : BcPictureFolder
    {
        using BcPictureFolder::BcPictureFolder;

        std::optional<std::chrono::steady_clock::time_point> saveTime;
        Job finding; // finds out which pictures were clicked, and writes stars into them
        Job saving;  // writes the label file at saveTime
    };
    using Work = std::function<void(const std::stop_token& stop)>;

    BcLabelInfo() = default;
    ~BcLabelInfo() { End(); }

    // Returns the marks of the original for the picture made from it. Nothing when the original has none, or
    // the picture has some.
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

    std::mutex m_mutex;                   // guards what follows; whoever holds it calls no BcPictureFolder
    std::map<XpString, Folder> m_folders; // none is ever removed, as threads use them
    std::stop_source m_stop;
    bool m_isSavingAtOnce = false; // nobody waits for saveTime
    std::condition_variable m_changed;
    std::vector<std::jthread> m_leaving; // have nothing more to do, but keep their memory until joined
};
