#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <set>

class XpIniDict;

// The stars and colour labels that the user gives to pictures: "QMXLabelInfo.xml" in their folder, by file
// name. What the user does is on the disk a second later. A disk that hangs holds up no other folder.
//
// Several programs may work on one folder: saving reads the file again, puts in what was edited here, and
// replaces it in one step. So each keeps the labels of the others, and whatever fails leaves the old file.
//
// Any thread may call the methods. Open, Prune, Save and Close work on files; all others only on memory. A
// picture is named by its full path, which says in which folder's file it belongs; a bare name stands for one
// in the folder opened last.
class BcLabelInfo
{
public:
    // The one object. It lives as long as the program.
    static BcLabelInfo& GetInstance();

    BcLabelInfo(const BcLabelInfo&) = delete;
    BcLabelInfo& operator=(const BcLabelInfo&) = delete;

    // Reads the labels of a folder. Pictures that got another name since they were labelled keep their
    // labels, if the volume knows its files by number. XpErrIni without a file.
    XpResult Open(const XpString& folder);
    // 0 to 5 stars; bits of the colours: 4 red, 2 green, 1 blue. Both are always written. XpErrIni, and 0 for
    // what is missing, unless both were there.
    XpResult GetRateAndColor(const XpString& path, xpint8u* rate, xpint8u* color);
    // `loading` says that the values come from the picture's file: then they alone are no reason to save.
    void SetEntry(const XpString& path, xpint8u rate, xpint8u color, bool loading);
    // Gives the stars and labels of one picture to another that was made of it, unless it has some.
    void HandOn(const XpString& from, const XpString& to);
    // For a file that was moved away.
    void RemoveEntry(const XpString& path);

    // Writes what was edited in a folder, or in all, at once. What can't be written is kept for the next
    // save, at the latest that at the end of the program, and the user is told once for each folder.
    XpResult Save(const XpString& folder);
    XpResult Save();
    // The next save leaves out entries that still have no file then, save for those made in this run of the
    // program. Deletes the label file of a folder without pictures; one that can't be read stays as it is.
    void Prune(const XpString& folder);
    // Saves, and forgets all folders.
    void Close();

private:
    struct Entry
    {
        xpint8u rate = 0;
        xpint8u color = 0;
        bool isWhole = true; // both values were in the file
    };
    // What the user has done to a picture since the file was written.
    struct Edit
    {
        Entry entry;
        bool isRateNew = false; // only what was changed here is written: another program may change the rest
        bool isColorNew = false;
        bool isGone = false;
        uint64_t number = 0; // tells a later edit from the one that was written
    };
    // What the next save of a folder needs to know.
    struct Unsaved
    {
        std::map<XpString, Edit> edits; // by file name
        // In this run of the program. The files of these may still be on their way into the folder.
        std::set<XpString> labelled;
        bool isToPrune = false;
    };
    struct Folder : Unsaved
    {
        XpString path;
        std::map<XpString, Entry> entries; // by file name; with the edits
        int saveCount = 0;
        bool isUserTold = false; // that its labels can't be written

        std::mutex savingMutex; // held while its file is written; taken before that of all folders
        bool isSaveDue = false;
        bool isSaverRunning = false; // a thread, from an edit until all is written
    };

    BcLabelInfo() = default;
    ~BcLabelInfo();

    static std::map<XpString, Entry> ReadEntries(const XpIniDict& labels);
    static bool Merge(const std::map<XpString, Edit>& edits, XpIniDict* labels);
    static XpResult WriteEdits(const XpString& path, const Unsaved& unsaved);

    Folder& GetFolder(const XpString& path);
    Folder& FindFolder(const XpString& path, XpString* name);
    void AddEdit(Folder* folder, const XpString& name, const Edit& edit);
    void StartSavers();
    void SaveEdits(Folder* folder);
    XpResult SaveFolder(Folder* folder);

    std::mutex m_mutex;                   // guards what follows
    std::map<XpString, Folder> m_folders; // none of them ever goes
    XpString m_lastFolder;
    uint64_t m_lastEdit = 0;
    int m_saverCount = 0;
    bool m_isEnding = false;
    std::condition_variable m_changed;
};
