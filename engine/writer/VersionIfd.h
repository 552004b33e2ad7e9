#pragma once

#include "IfdBlock.h"

#include <cstdint>
#include <vector>

namespace quor_velmic {
class VmUserParameter;
}

namespace PNXWriter {

// The development settings of one version as files hold them; StoredVersions.h reads them.

// Whether files hold the same settings for both, apart from name and date.
bool AreStoredAlike(const quor_velmic::VmUserParameter& one, const quor_velmic::VmUserParameter& other);

// For the header, which repeats the current version for programs that know only one.
std::vector<quor_velmic::IfdEntry> CurrentVersionEntries(const quor_velmic::VmUserParameter& settings);

// A directory with the settings and the preview of a version. Its offsets count from its own start.
std::vector<uint8_t> VersionBlock(const quor_velmic::VmUserParameter& settings, std::vector<uint8_t> preview);

// The directory of all versions, whose blocks follow it one after the other.
std::vector<uint8_t> VersionDirectory(int currentVersion, const std::vector<std::vector<uint8_t>>& blocks);

} // namespace PNXWriter
