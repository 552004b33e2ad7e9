#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <map>
#include <mutex>
#include <set>

// Tells in which of many folders other folders are made, removed or renamed, by whatever program. Some
// volumes, such as network shares, only tell what this computer does.
//
// Any thread may call the methods.
class XpSubfolderWatch
{
public:
    XpSubfolderWatch();

    // Returns true when the folder is watched only from now on, so that earlier changes went unseen. Asks the
    // disk, and may hang with it.
    bool Add(const XpString& folder);
    // Stops watching all others. All programs of a user share a limited number of watches.
    void KeepOnly(const std::set<XpString>& folders);
    // poll reports input on it as soon as there are changes.
    int GetDescriptor() const { return m_events; }
    // Returns the folders that have changed since the last call, perhaps none. Never waits.
    std::set<XpString> TakeChangedFolders();

private:
    const Descriptor m_events;
    std::mutex m_mutex;                          // guards the next one
    std::map<int, std::set<XpString>> m_folders; // by watch; several where links lead to one folder
};
