#pragma once

#include "VmError.h"

#include <cstdio>

namespace quor_velmic {

class VmPNX;
class VmPlanar;

// Reads the samples of a raw file into a plane that has the image's size.
[[nodiscard]] error UnpackRaw(const VmPNX& image, FILE* file, VmPlanar& plane);

} // namespace quor_velmic
