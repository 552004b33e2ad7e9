#include "XpDir.h"

#include "Descriptor.h"
#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpPathText.h"

#include <fcntl.h>

XpDir::XpDir(const XpString& path)
{
    (void)SetFullPath(path);
}

XpString XpDir::GetVisibleName() const
{
    return XpGetFileTitle(GetFullPath());
}

XpResult XpDir::GetFileTime(XpDateTime* creation, XpDateTime* modification, XpDateTime* access)
{
    return XpFile(GetFullPath()).GetFileTime(creation, modification, access);
}

bool XpDir::IsReadOnly() const
{
    return XpIsPathReadOnly(GetFullPath());
}

bool XpDir::IsHidden() const
{
    return XpIsHiddenName(GetFullPath());
}

XpResult XpDir::BeginEnum(int32_t flags, const XpString& pattern)
{
    (void)XpAbstractDir::BeginEnum(flags, pattern);
    const Descriptor folder(open(GetFullPath(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    m_entries = folder.IsOpen() ? ListFolder(folder) : std::nullopt;
    m_next = 0;
    return m_entries ? XpOK : XpErrNoMemory;
}

XpSharedPtr<XpAbstractFSObj> XpDir::GetNextEntry()
{
    while (m_entries && m_next < m_entries->size()) {
        const FolderEntry& entry = (*m_entries)[m_next++];
        // Whoever reads a pipe may wait forever.
        if (entry.isSpecial || !MatchEntry(entry.isFolder, entry.name))
            continue;
        const XpString path = XpJoinPath(GetFullPath(), entry.name);
        if (entry.isFolder)
            return std::make_shared<XpDir>(path);
        return std::make_shared<XpFile>(path);
    }
    return {};
}

XpResult XpDir::EndEnum()
{
    if (!m_entries)
        return XpErrFileNotOpen;
    m_entries.reset();
    return XpOK;
}
