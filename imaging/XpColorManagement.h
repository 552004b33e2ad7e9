#pragma once

#include "XpGeometry.h"
#include "XpString.h"

#include <functional>
#include <utility>
#include <vector>

class XpPixmapBase;

// Knows the colour profile of the monitor. Pictures keep their colours in memory, where the pixel
// readout, the warnings and the histogram read them; whoever paints them converts what it paints. Initialize
// is to be called on the main thread, before other threads use the object.
class BcDisplayColorMatcher
{
public:
    // The function gives the profile that the user has chosen; empty for none.
    explicit BcDisplayColorMatcher(std::function<XpString()> getMonitorProfilePath);

    // Takes the chosen profile, or sRGB; always true.
    bool Initialize();
    bool IsReady() const { return !m_monitorProfile.IsEmpty(); }
    const XpString& GetMonitorProfile() const { return m_monitorProfile; }
    // Does nothing, since colours are converted while painting.
    void ConvertRect(XpPixmapBase*, const XpRect&) const {}

private:
    std::function<XpString()> m_getMonitorProfilePath;
    XpString m_monitorProfile;
};

// The shell sets the function that returns the path of the monitor's own profile, or an empty one.
void XpSetDisplayProfileQuery(std::function<XpString()> query);
// Description and path of the monitor's own profile; both empty when nobody knows it.
std::pair<XpString, XpString> GetDefaultDisplayProfile();
// The paths of all installed profiles.
void GetColorSyncProfileList(std::vector<XpString>& paths);
