#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <set>
#include <thread>

class XpIniDict;

// The stars and colour labels that the user gives to pictures: "QMXLabelInfo.xml" in their folder, by file
// name. What the user does is on the disk a second later.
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

    // Writes what was edited, at once. What can't be written is kept, and the user is told once for each
    // folder.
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
    struct Folder
    {
        std::map<XpString, Entry> entries; // by file name; with the edits
        std::map<XpString, Edit> edits;
        // In this run of the program. The files of these may still be on their way into the folder.
        std::set<XpString> labelled;
        int saveCount = 0;
        bool isToPrune = false;
        bool isUserTold = false; // that its labels can't be written
    };

    BcLabelInfo() = default;
    ~BcLabelInfo();

    static std::map<XpString, Entry> ReadEntries(const XpIniDict& labels);
    static bool Merge(const std::map<XpString, Edit>& edits, XpIniDict* labels);
    static XpResult WriteEdits(const XpString& path, const Folder& folder);

    Folder& FindFolder(const XpString& path, XpString* name);
    void AddEdit(Folder* folder, const XpString& name, const Edit& edit);
    XpResult SaveFolder(const XpString& path);
    void SaveEdits();

    std::mutex m_savingMutex; // held while files are written; taken before the other

    std::mutex m_mutex; // guards what follows
    std::map<XpString, Folder> m_folders;
    XpString m_lastFolder;
    uint64_t m_lastEdit = 0;
    bool m_isSaveDue = false;
    bool m_isEnding = false;
    std::condition_variable m_changed;
    std::thread m_thread; // saves; runs from the first edit on
};
