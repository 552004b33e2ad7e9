#include "AccessList.h"

#include "XpPathText.h"

#include <array>
#include <cstring>
#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <string>
#include <sys/xattr.h>

namespace {

constexpr const char* listOfFile = "system.posix_acl_access";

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
    Read(XpJoinPath(folder, "."), "system.posix_acl_default");
    const auto& shared = m_rights.contains(mask) ? mask : group;
    for (auto& [who, rights] : m_rights)
        if (who == owner)
            rights &= permissions >> 6;
        else if (who == shared)
            rights &= permissions >> 3;
        else if (who == others)
            rights &= permissions;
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
    if (IsEmpty()) {
        (void)fremovexattr(file, listOfFile);
        return false;
    }
    std::string stored;
    const auto append = [&](const auto& part) {
        stored.append(reinterpret_cast<const char*>(&part), sizeof(part));
    };
    append(posix_acl_xattr_header{POSIX_ACL_XATTR_VERSION});
    for (const auto& [who, rights] : m_rights)
        append(posix_acl_xattr_entry{who.first, uint16_t(rights), who.second});
    return fsetxattr(file, listOfFile, stored.data(), stored.size(), 0) == 0;
}
