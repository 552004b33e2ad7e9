#include "WrittenFile.h"

#include "Descriptor.h"
#include "FileError.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

// Asks the server for the size, because the system only remembers what was written, and not what the server
// took of it.
int64_t AskForSize(int folder, const XpString& path)
{
    struct statx status;
    return statx(folder, path, AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &status) == 0
               ? int64_t(status.stx_size)
               : -1;
}

// Whether the error only says that files can't be flushed on this volume. All other errors may mean that
// something got lost: EROFS comes from a disk that has failed meanwhile.
bool IsRefusal(int file, int error)
{
    constexpr std::array refusals = {EINVAL, ENOSYS, EOPNOTSUPP, ENOTTY, EISDIR, EPERM, EACCES};
    // Some volumes flush only files that are open for writing. For such a file, EBADF means that its server
    // has forgotten it.
    const bool isForReading = (fcntl(file, F_GETFL) & O_ACCMODE) == O_RDONLY;
    return std::ranges::find(refusals, error) != refusals.end() || (error == EBADF && isForReading);
}

// Flushes in parts, because a flush can't be interrupted, and the program can't end before it's done. For a
// whole file on a slow memory card, that may be many seconds after the user has cancelled.
bool FlushInParts(int file, const std::stop_token& cancel)
{
    constexpr off_t partLength = 1 << 20;
    constexpr unsigned writeAndWait =
        SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;
    struct stat status;
    if (fstat(file, &status) != 0)
        return false;
    for (off_t at = 0; at + partLength < status.st_size && !cancel.stop_requested(); at += partLength)
        if (sync_file_range(file, at, partLength, writeAndWait) != 0 && !IsRefusal(file, errno))
            return false;
    return !cancel.stop_requested() && FlushToDisk(file);
}

} // namespace

bool FlushToDisk(int file)
{
    return fsync(file) == 0 || IsRefusal(file, errno);
}

bool FlushUnlessStopped(int file, const std::stop_token& cancel)
{
    enum Answer
    {
        None,
        Flushed,
        NotFlushed,
    };
    const auto answer = std::make_shared<std::atomic<Answer>>(None);
    const auto give = [answer](bool isFlushed) {
        *answer = isFlushed ? Flushed : NotFlushed;
        answer->notify_one();
    };
    // A disk that hangs may keep this thread for ever. So it has a file of its own, and nobody waits for it.
    std::thread([=, own = std::make_unique<Descriptor>(fcntl(file, F_DUPFD_CLOEXEC, 0))] {
        give(FlushInParts(*own, cancel));
    }).detach();
    const std::stop_callback stop(cancel, [&] { give(false); });
    answer->wait(None);
    return *answer == Flushed;
}

int OpenWrittenFile(const XpString& path)
{
    int file = -1;
    // AskForSize answers once the server has the file, but opening it may still fail for a moment.
    for (int attempt = 0; attempt < 50 && AskForSize(AT_FDCWD, path) >= 0; ++attempt) {
        file = open(path, O_RDONLY | O_CLOEXEC);
        if (file >= 0 || errno != ENOENT)
            break;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return file;
}

XpResult CheckWrittenFile(const XpString& path, int64_t length)
{
    const Descriptor file(OpenWrittenFile(path));
    const int64_t found = file.IsOpen() ? AskForSize(file, "") : -1;
    if (found >= length)
        return XpOK;
    return found < 0 ? FileErrorResult(errno, XpErrFileDiskFull, XpErrFileWrite) : XpErrFileDiskFull;
}
