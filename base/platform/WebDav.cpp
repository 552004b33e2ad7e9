#include "WebDav.h"

#include "WrittenFile.h"

#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

bool IsOnWebDav(const XpString& path)
{
    return path.Find("gvfs/dav") >= 0;
}

// The server copies the file itself. The desktop's own program asks it to; the system can't.
bool CopyOnServer(const XpString& source, const XpString& destination)
{
    const char* const arguments[] = {"gio", "copy", "--", source, destination, nullptr};
    pid_t process = 0;
    int status = -1;
    return posix_spawnp(&process, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) ==
               0 &&
           TEMP_FAILURE_RETRY(waitpid(process, &status, 0)) == process && status == 0;
}

} // namespace

bool RenameOnWebDav(const XpString& source, const XpString& destination, bool replaces)
{
    struct stat file;
    struct stat taken;
    if (!IsOnWebDav(source) || !IsOnWebDav(destination) || stat(source, &file) != 0 ||
        !S_ISREG(file.st_mode) || (!replaces && stat(destination, &taken) == 0) ||
        !CopyOnServer(source, destination))
        return false;
    // Only this shows the system that there is another file now.
    return CheckWrittenFile(destination, file.st_size) == XpOK && unlink(source) == 0;
}
