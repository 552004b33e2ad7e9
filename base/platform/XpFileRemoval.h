#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <vector>

// Deleting files and folders, and finding out whether a place can be written.

XpResult XpUnlink(const XpString& path);
// Into the Trash of the desktop, from where the user can restore it. Nothing is deleted when the volume
// has no Trash.
XpResult XpMoveToTrash(const XpString& path);
// Whether there is a Trash for files of this folder. Servers that were opened in the desktop's file manager
// have none.
bool XpHasTrash(const XpString& folder);
XpResult XpDeleteFile(const XpString& path, bool toTrash);
// The same as XpDeleteFile: asList makes no difference here.
XpResult XpRemoveFile(const XpString& path, bool toTrash, bool asList = false);
// Stops at the first that cannot be deleted.
XpResult XpRemoveFiles(const std::vector<XpString>& paths, bool toTrash);
XpResult XpRemoveEmptyDirectory(const XpString& path);
// With `recursive`, the content is deleted, too (never into the Trash), up to the first entry that cannot be
// deleted. Links are deleted and not followed.
XpResult XpRemoveDirectory(const XpString& path, bool recursive);

// Whether an existing file can be read and written.
bool XpCanUpdateFile(const XpString& path);
// Returns why no file can be made in the folder, or XpOK. Leaves the folder as it is, its date included
// wherever the volume allows that.
XpResult XpFindFolderRefusal(const XpString& folder);
bool XpIsDirectoryWritable(const XpString& folder);
// Whether the folder is there, but protected against new files.
bool XpIsDirectoryProtected(const XpString& folder);
// Also for a file that does not exist yet.
bool XpIsFileWritable(const XpString& path);
