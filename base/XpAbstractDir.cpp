#include "XpAbstractDir.h"

#include <algorithm>
#include <string_view>

XpResult XpAbstractDir::BeginEnum(int32_t flags, const XpString& pattern)
{
    m_flags = flags;
    m_pattern = pattern;
    return XpOK;
}

int64_t XpAbstractDir::GetSize()
{
    if (BeginEnum(XpDirEnumDirectories | XpDirEnumFiles, "") != XpOK)
        return -1;
    int64_t total = 0;
    while (const auto entry = GetNextEntry())
        total += std::max<int64_t>(entry->GetSize(), 0);
    (void)EndEnum();
    return total;
}

int64_t XpAbstractDir::GetEntryCount(bool recursive)
{
    if (BeginEnum(XpDirEnumDirectories | XpDirEnumFiles, "") != XpOK)
        return 0;
    int64_t count = 0;
    while (const auto entry = GetNextEntry()) {
        ++count;
        if (auto* folder = recursive ? dynamic_cast<XpAbstractDir*>(entry.get()) : nullptr)
            count += folder->GetEntryCount(true);
    }
    (void)EndEnum();
    return count;
}

bool XpAbstractDir::MatchEntry(bool isDir, const char* name) const
{
    if (!(m_flags & (isDir ? XpDirEnumDirectories : XpDirEnumFiles)))
        return false;
    const std::string_view text = name;
    const std::string_view pattern = m_pattern.GetView();
    if (m_flags & XpDirEnumEqual)
        return text == pattern;
    if (m_flags & XpDirEnumBegin)
        return text.starts_with(pattern);
    return !(m_flags & XpDirEnumEnd) || text.ends_with(pattern);
}
