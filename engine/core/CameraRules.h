#pragma once

#include "VmPNX.h"

#include <string_view>

namespace quor_velmic {

// What single cameras and firmware versions get wrong or leave out of their files.

// Cameras that suppress too much colour in the shadows.
void CorrectChromaLevel(std::string_view cameraModel, Property& record);

// Models 258 to 261 know the light of their "Sunset" style, but don't write it. `whiteBalance` is the
// camera's setting, 0 for automatic.
void AddSunsetBalance(int whiteBalance, Property& record);

// Firmware that leaves the light of the flash out of the white balance.
bool IsFlashBalanceFirmware(int modelId, std::string_view software);
// For a shot with flash from such a camera.
void CorrectFlashBalance(int whiteBalance, bool hasStoredVersions, VmPNX& image);

} // namespace quor_velmic
