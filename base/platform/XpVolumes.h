#pragma once

#include "XpString.h"

#include <vector>

// Returns the folders where disks and memory cards are mounted: "/" first, then the others by path. Volumes
// that only the system uses are left out. No disk is asked, so this never waits for one.
std::vector<XpString> XpListVolumes();
// The same from the system's list of mounts, in the form of /proc/self/mountinfo.
std::vector<XpString> XpListVolumes(std::string_view mounts);

// A descriptor on which poll reports an exceptional condition (POLLPRI) whenever a volume comes or goes.
// Belongs to the caller; -1 when the system tells nothing.
int XpOpenVolumeEvents();
