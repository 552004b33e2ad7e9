#include "XpAbstractFSObj.h"

#include "XpDateTime.h"

XpResult XpAbstractFSObj::SetFullPath(const XpString& path)
{
    m_path = path;
    return XpOK;
}

XpDateTime XpAbstractFSObj::GetCreationTime()
{
    XpDateTime time;
    (void)GetFileTime(&time, nullptr, nullptr);
    return time;
}

XpDateTime XpAbstractFSObj::GetModificationTime()
{
    XpDateTime time;
    (void)GetFileTime(nullptr, &time, nullptr);
    return time;
}

XpDateTime XpAbstractFSObj::GetAccessTime()
{
    XpDateTime time;
    (void)GetFileTime(nullptr, nullptr, &time);
    return time;
}

XpResult XpAbstractFSObj::SetFileTime(const XpDateTime*, const XpDateTime*, const XpDateTime*)
{
    return XpErrFileNotSupported;
}
