#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <optional>
#include <set>
#include <stop_token>

// Tells which files of a folder are written, linked, renamed or removed, or get other permissions, by
// whatever program. Files that are still being written don't count. Some volumes, such as network shares,
// only tell what this computer does.
//
// It also tells when the folder goes or comes, with its disk or a folder above it.
//
// For one thread at a time. The constructor and Wait ask the disk, and may hang with it.
class XpFolderWatch
{
public:
    struct Changes
    {
        std::set<XpString> names;   // of changed files; the folder shows what became of them
        bool mustReadAgain = false; // the folder is another one or has changed too much: read all of it again
    };

    explicit XpFolderWatch(const XpString& folder);

    // Waits for changes, and then until they pause, but not much longer than a second. Returns nothing when a
    // stop is requested, or when an earlier call has set `mustReadAgain`: that ends the watch. `known` are
    // names that the caller already knows to have changed. They are returned even after the end of the watch.
    std::optional<Changes> Wait(const std::stop_token& stop, const std::set<XpString>& known = {});

private:
    // The numbers of a folder's disk and of the folder on it. No other folder can get them while this one is
    // watched. Zeros when there is none.
    using Identity = std::pair<uint64_t, uint64_t>;

    Identity GetIdentity() const;
    void WatchWay();
    void ReadEvents(Changes* changes, bool* isWayNew) const;

    const XpString m_folder;
    Descriptor m_events;
    const Descriptor m_volumeEvents;
    const Descriptor m_stopEvent;
    int m_filesWatch = -1; // the watch of the folder itself; all others are for the folders above it
    Identity m_identity;
};
