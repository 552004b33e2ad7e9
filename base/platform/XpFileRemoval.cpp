#include "XpFileRemoval.h"

#include "Descriptor.h"
#include "DesktopVolume.h"
#include "FileError.h"
#include "FolderList.h"
#include "NamelessFile.h"
#include "Trash.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

namespace {

XpResult FolderRemovalResult(int errorNumber)
{
    switch (errorNumber) {
    case EACCES:
    case EROFS:
        return XpErrFileAccessDenied;
    case ENOTEMPTY:
        return XpErrFileDirNotEmpty;
    default:
        return XpErrFileDeleteFailed;
    }
}

XpResult FileRemovalResult(int errorNumber)
{
    return errorNumber == ENOENT ? XpErrFileNotFound : XpErrFileDeleteFailed;
}

// Each level is opened from the one above and never through a link, so that nobody can lead the removal
// elsewhere by exchanging a folder for a link meanwhile.
XpResult RemoveTree(int parent, const char* name)
{
    const Descriptor folder(openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    const auto entries = folder.IsOpen() ? ListFolder(folder) : std::nullopt;
    if (!entries)
        return XpErrNoMemory;
    for (const FolderEntry& entry : *entries) {
        XpResult result = XpOK;
        if (entry.isFolder)
            result = RemoveTree(folder, entry.name);
        else if (unlinkat(folder, entry.name, 0) != 0)
            result = FileRemovalResult(errno);
        if (result != XpOK)
            return result;
    }
    return unlinkat(parent, name, AT_REMOVEDIR) == 0 ? XpOK : FolderRemovalResult(errno);
}

} // namespace

XpResult XpUnlink(const XpString& path)
{
    return unlink(path) == 0 ? XpOK : FileRemovalResult(errno);
}

XpResult XpMoveToTrash(const XpString& path)
{
    return MoveToTrash(path) ? XpOK : XpErrFileDeleteFailed;
}

bool XpHasTrash(const XpString& folder)
{
    return HasTrash(folder);
}

XpResult XpDeleteFile(const XpString& path, bool toTrash)
{
    return toTrash ? XpMoveToTrash(path) : XpUnlink(path);
}

XpResult XpRemoveFile(const XpString& path, bool toTrash, bool)
{
    return XpDeleteFile(path, toTrash);
}

XpResult XpRemoveFiles(const std::vector<XpString>& paths, bool toTrash)
{
    for (const XpString& path : paths)
        if (const XpResult result = XpDeleteFile(path, toTrash); result != XpOK)
            return result;
    return XpOK;
}

XpResult XpRemoveEmptyDirectory(const XpString& path)
{
    return rmdir(path) == 0 ? XpOK : FolderRemovalResult(errno);
}

XpResult XpRemoveDirectory(const XpString& path, bool recursive)
{
    if (!recursive)
        return XpRemoveEmptyDirectory(path);
    XpString entry = path; // with a "/" at its end, a link would be followed after all
    while (entry.GetLength() > 1 && entry.GetView().ends_with('/'))
        XpRemoveTrailingSlash(entry);
    if (XpIsDirectory(entry) && unlink(entry) == 0)
        return XpOK; // it was a link
    return RemoveTree(AT_FDCWD, entry);
}

bool XpCanUpdateFile(const XpString& path)
{
    return XpIsFileReadable(path) && !XpIsPathReadOnly(path) && XpIsFileWritable(path);
}

XpResult XpFindFolderRefusal(const XpString& folder)
{
    if (!XpIsDirectory(folder))
        return XpErrFilePathNotFound;
    // A file without a name leaves the folder's date alone, by which the browser knows of changes.
    if (Descriptor(OpenNamelessFile(folder)).IsOpen())
        return XpOK;
    XpString name;
    for (uint32_t number = 0; number < UINT32_MAX; ++number) {
        name.Format(".%08x.tmp", number);
        const XpString probe = XpJoinPath(folder, name);
        const XpResult result = XpCreateEmptyFile(probe);
        const int error = errno;
        if (result == XpOK)
            (void)XpUnlink(probe);
        if (result == XpOK || (result == XpErrFileExists && XpCanUpdateFile(probe)))
            return XpOK;
        if (result != XpErrFileExists)
            return error == EPERM ? XpErrFileAccessDenied
                                  : FileErrorResult(error, XpErrFilePathNotFound, XpErrFile);
    }
    return XpErrFileExists;
}

bool XpIsDirectoryWritable(const XpString& folder)
{
    return XpFindFolderRefusal(folder) == XpOK;
}

bool XpIsDirectoryProtected(const XpString& folder)
{
    return XpFindFolderRefusal(folder) == XpErrFileAccessDenied;
}

bool XpIsFileWritable(const XpString& path)
{
    if (!XpIsFile(path))
        return XpIsDirectoryWritable(XpGetDirectory(path));
    if (IsOnCamera(path) || XpIsPipeOrDevice(path)) // opening a pipe may never end
        return access(path, W_OK) == 0;
    // On a WebDAV server, no file can be opened to append to it (EOPNOTSUPP), and only the server knows
    // whether it's protected.
    return Descriptor(open(path, O_WRONLY | O_APPEND | O_CLOEXEC)).IsOpen() || errno == EOPNOTSUPP;
}
