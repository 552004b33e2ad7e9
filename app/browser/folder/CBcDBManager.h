#pragma once

#include "BcLatestJob.h"
#include "BcProperties.h"
#include "XpDateTime.h"
#include "XpFolderWatch.h"
#include "XpSharedPtr.h"

#include <vector>

// A folder's pictures, with what is remembered of them.
struct BcFolderContent
{
    struct Picture
    {
        XpString path;
        XpSharedPtr<const BcProperties> properties; // empty when nothing is known
    };

    XpString folder;
    XpString folderMark;              // from XpGetFolderMark
    XpSharedPtr<XpFolderWatch> watch; // began before the pictures were listed; for one thread at a time
    bool isReadable = false;
    std::vector<Picture> pictures; // by name
    // The properties are true of all files that haven't changed since then.
    XpDateTime knownAt;
};

// Remembers the properties of the pictures in each folder that was shown, so that the next visit needn't read
// them from the files, except on memory cards: one SQLite file for each folder, in the user's preferences.
// These files are written anew as a whole, so nobody ever meets half of one. Whatever is wrong with them, the
// folder is shown.
//
// Any thread may call the methods. Open and Save return at once, all others work on the calling thread.
class CBcDBManager
{
public:
    // Lists a folder. BF_NOTIFY_BROWSER_DATABASE_READY brings an XpSharedPtr<const BcFolderContent>, unless
    // another folder was opened meanwhile.
    void Open(const XpString& folder);
    // Remembers the properties of the folder's pictures.
    void Save(XpSharedPtr<const BcFolderContent> content);

    static BcFolderContent ReadFolder(const XpString& folder);
    static bool WriteFolder(const BcFolderContent& content);
    // Removes the cache files written longest ago, until the others take no more than this. Many are of
    // folders that don't exist any more.
    static void ForgetOldFolders(uintmax_t mostBytes);
    // Where all that is remembered of folders lies. Empty when there is no place for it.
    static XpString GetCacheFolder();
    static XpString GetDBFileName(const XpString& folder);

private:
    BcLatestJob m_opening;
    BcLatestJob m_saving;
};
