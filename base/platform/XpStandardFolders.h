#pragma once

#include "XpString.h"

#include <cstdint>
#include <vector>

enum XpSpecialFolder : int32_t
{
    // On disk, and for this user alone. The folder is made when missing; the path is empty when that fails.
    XpSpecialFolderTemporary = 0,
    XpSpecialFolderPictures = 1,
    XpSpecialFolderMovies = 2,
    XpSpecialFolderMusic = 3,
    XpSpecialFolderHome = 4,
    XpSpecialFolderDesktop = 5,
    XpSpecialFolderPreferences = 10, // of all programs of the user
    XpSpecialFolderResources = 11,   // what ships with the program
    XpSpecialFolderBundle = 12,      // where the program is installed
};

// Any other number is the home folder. With create, a missing folder is made, and the path is empty when
// that fails.
XpString XpGetSpecialFolder(int32_t number, bool create);
// Returns the path of a file that ships with the program, in the user's language if possible; empty when
// there is none. The environment variable LUVARA_RESOURCES names another folder for them.
XpString XpGetResourcePath(const XpString& name);
// Where programs keep data that they share, such as colour profiles: the user's own folder first, then
// those of the system.
std::vector<XpString> XpGetDataFolders();
// Where users keep their development settings. It is made when missing.
XpString XpGetSettingsFolder();
// Where the program keeps its preference files. The path is given also when the folder is missing.
XpString XpGetPreferencePath(bool create);

// XpToHFSPath returns the text that shows a path to the user: the path itself, or nothing for a path that
// doesn't exist. XpToPOSIXPath turns such a text into a path: "~/" at its beginning is the home folder.
XpString XpToHFSPath(const XpString& path);
XpString XpToPOSIXPath(const XpString& text);
// Returns the full path for a text that the user has typed. Without a "/" or "~/" at its beginning, it counts
// from `folder`, and never from where the program was started. Empty for an empty text.
XpString XpToFullPath(const XpString& text, const XpString& folder);
XpString XpGetHFSFileName(const XpString& path);
// Returns the path unchanged: letter case tells two folders apart here, so it has no other form.
XpString XpNormalizeSpecialFolderPrefix(const XpString& path);
