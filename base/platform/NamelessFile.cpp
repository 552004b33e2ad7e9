#include "NamelessFile.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

int OpenNamelessFile(const XpString& folder)
{
    return open(folder.IsEmpty() ? "." : folder.c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0600);
}

XpString GetNamelessPath(int file)
{
    XpString path;
    path.Format("/proc/self/fd/%d", file);
    return path;
}

int NameFile(const XpString& namelessPath, const XpString& path)
{
    return linkat(AT_FDCWD, namelessPath, AT_FDCWD, path, AT_SYMLINK_FOLLOW) == 0 ? 0 : errno;
}
