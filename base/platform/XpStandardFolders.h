#pragma once

#include "XpString.h"

#include <cstdint>
#include <vector>

enum XpSpecialFolder : int32_t
{
    // Of this user alone, on disk. It is always there, or the path is empty.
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
// A file that ships with the program, in the user's language if there is such a form; else empty. The
// environment variable LUVARA_RESOURCES names another folder for them.
XpString XpGetResourcePath(const XpString& name);
// Where programs keep data that they share, such as colour profiles: the user's own folder first, then
// those of the system.
std::vector<XpString> XpGetDataFolders();
// Where users keep their development settings. It is made when missing.
XpString XpGetSettingsFolder();
// Where the program keeps its preference files. The path is given also when the folder is missing.
XpString XpGetPreferencePath(bool create);

// What a path looks like to the user: the path itself, but what does not exist has no such text. And back:
// "~" at the beginning is the home folder.
XpString XpToHFSPath(const XpString& path);
XpString XpToPOSIXPath(const XpString& text);
// The same for what the user has typed: without a "/" or "~" at its beginning it counts from `folder`, and
// never from where the program was started. Empty for an empty text.
XpString XpToFullPath(const XpString& text, const XpString& folder);
XpString XpGetHFSFileName(const XpString& path);
// Letter case tells two folders apart, so there is no other form of a path to bring it to.
XpString XpNormalizeSpecialFolderPrefix(const XpString& path);
