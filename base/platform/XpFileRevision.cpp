#include "XpFileRevision.h"

#include "XpFileQueries.h"
#include "XpPathText.h"

#include <fcntl.h>
#include <map>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <utility>
#include <vector>

namespace {

std::mutex mutex;
// The revisions before and after each change, the oldest change first. Guarded by the mutex.
std::vector<std::pair<XpString, XpString>> ownChanges;

struct OwnFile
{
    int64_t dateBefore = 0;    // in seconds
    statx_timestamp written{}; // by this computer's clock
};
std::map<XpString, OwnFile> ownFiles; // in Plasma's places, by path; guarded by the mutex

// Returns when a file in Plasma's places was last changed, which only its date tells. After this program has
// written the file, its old date and the new one both count as the time of that writing: the new one comes
// late, and would pass for a change by others.
statx_timestamp FindChangeInPlasmasPlaces(const XpString& path, const statx_timestamp& date)
{
    constexpr int64_t leeway = 10; // for the server's clock
    const std::lock_guard lock(mutex);
    const auto own = ownFiles.find(path);
    const bool isOwn = own != ownFiles.end() && date.tv_sec >= own->second.dateBefore &&
                       date.tv_sec <= own->second.written.tv_sec + leeway;
    return isOwn ? own->second.written : date;
}

} // namespace

XpString XpGetFileRevision(const XpString& path)
{
    struct statx status;
    if (statx(AT_FDCWD, path, 0, STATX_SIZE | STATX_MTIME | STATX_CTIME, &status) != 0)
        return "";
    if (XpIsInPlasmasPlaces(path))
        status.stx_mtime = status.stx_ctime = FindChangeInPlasmasPlaces(path, status.stx_mtime);
    // Programs that write captions often give a file its old date back, but not the system's own time of
    // change. Memory cards don't keep that, and another one may have a file of the same size and date: so the
    // folder's mark counts, too.
    XpString revision;
    revision.Format("%llx-%llx.%x-%llx.%x ", static_cast<unsigned long long>(status.stx_size),
                    static_cast<unsigned long long>(status.stx_mtime.tv_sec), status.stx_mtime.tv_nsec,
                    static_cast<unsigned long long>(status.stx_ctime.tv_sec), status.stx_ctime.tv_nsec);
    return revision + XpGetFolderMark(XpGetDirectory(path));
}

void XpNoteWrittenFile(const XpString& path)
{
    struct stat status;
    timespec now;
    if (!XpIsInPlasmasPlaces(path) || stat(path, &status) != 0 || clock_gettime(CLOCK_REALTIME, &now) != 0)
        return;
    const std::lock_guard lock(mutex);
    ownFiles[path] = {status.st_mtim.tv_sec, {now.tv_sec, uint32_t(now.tv_nsec), {}}};
}

bool XpIsWrittenSince(const XpString& path, time_t time)
{
    const std::lock_guard lock(mutex);
    const auto own = ownFiles.find(path);
    return own != ownFiles.end() && own->second.written.tv_sec >= time;
}

XpOwnChange::XpOwnChange(const XpString& path) : m_path(path), m_before(XpGetFileRevision(path)) {}

void XpOwnChange::Note()
{
    XpNoteWrittenFile(m_path);
    const XpString now = XpGetFileRevision(m_path);
    const std::lock_guard lock(mutex);
    ownChanges.emplace_back(std::exchange(m_before, now), now);
}

bool XpIsOwnChange(const XpString& from, const XpString& to)
{
    const std::lock_guard lock(mutex);
    // Files of one size that are written in the same moment have the same revision, so several changes may
    // begin with one revision.
    std::set<XpString> reached{from};
    for (const auto& [before, after] : ownChanges)
        if (reached.contains(before))
            reached.insert(after);
    return reached.contains(to);
}
