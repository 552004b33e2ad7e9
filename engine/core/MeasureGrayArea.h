#pragma once

#include "VmRectT.h"

namespace quor_velmic {

class IVmImage;
struct Property;

// What red and blue must be multiplied by, against green.
struct GrayGains
{
    float red = 1;
    float blue = 1;
};

// The gains that make an area of a raw picture grey: each 0.2 to 5. Where it is too dark or too bright to
// tell, they lean towards the camera's own. The edges of the area are part of it, in either order; a small
// one is widened to 4 x 4 samples.
GrayGains MeasureGrayArea(IVmImage& image, const Property& property, VmRectT<int> area);

} // namespace quor_velmic
