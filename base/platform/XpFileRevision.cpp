#include "XpFileRevision.h"

#include "XpFileQueries.h"
#include "XpPathText.h"

#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <utility>
#include <vector>

namespace {

std::mutex mutex;
std::vector<std::pair<XpString, XpString>> ownChanges; // in their order; guarded by the mutex

} // namespace

XpString XpGetFileRevision(const XpString& path)
{
    struct statx status;
    if (statx(AT_FDCWD, path, 0, STATX_SIZE | STATX_MTIME | STATX_CTIME, &status) != 0)
        return "";
    // Programs that write captions often give a file its old date back. The system's own time stays, but not
    // on memory cards: another one may have a file of the same size and date.
    XpString revision;
    revision.Format("%llx-%llx.%x-%llx.%x ", static_cast<unsigned long long>(status.stx_size),
                    static_cast<unsigned long long>(status.stx_mtime.tv_sec), status.stx_mtime.tv_nsec,
                    static_cast<unsigned long long>(status.stx_ctime.tv_sec), status.stx_ctime.tv_nsec);
    return revision + XpGetFolderMark(XpGetDirectory(path));
}

XpOwnChange::XpOwnChange(const XpString& path) : m_path(path), m_before(XpGetFileRevision(path)) {}

void XpOwnChange::Note()
{
    const XpString now = XpGetFileRevision(m_path);
    const std::lock_guard lock(mutex);
    ownChanges.emplace_back(std::exchange(m_before, now), now);
}

bool XpIsOwnChange(const XpString& from, const XpString& to)
{
    const std::lock_guard lock(mutex);
    // Files of one size that are written in the same moment have the same revision. From there, each goes its
    // own way.
    std::set<XpString> reached{from};
    for (const auto& [before, after] : ownChanges)
        if (reached.contains(before))
            reached.insert(after);
    return reached.contains(to);
}
