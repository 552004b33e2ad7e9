#include "XpProcessLock.h"

#include "XpStandardFolders.h"
#include "XpTextFile.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A folder of this user alone: no other can hold the lock. Empty when there is none. After a change of
// user the variable may still name a folder of the user before, or one that is gone.
XpString GetRunTimeFolder()
{
    const char* runTime = std::getenv("XDG_RUNTIME_DIR");
    struct stat status;
    if (runTime && *runTime == '/' && stat(runTime, &status) == 0 && status.st_uid == geteuid())
        return runTime;
    return XpGetSpecialFolder(XpSpecialFolderTemporary, true);
}

// Whether others still find the locked file at its path. Someone may have tidied the folder, and then the
// lock doesn't count.
bool IsFound(int descriptor, const char* path)
{
    struct stat held, found;
    return fstat(descriptor, &held) == 0 && stat(path, &found) == 0 && held.st_ino == found.st_ino &&
           held.st_dev == found.st_dev;
}

} // namespace

XpResult XpProcessLock::Lock(bool wait)
{
    const XpString folder = m_folder.IsEmpty() ? GetRunTimeFolder() : m_folder;
    if (folder.IsEmpty())
        return XpErrSyncSemaphoreGone;
    const XpString path = folder + "/luvara-" + m_name + ".lock";
    for (;;) {
        // Programs that tidy the folder leave files with the sticky bit, however old they are.
        const int descriptor = open(path, O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600 | S_ISVTX);
        if (descriptor < 0)
            return XpErrSyncSemaphoreGone;
        if (TEMP_FAILURE_RETRY(flock(descriptor, wait ? LOCK_EX : LOCK_EX | LOCK_NB)) != 0) {
            const bool busy = errno == EWOULDBLOCK;
            close(descriptor);
            return busy ? XpErrSyncBusy : XpErrSync;
        }
        if (IsFound(descriptor, path)) {
            m_descriptor = descriptor;
            m_path = path;
            return XpOK;
        }
        close(descriptor);
    }
}

void XpProcessLock::Unlock()
{
    if (m_descriptor < 0)
        return;
    if (IsFound(m_descriptor, m_path))
        (void)unlink(m_path); // who waits for it makes a new one
    close(m_descriptor);
    m_descriptor = -1;
}

void XpProcessLock::LeaveNote(const XpString& note) const
{
    (void)dprintf(m_descriptor, "%s\n", note.c_str());
}

XpString XpProcessLock::ReadNote() const
{
    constexpr int64_t longest = 1000;
    const std::string text = m_descriptor < 0 ? "" : XpReadTextFile(m_path, longest);
    return XpString(std::string_view(text).substr(0, text.find('\n')));
}
