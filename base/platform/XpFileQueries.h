#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <optional>
#include <utility>

// Questions about what a path names on the disk, and functions that make folders and empty files. Questions
// that ask the disk follow links, except XpIsLink and XpIsImmutable. For what is missing, the answer is false
// unless the path alone tells it.

bool XpIsFile(const XpString& path); // anything that exists and is no folder
bool XpIsDirectory(const XpString& path);
// A file that can be read to its end: no folder, pipe or device.
bool XpIsRegularFile(const XpString& path);
// Also true for a link that leads to nothing.
bool XpIsLink(const XpString& path);
bool XpIsHiddenName(const XpString& path);
// Readable, but not writable by this user.
bool XpIsPathReadOnly(const XpString& path);
// Reading a pipe or device may never end.
bool XpIsPipeOrDevice(const XpString& path);
bool XpIsReadablePath(const XpString& path);
// Locked against every change, also by its owner.
bool XpIsImmutable(const XpString& path);
bool XpIsFileReadable(const XpString& path);
// The executable that a name stands for, from the absolute folders in PATH; a path stands for itself. Empty
// when there is none that this user may start.
XpString XpFindProgram(const XpString& name);
// Whether both name one file. Letter case counts: IMG.PNX and img.PNX are two files, unless the disk
// itself makes no difference.
bool XpIsSamePath(const XpString& a, const XpString& b);
// The numbers of the volume and of the file or folder on it. Some volumes give a file another number for each
// spelling of its name. Empty for what is missing.
std::optional<std::pair<uint64_t, uint64_t>> XpGetFileNumber(const XpString& path);
// What one look at a file tells without opening it. Times are nanoseconds since 1970.
struct XpFileFacts
{
    int64_t size = 0;
    int64_t written = 0;
    uint64_t number = 0;
    int64_t born = 0;    // when it was made on this volume; 0 where that isn't kept
    int64_t arrived = 0; // when it came to this volume: `born` or, where that isn't kept, `changed`
    int64_t changed = 0; // the last change of any kind, or `written` where the volume doesn't keep that

    bool operator==(const XpFileFacts&) const = default;
    bool IsUntouchedSince(const XpFileFacts& then) const
    {
        return size == then.size && written == then.written;
    }
};
// Returns nothing for what is missing or isn't a regular file.
std::optional<XpFileFacts> XpGetFileFacts(const XpString& path);
// Whether files keep their numbers when the volume is mounted again. False for memory cards and some network
// shares.
bool XpKeepsFileNumbers(const XpString& path);
// The same for folders. Also false for live systems, where a folder gets another number once something is
// written in it.
bool XpKeepsFolderNumbers(const XpString& path);
// The number, size and date of a file as a text, to notice when another file lies at the path or the content
// has changed. On some volumes it also changes when they are mounted again. Empty for what is missing.
XpString XpGetFileState(const XpString& path);
// A text that tells the disk or memory card of a path from all others, as far as that is possible. Empty for
// what is missing.
XpString XpGetVolumeMark(const XpString& path);
// A text that tells a folder from those that other disks and memory cards bring to the same path. It stays
// the same whatever happens in the folder. Not all volumes can tell their folders apart. Empty for what is
// missing.
XpString XpGetFolderMark(const XpString& path);
// The same for data that are remembered of a folder. Where the volume can't tell its folders apart, the text
// also changes with the folder's date, so that outdated data aren't used.
XpString XpGetFolderIdentity(const XpString& path);
// The path without any link in it; the path itself when nothing is there.
XpString XpFollowLinks(const XpString& path);
// Returns the path itself, or the first one like "IMG(1).JPG" that no file has. A name that is too long loses
// characters at its beginning, because its end is what tells pictures apart. If that doesn't help, it stays
// longer than XpLongestFileName.
XpString XpFindFreePath(const XpString& wanted);
// Returns the path with the ending, and with a number behind it if that is taken: "a.xml.old2". A folder or a
// link that leads nowhere takes a name, too.
XpString XpAddFreeEnding(const XpString& path, const char* ending);
// Whether there can be a file or folder of this name. Memory cards refuse some: "18:30.JPG".
bool XpCanHoldName(const XpString& path);
// The type of the file system, as linux/magic.h numbers them; 0 for what is missing.
uint32_t XpGetVolumeType(const XpString& path);
// Whether the path is on a memory card (FAT or exFAT). A folder there may keep its date when something
// changes in it.
bool XpIsFatVolume(const XpString& path);
bool XpIsOnSmbServer(const XpString& path);
// Whether the path is on a server that was opened in Plasma's file manager. There, the time of change only
// tells when the server was last asked, which happens every 30 s. Until then, a file that was written keeps
// its old date.
bool XpIsInPlasmasPlaces(const XpString& path);
// Whether a file may have got a name like "IMG(1).JPG" to make room for a new one, and kept it: on SMB
// servers, and on phones and servers that were opened in the desktop's file manager.
bool XpMayHaveMovedAside(const XpString& path);

XpResult XpMakeDirectory(const XpString& path);
// Creates all missing folders of an absolute path. XpErrFileExists isn't always a failure: XpIsDirectory
// tells whether the folder is there.
XpResult XpMakeDirectories(const XpString& path);
// XpErrFileExists when there is an entry of that name.
XpResult XpCreateEmptyFile(const XpString& path);
