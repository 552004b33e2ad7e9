#pragma once

#include "XpResult.h"
#include "XpString.h"

#include <cstdint>
#include <optional>
#include <utility>

// What a path names on the disk, and new folders and empty files. All answers but those of XpIsLink and
// XpIsImmutable follow links, and all queries are false for what is missing.

bool XpIsFile(const XpString& path); // anything that exists and is no folder
bool XpIsDirectory(const XpString& path);
// A file that can be read to its end: no folder, pipe or device.
bool XpIsRegularFile(const XpString& path);
// Whatever it leads to.
bool XpIsLink(const XpString& path);
bool XpIsHiddenName(const XpString& path);
// Readable, but not writable by this user.
bool XpIsPathReadOnly(const XpString& path);
// Also through a link. Reading one may never end.
bool XpIsPipeOrDevice(const XpString& path);
bool XpIsReadablePath(const XpString& path);
// Locked against every change, also by its owner.
bool XpIsImmutable(const XpString& path);
bool XpIsFileReadable(const XpString& path);
// The executable that a name stands for, found as a shell does; a path stands for itself. Empty when there is
// none that this user may start.
XpString XpFindProgram(const XpString& name);
// Whether both name one file. Letter case counts: IMG.PNX and img.PNX are two files, unless the disk
// itself makes no difference.
bool XpIsSamePath(const XpString& a, const XpString& b);
// Alike for all paths that name one file or folder, as above. Empty for what is missing.
std::optional<std::pair<uint64_t, uint64_t>> XpGetFileNumber(const XpString& path);
// What one look at a file tells without opening it. Times are nanoseconds. What a volume doesn't keep is 0.
struct XpFileFacts
{
    int64_t size = 0;
    int64_t written = 0;
    uint64_t number = 0;
    int64_t born = 0;    // on this volume
    int64_t arrived = 0; // at this place, as far as the volume tells
    int64_t changed = 0; // in any way, also where its date was kept

    bool operator==(const XpFileFacts&) const = default;
    bool IsUntouchedSince(const XpFileFacts& then) const
    {
        return size == then.size && written == then.written;
    }
};
// Nothing for what is missing, or no file.
std::optional<XpFileFacts> XpGetFileFacts(const XpString& path);
// False for memory cards and some shares, which number their files anew each time they are mounted.
bool XpKeepsFileNumbers(const XpString& path);
// False also for live systems, where a folder gets another number once something is written in it.
bool XpKeepsFolderNumbers(const XpString& path);
// Another text as soon as a file, or its content, may be another. On some volumes also when they are mounted
// again. Empty for what is missing.
XpString XpGetFileState(const XpString& path);
// Tells disks and memory cards from each other, as far as they can be told. Empty for what is missing.
XpString XpGetVolumeMark(const XpString& path);
// Tells a folder from those that other disks and memory cards bring to the same path, whatever happens in it.
// Some volumes can't tell. Empty for what is missing.
XpString XpGetFolderMark(const XpString& path);
// The same for what is remembered of a folder: where the volume can't tell, it is another one after each
// change in it.
XpString XpGetFolderIdentity(const XpString& path);
// The path of what a link points to, without any link in it; the path itself when there is nothing.
XpString XpFollowLinks(const XpString& path);
// The path itself, or the first one like "IMG(1).JPG" that no file has. A long title gives up its beginning,
// because its end is what tells pictures apart. Longer than XpLongestFileName when no name is short enough.
XpString XpFindFreePath(const XpString& wanted);
// Whether there can be a file or folder of this name. Memory cards refuse some: "18:30.JPG".
bool XpCanHoldName(const XpString& path);
// As the system numbers them (linux/magic.h); 0 for what is missing.
uint32_t XpGetVolumeType(const XpString& path);
// Whether the volume is one of a memory card, whose folders do not tell by their date that they changed.
bool XpIsFatVolume(const XpString& path);
bool XpIsOnSmbServer(const XpString& path);
// On a server that was opened in Plasma's file manager. There, the time of change is that when the server was
// last asked, which happens every 30 s. Until then, a file that was written has the date that it had before.
bool XpIsInPlasmasPlaces(const XpString& path);
// Whether a file may have got a name like "IMG(1).JPG" to make room for a new one, and kept it: on SMB
// servers, and on phones and servers that were opened in the desktop's file manager.
bool XpMayHaveMovedAside(const XpString& path);

XpResult XpMakeDirectory(const XpString& path);
// Creates all missing folders of an absolute path. XpErrFileExists says that there was nothing left to
// do: who only needs the folder asks XpIsDirectory.
XpResult XpMakeDirectories(const XpString& path);
// XpErrFileExists when there is an entry of that name.
XpResult XpCreateEmptyFile(const XpString& path);
