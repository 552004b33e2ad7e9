#pragma once

#include "VmPNX.h"

#include <string_view>

namespace quor_velmic {

// What single cameras and firmware versions get wrong or leave out of their files.

// Corrects the records of cameras that take too much colour out of the brightest lights.
void CorrectChromaLevel(std::string_view cameraModel, Property& record);

// Adds the white balance of the "Sunset" style, which models 258 to 261 don't write into their files.
// `whiteBalance` is the camera's setting, 0 for automatic.
void AddSunsetBalance(int whiteBalance, Property& record);

// Whether this firmware leaves the light of the flash out of the white balance.
bool IsFlashBalanceFirmware(int modelId, std::string_view software);
// Corrects the white balance of a shot with flash from such a camera.
void CorrectFlashBalance(int whiteBalance, bool hasStoredVersions, VmPNX& image);

} // namespace quor_velmic
