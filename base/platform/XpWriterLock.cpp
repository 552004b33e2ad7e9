#include "XpWriterLock.h"

#include "Descriptor.h"
#include "XpFileQueries.h"
#include "XpPathText.h"
#include "XpProcessLock.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

using std::chrono::steady_clock;

constexpr std::chrono::milliseconds nextTry(20);
constexpr std::chrono::seconds longestWait(3);
constexpr std::chrono::seconds nextCheck(1);
// Slow servers may need ten seconds, and so may disks that are busy with other files.
constexpr std::chrono::seconds longestWrite(30);

// Cloud clients usually don't synchronize files with such names.
XpString GetLockPath(const XpString& target)
{
    return XpJoinPath(XpGetDirectory(target), ".~lock." + XpGetFileName(target));
}

// Returns 0 or the error number: EEXIST while somebody else holds the lock.
int Create(const XpString& path)
{
    // Only for reading: memory cards take long to close a file that could be written.
    return Descriptor(open(path, O_RDONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600)).IsOpen() ? 0 : errno;
}

// The folder may come from anybody. In the place of the lock file, it may have a link to a file that changes
// all the time, and whoever followed that would never find the owner dead.
XpString GetState(const XpString& path)
{
    return XpIsLink(path) ? "" : XpGetFileState(path);
}

std::chrono::seconds GetTime(const XpString& path)
{
    struct stat status;
    return std::chrono::seconds(lstat(path, &status) == 0 ? status.st_mtime : 0);
}

} // namespace

XpWriterLock::XpWriterLock(const XpString& target, const XpProcessLock* programs)
    : m_path(GetLockPath(target))
{
    const XpString left = programs ? programs->ReadNote() : "";
    int error = Create(m_path);
    XpString owner;
    auto start = steady_clock::now();
    for (auto lastCheck = start; error == EEXIST; error = Create(m_path)) {
        std::this_thread::sleep_for(nextTry);
        const XpString state = GetState(m_path);
        const bool isLeft = !left.IsEmpty() && state == left;
        if (!(state == owner)) {
            owner = state;
            start = lastCheck = steady_clock::now();
        } else if (isLeft || steady_clock::now() - lastCheck > nextCheck) {
            // All who wait find out that the owner is dead. With this lock on the lock file, none of them
            // removes that of the next owner.
            const XpWriterLock removal(m_path);
            lastCheck = steady_clock::now();
            const auto age = GetTime(removal.m_path) - GetTime(m_path); // as the volume's clock tells
            const bool isDead = isLeft || age > longestWrite || lastCheck - start > longestWrite;
            if (isDead && GetState(m_path) == owner && unlink(m_path) != 0 && errno != ENOENT)
                return;
        }
    }
    m_isHeld = error == 0;
    if (m_isHeld && programs)
        programs->LeaveNote(XpGetFileState(m_path));
}

XpWriterLock::~XpWriterLock()
{
    if (m_isHeld)
        (void)unlink(m_path);
}

bool XpIsBeingWritten(const XpString& path)
{
    struct stat status;
    return lstat(GetLockPath(path), &status) == 0;
}

bool XpAwaitLatest(const XpString& path)
{
    if (!XpIsOnSmbServer(path)) {
        // On servers that were opened in the file manager, the system remembers for a second how long the
        // file was, and would read no more than that. This makes it ask again.
        struct statx status;
        (void)statx(AT_FDCWD, path, AT_STATX_FORCE_SYNC, STATX_SIZE, &status);
        return true;
    }
    // The system keeps files of SMB servers open for a second after they were closed. Whoever opens one in
    // that time gets what it was before another computer replaced it, or the error EINVAL. Nobody else opens
    // files with these flags, so the system doesn't reuse such a file here. A file that was locked is really
    // closed at once.
    for (const auto start = steady_clock::now(); steady_clock::now() - start < longestWait;) {
        const Descriptor file(open(path, O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
        struct flock whole = {.l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
        if (file.IsOpen())
            (void)fcntl(file, F_SETLK, &whole);
        if (file.IsOpen() || errno != EINVAL)
            return true;
        std::this_thread::sleep_for(nextTry);
    }
    return false;
}
