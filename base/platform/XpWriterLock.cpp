#include "XpWriterLock.h"

#include "Descriptor.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <linux/magic.h>
#include <optional>
#include <thread>
#include <unistd.h>

namespace {

using std::chrono::steady_clock;

constexpr std::chrono::milliseconds nextTry(20);
constexpr std::chrono::seconds leastPatience(3);
constexpr std::chrono::seconds mostPatience(10);

// 0, or the error number: EEXIST while somebody else has it.
int Create(const XpString& path)
{
    // Only for reading: memory cards take long to close a file that could be written.
    return Descriptor(open(path, O_RDONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600)).IsOpen() ? 0 : errno;
}

} // namespace

// Clouds leave files with such names alone.
XpWriterLock::XpWriterLock(const XpString& target)
    : m_path(XpJoinPath(XpGetDirectory(target), ".~lock." + XpGetFileName(target)))
{
    auto start = steady_clock::now();
    int error = Create(m_path);
    // On a slow server, its owner needs some forty times as long.
    const auto patience =
        std::clamp<steady_clock::duration>(40 * (steady_clock::now() - start), leastPatience, mostPatience);
    for (std::optional<XpString> former; error == EEXIST; error = Create(m_path)) {
        std::this_thread::sleep_for(nextTry);
        if (steady_clock::now() - start < patience)
            continue;
        const XpString state = XpGetFileState(m_path);
        if (former == state && state.IsEmpty()) {
            (void)unlink(m_path); // a link to nowhere
            return;
        }
        if (former == state) {
            // Its owner is dead, as all who wait find out. None must remove the lock of the next one.
            const XpWriterLock removal(m_path);
            if (XpGetFileState(m_path) == state && unlink(m_path) != 0)
                return;
        }
        former = state;
        start = steady_clock::now();
    }
    m_isHeld = error == 0;
}

XpWriterLock::~XpWriterLock()
{
    if (m_isHeld)
        (void)unlink(m_path);
}

// The system keeps files of SMB servers open for a second after they were closed. Whoever opens one in that
// time gets what it was before another computer replaced it, or hears that this can't be done. Once a file
// was locked, it is really closed.
bool XpAwaitLatest(const XpString& path)
{
    const uint32_t type = XpGetVolumeType(path);
    if (type != SMB2_SUPER_MAGIC && type != CIFS_SUPER_MAGIC)
        return true;
    for (const auto start = steady_clock::now(); steady_clock::now() - start < leastPatience;) {
        const Descriptor file(open(path, O_RDONLY | O_NOFOLLOW | O_CLOEXEC)); // as nobody else does
        struct flock whole = {.l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
        if (file.IsOpen())
            (void)fcntl(file, F_SETLK, &whole);
        if (file.IsOpen() || errno != EINVAL)
            return true;
        std::this_thread::sleep_for(nextTry);
    }
    return false;
}
