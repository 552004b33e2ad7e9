#pragma once

#include "XpString.h"

#include <cstdint>
#include <map>
#include <string>
#include <sys/stat.h>
#include <utility>

// What single users and groups may do with a file. Families and studios give such lists to the folders that
// they share. Empty where there is none, as on memory cards.
class AccessList
{
public:
    explicit AccessList(const XpString& path);
    // What a folder gives to a new item with these permissions. Where it does, the umask doesn't count, and
    // the folder's owner may do what the item's owner may.
    AccessList(const XpString& folder, mode_t permissions);

    bool IsEmpty() const { return m_rights.empty() && m_nfsPermissions == 0; }
    // Whether new items have others than their owner and group on a list that nobody sees. The permissions of
    // the group are then the most that any of them has.
    bool HidesNames() const { return m_hidesNames; }
    // For a file that takes the place of another, but has another owner or group: the former ones keep their
    // rights by name.
    void KeepOwner(const struct stat& former, const struct stat& now);
    // Sets the permissions, too. False when there is nothing to give. Then the file has no list any more,
    // either: a new one may have got it from its folder.
    bool GiveTo(int file) const;
    // For one that was just made, and for all that will be made there.
    void GiveToFolder(const XpString& path) const;

private:
    void Read(const XpString& path, const char* name);
    void AddOwner(const XpString& folder);
    void ReadOnNfs(const XpString& folder);
    std::string Store() const;

    std::map<std::pair<uint16_t, uint32_t>, mode_t> m_rights; // by kind and number, as the system wants them
    // On NFS 4, new items get the list of their folder from the server, and only lack these permissions.
    mode_t m_nfsPermissions = 0;
    bool m_hidesNames = false;
};
