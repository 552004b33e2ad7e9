#pragma once

#include "XpString.h"

// Paths taken apart and put together as texts, without asking the disk. The separator is "/".

// With its dot, as ".jpg"; empty for a path that ends in "/".
XpString XpGetExtension(const XpString& path);
// "/a/b.c.jpg" gives "/a/", "b.c" and ".jpg"; one "/" at the end is ignored. Outputs may be null.
void XpSplitPath(const XpString& path, XpString* directory, XpString* title, XpString* extension);
// Two of the parts of XpSplitPath.
XpString XpGetFileTitle(const XpString& path);
XpString XpGetDirectory(const XpString& path);
// The last component, whatever number of "/" follows it.
XpString XpGetFileName(const XpString& path);
// Puts a "/" between the two unless the directory ends with one or is empty. The name loses a "/" at its
// start.
XpString XpJoinPath(const XpString& directory, const XpString& name);
// Removes one "/" from the end.
void XpRemoveTrailingSlash(XpString& path);

XpString XpGetPathSeparator();
XpString XpGetHFSSeparator();
// Returns the characters that no file name can have, to be shown to a user who has typed one.
XpString XpGetInvalidFileNameChars();
// Whether the name has none of these characters. It may still be empty or too long.
bool XpIsValidFileName(const XpString& name);
// In bytes.
constexpr xpint32 XpLongestFileName = 255;
// Exchanges "/" and ":".
XpString XpSwapPathSeparators(const XpString& path);
// Returns the path as it's written in URLs and in the records of the Trash, whatever the user's language:
// "/a%20b".
XpString XpEscapePath(const XpString& path);
