#pragma once

#include "IfdBlock.h"

#include <cstdint>
#include <vector>

namespace quor_velmic {
class VmUserParameter;
}

namespace PNXWriter {

// The development settings of one version as files hold them; StoredVersions.h reads them.

// Whether files hold both alike, save for name and date.
bool AreStoredAlike(const quor_velmic::VmUserParameter& one, const quor_velmic::VmUserParameter& other);

// For the header, where the current version stands once more for programs that know no others.
std::vector<quor_velmic::IfdEntry> CurrentVersionEntries(const quor_velmic::VmUserParameter& settings);

// A directory that counts from its own start, with the version's own preview.
std::vector<uint8_t> VersionBlock(const quor_velmic::VmUserParameter& settings, std::vector<uint8_t> preview);

// The directory of blocks that follow it one after the other.
std::vector<uint8_t> VersionDirectory(int currentVersion, const std::vector<std::vector<uint8_t>>& blocks);

} // namespace PNXWriter
