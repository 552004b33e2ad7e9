#pragma once

#include "VmRectT.h"

namespace quor_velmic {

class IVmImage;
struct Property;

// The white balance as factors for red and blue. That of green is 1.
struct GrayGains
{
    float red = 1;
    float blue = 1;
};

// Returns the gains that make an area of a raw picture grey, each 0.2 to 5. The closer the area is to black
// or to clipping, the more the camera's own gains count. The area includes its edges, which may come in
// either order; a very small one is widened.
GrayGains MeasureGrayArea(IVmImage& image, const Property& property, VmRectT<int> area);

} // namespace quor_velmic
