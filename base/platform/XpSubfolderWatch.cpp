#include "XpSubfolderWatch.h"

#include <array>
#include <sys/inotify.h>
#include <unistd.h>

XpSubfolderWatch::XpSubfolderWatch() : m_events(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)) {}

bool XpSubfolderWatch::Add(const XpString& folder)
{
    constexpr uint32_t changes = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_ONLYDIR;
    const int watch = inotify_add_watch(m_events, folder, changes);
    if (watch < 0)
        return false; // the folder has gone, or there are no more watches
    const std::lock_guard lock(m_mutex);
    return m_folders[watch].insert(folder).second;
}

void XpSubfolderWatch::KeepOnly(const std::set<XpString>& folders)
{
    const std::lock_guard lock(m_mutex);
    for (auto& [watch, paths] : m_folders) {
        std::erase_if(paths, [&](const XpString& path) { return !folders.contains(path); });
        if (paths.empty())
            inotify_rm_watch(m_events, watch); // the event that follows removes it from m_folders
    }
}

std::set<XpString> XpSubfolderWatch::TakeChangedFolders()
{
    std::set<XpString> changed;
    alignas(inotify_event) std::array<char, 16384> buffer;
    const std::lock_guard lock(m_mutex);
    for (ssize_t size = 0; (size = read(m_events, buffer.data(), buffer.size())) > 0;) {
        for (ssize_t place = 0; place < size;) {
            const auto& event = *reinterpret_cast<const inotify_event*>(buffer.data() + place);
            place += ssize_t(sizeof event + event.len);
            const auto folder = m_folders.find(event.wd);
            if (folder == m_folders.end())
                continue;
            if (event.mask & IN_ISDIR)
                changed.insert(folder->second.begin(), folder->second.end());
            if (event.mask & IN_IGNORED) // it is gone
                m_folders.erase(folder);
        }
    }
    return changed;
}
