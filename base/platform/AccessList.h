#pragma once

#include "XpString.h"

#include <cstdint>
#include <map>
#include <string>
#include <sys/stat.h>
#include <utility>

// An access control list: what single users and groups may do with a file or folder. Families and studios use
// such lists for the folders that they share. It's empty for files that have none, as on memory cards.
class AccessList
{
public:
    explicit AccessList(const XpString& path);
    // The list that `folder` hands on to a new file or folder with these permissions. The umask doesn't count
    // then. The owner of `folder` gets the rights of the item's owner, as far as the group's permissions
    // allow.
    AccessList(const XpString& folder, mode_t permissions);

    bool IsEmpty() const { return m_rights.empty() && m_nfsPermissions == 0; }
    // Whether an NFS server gives new items a list that names more than their owner and group. The
    // permissions of the group are then the most that any of these has.
    bool HidesNames() const { return m_hidesNames; }
    // For a file (`now`) that replaces another one (`former`). Where it has another owner or group, the
    // former ones keep their rights as entries of the list.
    void KeepOwner(const struct stat& former, const struct stat& now);
    // Gives the list, and with it the permissions, to an open file. An empty list gives nothing and returns
    // false, but takes away the list that a new file may have got from its folder.
    bool GiveTo(int file) const;
    // Gives the list to a new folder, and to all that will be made in it.
    void GiveToFolder(const XpString& path) const;

private:
    void Read(const XpString& path, const char* name);
    void AddOwner(const XpString& folder);
    void ReadOnNfs(const XpString& folder);
    std::string Store() const;

    std::map<std::pair<uint16_t, uint32_t>, mode_t> m_rights; // by kind and ID, in the system's order
    // The permissions to set for a new item on an NFS 4 server, which gives it the folder's list by itself.
    mode_t m_nfsPermissions = 0;
    bool m_hidesNames = false;
};
