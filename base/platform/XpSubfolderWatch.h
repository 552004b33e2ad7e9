#pragma once

#include "Descriptor.h"
#include "XpString.h"

#include <map>
#include <mutex>
#include <set>

// Tells in which of many folders others are made, removed or named anew, by whatever program. Some volumes,
// as those of other computers, tell only what this one does.
//
// Any thread may call the methods.
class XpSubfolderWatch
{
public:
    XpSubfolderWatch();

    // True when it was not watched before: until now its changes went unseen. Asks the disk, and may hang
    // with it.
    bool Add(const XpString& folder);
    // Leaves all others. There are only so many watches for all programs of a user.
    void KeepOnly(const std::set<XpString>& folders);
    // poll reports input on it as soon as there are changes.
    int GetDescriptor() const { return m_events; }
    // Since the last call, which may be none. Never waits.
    std::set<XpString> TakeChangedFolders();

private:
    const Descriptor m_events;
    std::mutex m_mutex;                          // guards the next one
    std::map<int, std::set<XpString>> m_folders; // several where links lead to the same one
};
