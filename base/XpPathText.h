#pragma once

#include "XpString.h"

// Paths taken apart and put together as texts, without asking the disk. The separator is "/".

// With its dot, as ".jpg"; empty for a path that ends in "/".
XpString XpGetExtension(const XpString& path);
// "/a/b.c.jpg" gives "/a/", "b.c" and ".jpg"; one "/" at the end is not looked at. Outputs may be null.
void XpSplitPath(const XpString& path, XpString* directory, XpString* title, XpString* extension);
// Two of the parts of XpSplitPath.
XpString XpGetFileTitle(const XpString& path);
XpString XpGetDirectory(const XpString& path);
// The last component, whatever number of "/" follows it.
XpString XpGetFileName(const XpString& path);
// With exactly one "/" between the two.
XpString XpJoinPath(const XpString& directory, const XpString& name);
// Removes one "/" from the end.
void XpRemoveTrailingSlash(XpString& path);

XpString XpGetPathSeparator();
XpString XpGetHFSSeparator();
// For the user, who typed one of them.
XpString XpGetInvalidFileNameChars();
// Whether a file can have this name; the empty one is not refused.
bool XpIsValidFileName(const XpString& name);
// In bytes.
constexpr xpint32 XpLongestFileName = 255;
// Exchanges "/" and ":".
XpString XpSwapPathSeparators(const XpString& path);
// As it stands in addresses and in the records of the trash, whatever the user's language: "/a%20b".
XpString XpEscapePath(const XpString& path);
