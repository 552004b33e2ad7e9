#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <optional>
#include <set>
#include <stop_token>

// Tells which files of a folder are written, linked, named anew or removed, or get other rights, by whatever
// program. Files that are still being written don't count. Some volumes, as those of other computers, tell
// only what this one does.
//
// It also tells when the folder goes or comes, with its disk or a folder above it.
//
// For one thread at a time. The constructor asks the disk, and may hang with it.
class XpFolderWatch
{
public:
    struct Changes
    {
        std::set<XpString> names;   // what became of these is to be seen in the folder
        bool mustReadAgain = false; // or too much has happened: all is to be read again
    };

    explicit XpFolderWatch(const XpString& folder);

    // Waits for changes, and then until they pause, or a second. Nothing when the caller shall stop, or after
    // another folder. The caller may know the names of some already.
    std::optional<Changes> Wait(const std::stop_token& stop, const std::set<XpString>& known = {});

private:
    // Where a folder lies on its disk, which no other folder can do while it is watched. Zeros for none.
    using Identity = std::pair<uint64_t, uint64_t>;

    Identity GetIdentity() const;
    void WatchWay();
    void ReadEvents(Changes* changes, bool* isWayNew) const;

    const XpString m_folder;
    Descriptor m_events;
    const Descriptor m_volumeEvents;
    const Descriptor m_stopEvent;
    int m_filesWatch = -1; // all others are those of the folders above
    Identity m_identity;
};
