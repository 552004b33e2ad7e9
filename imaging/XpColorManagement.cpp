#include "XpColorManagement.h"

#include "XpDir.h"
#include "XpIccProfile.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <mutex>

namespace {

std::mutex queryLock;
std::function<XpString()> displayProfileQuery;

void AddProfiles(const XpString& folder, std::vector<XpString>& paths)
{
    XpDir dir(folder);
    if (dir.BeginEnum(XpDirEnumDirectories | XpDirEnumFiles, "") != XpOK)
        return;
    while (const XpSharedPtr<XpAbstractFSObj> entry = dir.GetNextEntry()) {
        const XpString path = entry->GetFullPath();
        const XpString extension = XpGetExtension(path);
        if (entry->IsDir())
            AddProfiles(path, paths);
        else if (extension.CompareNoCase(".icc") == 0 || extension.CompareNoCase(".icm") == 0)
            paths.push_back(path);
    }
    static_cast<void>(dir.EndEnum());
}

} // namespace

BcDisplayColorMatcher::BcDisplayColorMatcher(std::function<XpString()> getMonitorProfilePath)
    : m_getMonitorProfilePath(std::move(getMonitorProfilePath))
{
}

bool BcDisplayColorMatcher::Initialize()
{
    const XpString chosen = m_getMonitorProfilePath();
    m_monitorProfile = chosen.IsEmpty() ? XpGetResourcePath("Quor_sRGB.icc") : chosen;
    return true;
}

void XpSetDisplayProfileQuery(std::function<XpString()> query)
{
    const std::lock_guard guard(queryLock);
    displayProfileQuery = std::move(query);
}

std::pair<XpString, XpString> GetDefaultDisplayProfile()
{
    std::function<XpString()> query;
    {
        const std::lock_guard guard(queryLock);
        query = displayProfileQuery;
    }
    const XpString path = query ? query() : XpString();
    icc_profile profile;
    (void)profile.Read(path); // a damaged profile may have a name all the same
    return {profile.GetDescription(), path};
}

void GetColorSyncProfileList(std::vector<XpString>& paths)
{
    paths.clear();
    for (const XpString& folder : XpGetDataFolders())
        AddProfiles(XpJoinPath(folder, "color/icc"), paths);
    AddProfiles(XpJoinPath(XpGetSpecialFolder(XpSpecialFolderHome, false), ".color/icc"), paths);
}
