#include "XpFolderWatch.h"

#include <array>
#include <chrono>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto silence = std::chrono::milliseconds(200);
constexpr auto longestWait = std::chrono::seconds(1);

constexpr uint32_t ofFiles = IN_CLOSE_WRITE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE;
constexpr uint32_t ofFolder = IN_DELETE_SELF | IN_MOVE_SELF;

} // namespace

XpFolderWatch::XpFolderWatch(const XpString& folder)
    : m_events(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)), m_stopEvent(eventfd(0, EFD_CLOEXEC))
{
    if (inotify_add_watch(m_events, folder, ofFiles | ofFolder | IN_ONLYDIR) < 0)
        (void)m_events.Close();
}

std::optional<XpFolderWatch::Changes> XpFolderWatch::Wait(const std::stop_token& stop)
{
    const std::stop_callback wake(stop, [this] { (void)eventfd_write(m_stopEvent, 1); });
    Changes changes;
    std::optional<Clock::time_point> end;
    while (m_events.IsOpen() && !stop.stop_requested()) {
        std::array<pollfd, 2> sources{{{m_events, POLLIN, 0}, {m_stopEvent, POLLIN, 0}}};
        const int patience = end ? int(std::chrono::milliseconds(silence).count()) : -1;
        const int count = poll(sources.data(), sources.size(), patience);
        if (sources[0].revents)
            ReadEvents(&changes);
        if (changes.isFolderLost || (end && (count == 0 || Clock::now() >= *end)))
            return changes;
        if (!end && !changes.names.empty())
            end = Clock::now() + longestWait;
    }
    return {};
}

void XpFolderWatch::ReadEvents(Changes* changes)
{
    alignas(inotify_event) std::array<char, 16384> buffer;
    const ssize_t size = read(m_events, buffer.data(), buffer.size());
    for (ssize_t place = 0; place < size;) {
        const auto& event = *reinterpret_cast<const inotify_event*>(buffer.data() + place);
        place += ssize_t(sizeof event + event.len);
        if (event.mask & ofFiles)
            changes->names.insert(XpString(event.name));
        else
            changes->isFolderLost = true;
    }
    if (changes->isFolderLost)
        (void)m_events.Close();
}
