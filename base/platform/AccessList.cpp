#include "AccessList.h"

#include "XpPathText.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <endian.h>
#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <string>
#include <string_view>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr const char* listOfFile = "system.posix_acl_access";
constexpr const char* listForNewItems = "system.posix_acl_default";

constexpr uid_t nobody = 65534; // in a sandbox, also every user that it doesn't know: no list can name these

constexpr std::pair owner(uint16_t(ACL_USER_OBJ), uint32_t(ACL_UNDEFINED_ID));
constexpr std::pair group(uint16_t(ACL_GROUP_OBJ), uint32_t(ACL_UNDEFINED_ID));
constexpr std::pair mask(uint16_t(ACL_MASK), uint32_t(ACL_UNDEFINED_ID));
constexpr std::pair others(uint16_t(ACL_OTHER), uint32_t(ACL_UNDEFINED_ID));

} // namespace

AccessList::AccessList(const XpString& path)
{
    Read(path, listOfFile);
}

AccessList::AccessList(const XpString& folder, mode_t permissions)
{
    Read(XpJoinPath(folder, "."), listForNewItems);
    AddOwner(XpJoinPath(folder, "."));
    const auto& shared = m_rights.contains(mask) ? mask : group;
    for (auto& [who, rights] : m_rights)
        if (who == owner)
            rights &= permissions >> 6;
        else if (who == shared)
            rights &= permissions >> 3;
        else if (who == others)
            rights &= permissions;
    if (IsEmpty())
        ReadOnNfs(XpJoinPath(folder, "."));
    m_nfsPermissions &= permissions;
}

void AccessList::Read(const XpString& path, const char* name)
{
    std::array<char, XATTR_SIZE_MAX> value;
    const ssize_t size = getxattr(path, name, value.data(), value.size());
    posix_acl_xattr_entry entry;
    for (size_t at = sizeof(posix_acl_xattr_header); ssize_t(at + sizeof(entry)) <= size;
         at += sizeof(entry)) {
        std::memcpy(&entry, &value[at], sizeof(entry));
        m_rights[{entry.e_tag, entry.e_id}] = entry.e_perm;
    }
}

// Adds the owner of the folder, because the list for new items often names only the people with whom they
// share it. Root needs no entry.
void AccessList::AddOwner(const XpString& folder)
{
    struct stat status;
    if (m_rights.empty() || stat(folder, &status) != 0 || status.st_uid == geteuid() || status.st_uid == 0 ||
        status.st_uid == nobody || m_rights.contains({ACL_USER, status.st_uid}))
        return;
    // The mask limits every entry but those of the item's owner and of all others. Before it's widened for
    // the folder's owner, the rest is cut down to the old mask, so that nobody else gains by that.
    const mode_t most = m_rights.try_emplace(mask, m_rights[group]).first->second;
    for (auto& [who, rights] : m_rights)
        if (who != owner && who != others)
            rights &= most;
    m_rights[mask] |= m_rights[owner];
    m_rights[{ACL_USER, status.st_uid}] = m_rights[owner];
}

// Each entry of an NFS 4 list has four big-endian numbers of 32 bits, and a name that is padded to a multiple
// of 4 bytes.
void AccessList::ReadOnNfs(const XpString& folder)
{
    constexpr uint32_t forNewItems = 8, mayRead = 1, mayWrite = 2, mayExecute = 0x20;
    std::array<char, XATTR_SIZE_MAX> value;
    const ssize_t size = getxattr(folder, "system.nfs4_acl", value.data(), value.size());
    const std::string_view list(value.data(), size_t(std::max<ssize_t>(size, 0)));
    std::array<uint32_t, 4> entry;
    for (size_t at = 4; at + sizeof(entry) <= list.size(); at += sizeof(entry) + (entry[3] + 3) / 4 * 4) {
        std::memcpy(&entry, &list[at], sizeof(entry));
        for (uint32_t& number : entry)
            number = be32toh(number);
        const auto [isDenial, flags, allowed, length] = entry;
        if (isDenial || !(flags & forNewItems))
            continue;
        const std::string_view name = list.substr(at + sizeof(entry), length);
        const int place = name == "OWNER@" ? 6 : name == "EVERYONE@" ? 0 : 3;
        const int rights =
            (allowed & mayRead ? 4 : 0) | (allowed & mayWrite ? 2 : 0) | (allowed & mayExecute ? 1 : 0);
        m_nfsPermissions |= mode_t(rights << place);
        m_hidesNames |= place == 3 && name != "GROUP@";
    }
}

void AccessList::KeepOwner(const struct stat& former, const struct stat& now)
{
    if (IsEmpty())
        return;
    if (now.st_uid != former.st_uid)
        m_rights[{ACL_USER, former.st_uid}] = m_rights[owner];
    if (now.st_gid == former.st_gid)
        return;
    // The new group gets what everybody has, unless another group has less: somebody may be in both.
    mode_t most = m_rights[others];
    for (const auto& [who, rights] : m_rights)
        if (who.first & (ACL_GROUP_OBJ | ACL_GROUP))
            most &= rights;
    m_rights[{ACL_GROUP, former.st_gid}] |= m_rights[group];
    m_rights[group] = most;
}

bool AccessList::GiveTo(int file) const
{
    if (m_nfsPermissions != 0)
        return fchmod(file, m_nfsPermissions) == 0;
    if (IsEmpty()) {
        (void)fremovexattr(file, listOfFile);
        return false;
    }
    const std::string stored = Store();
    return fsetxattr(file, listOfFile, stored.data(), stored.size(), 0) == 0;
}

void AccessList::GiveToFolder(const XpString& path) const
{
    // The system has already given the new folder all entries but that of the owner of the folder above.
    // Setting a list may clear the flag by which a folder hands on its group. So nothing is set where that
    // group has rights: it lets that owner in, too.
    struct stat status;
    if (m_rights.empty() || AccessList(path, 0777).m_rights == m_rights || stat(path, &status) != 0 ||
        (status.st_mode & S_ISGID && m_rights.at(group) != 0))
        return;
    const std::string stored = Store();
    for (const char* name : {listForNewItems, listOfFile})
        (void)lsetxattr(path, name, stored.data(), stored.size(), 0);
}

std::string AccessList::Store() const
{
    std::string stored;
    const auto append = [&](const auto& part) {
        stored.append(reinterpret_cast<const char*>(&part), sizeof(part));
    };
    append(posix_acl_xattr_header{POSIX_ACL_XATTR_VERSION});
    for (const auto& [who, rights] : m_rights)
        append(posix_acl_xattr_entry{who.first, uint16_t(rights), who.second});
    return stored;
}
