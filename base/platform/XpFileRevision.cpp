#include "XpFileRevision.h"

#include "XpFileQueries.h"
#include "XpPathText.h"

#include <mutex>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace {

std::mutex mutex;
std::vector<std::pair<XpString, XpString>> ownChanges; // in their order; guarded by the mutex

} // namespace

XpString XpGetFileRevision(const XpString& path)
{
    const std::optional<XpFileFacts> file = XpGetFileFacts(path);
    if (!file)
        return "";
    // Programs that write captions often give a file its old date back. The system's own time stays, but not
    // on memory cards: another one may have a file of the same size and date.
    const int64_t date = XpIsInPlasmasPlaces(path) ? 0 : file->written; // comes later than the change there
    XpString revision;
    revision.Format("%llx-%llx-%llx ", static_cast<unsigned long long>(file->size),
                    static_cast<unsigned long long>(date), static_cast<unsigned long long>(file->changed));
    return revision + XpGetFolderMark(XpGetDirectory(path));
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
    // Files of one size that are written in the same moment have the same revision. From there, each goes its
    // own way.
    std::set<XpString> reached{from};
    for (const auto& [before, after] : ownChanges)
        if (reached.contains(before))
            reached.insert(after);
    return reached.contains(to);
}
