#include "XpFolderWatch.h"

#include "XpPathText.h"
#include "XpVolumes.h"

#include <array>
#include <chrono>
#include <poll.h>
#include <string>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <sys/stat.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto silence = std::chrono::milliseconds(200);
constexpr auto longestWait = std::chrono::seconds(1);

constexpr uint32_t ofFiles = IN_CREATE | IN_CLOSE_WRITE | IN_ATTRIB | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE;
constexpr uint32_t ofFolder = IN_DELETE_SELF | IN_MOVE_SELF;
constexpr uint32_t ofWay = IN_CREATE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE;

// Whether a new entry is a link to a file that was there before. Unlike other new files, it's complete at
// once.
bool IsNewLink(const XpString& path)
{
    struct stat status;
    return lstat(path, &status) == 0 && (S_ISLNK(status.st_mode) || status.st_nlink > 1);
}

} // namespace

XpFolderWatch::XpFolderWatch(const XpString& folder)
    : m_folder(folder), m_events(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)),
      m_volumeEvents(XpOpenVolumeEvents()), m_stopEvent(eventfd(0, EFD_CLOEXEC))
{
    WatchWay();
    m_filesWatch = inotify_add_watch(m_events, folder, ofFiles | ofFolder | IN_ONLYDIR);
    m_identity = GetIdentity();
}

XpFolderWatch::Identity XpFolderWatch::GetIdentity() const
{
    struct stat status;
    return stat(m_folder, &status) == 0 ? Identity(status.st_dev, status.st_ino) : Identity();
}

// Watches the folders above this one, as far as they exist. The outermost comes first, so that nothing is
// missed that is made inside meanwhile.
void XpFolderWatch::WatchWay()
{
    const std::string path = m_folder.c_str();
    for (size_t slash = path.find('/'); slash < path.size() - 1; slash = path.find('/', slash + 1))
        (void)inotify_add_watch(m_events, path.substr(0, slash + 1).c_str(), ofWay | IN_ONLYDIR);
}

std::optional<XpFolderWatch::Changes> XpFolderWatch::Wait(const std::stop_token& stop,
                                                          const std::set<XpString>& known)
{
    const std::stop_callback wake(stop, [this] { (void)eventfd_write(m_stopEvent, 1); });
    Changes changes{.names = known};
    std::optional<Clock::time_point> end;
    while ((m_events.IsOpen() || !known.empty()) && !stop.stop_requested()) {
        if (!end && !changes.names.empty())
            end = Clock::now() + longestWait;
        std::array<pollfd, 3> sources{
            {{m_events, POLLIN, 0}, {m_volumeEvents, POLLPRI, 0}, {m_stopEvent, POLLIN, 0}}};
        const int patience = end ? int(std::chrono::milliseconds(silence).count()) : -1;
        const int count = poll(sources.data(), sources.size(), patience);
        bool isWayNew = sources[1].revents;
        if (sources[0].revents)
            ReadEvents(&changes, &isWayNew);
        if (isWayNew) {
            WatchWay();
            changes.mustReadAgain |= GetIdentity() != m_identity;
        }
        if (changes.mustReadAgain)
            (void)m_events.Close();
        if (changes.mustReadAgain || (end && (count == 0 || Clock::now() >= *end)))
            return changes;
    }
    return {};
}

void XpFolderWatch::ReadEvents(Changes* changes, bool* isWayNew) const
{
    alignas(inotify_event) std::array<char, 16384> buffer;
    const ssize_t size = read(m_events, buffer.data(), buffer.size());
    for (ssize_t place = 0; place < size;) {
        const auto& event = *reinterpret_cast<const inotify_event*>(buffer.data() + place);
        place += ssize_t(sizeof event + event.len);
        if (event.mask & IN_Q_OVERFLOW)
            changes->mustReadAgain = true;
        else if (event.wd != m_filesWatch)
            *isWayNew = true;
        else if (!(event.mask & ofFiles))
            changes->mustReadAgain = true;
        else if (event.len > 0 && (!(event.mask & IN_CREATE) || IsNewLink(XpJoinPath(m_folder, event.name))))
            changes->names.insert(XpString(event.name)); // events without a name concern the folder itself
    }
}
