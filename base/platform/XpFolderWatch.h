#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <optional>
#include <set>
#include <stop_token>

// Tells which files of a folder are written, named anew or removed, by whatever program. Files that are still
// being written don't count. Some volumes, as those of other computers, tell only what this one does.
//
// For one thread. The constructor asks the disk, and may hang with it.
class XpFolderWatch
{
public:
    struct Changes
    {
        std::set<XpString> names;  // what became of these is to be seen in the folder
        bool isFolderLost = false; // it is gone, or too much has happened: all is to be read again
    };

    explicit XpFolderWatch(const XpString& folder);

    // Waits for changes, and then until they pause, or a second. Nothing when the caller shall stop, or when
    // the folder can't be watched.
    std::optional<Changes> Wait(const std::stop_token& stop);

private:
    void ReadEvents(Changes* changes);

    Descriptor m_events;
    const Descriptor m_stopEvent;
};
