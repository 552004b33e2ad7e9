#include "CoveringSize.h"

namespace quor_velmic {

namespace {

bool AspectMatches(VmSizeT<int> size, double width, double height)
{
    constexpr double tolerance = 0.95;
    const double ratio = static_cast<double>(size.width) / size.height;
    return ratio >= tolerance * width / height && ratio <= width / (tolerance * height);
}

} // namespace

VmSizeT<int> GetCoveringSize(VmSizeT<int> picture, VmSizeT<int> preview)
{
    constexpr double wide = 1.7F;
    const bool isCut = static_cast<double>(preview.width) / preview.height > wide ||
                       AspectMatches(preview, 4, 3) || AspectMatches(preview, 1, 1);
    if (!isCut)
        return preview;
    VmRectT<int> covering(0, 0, picture.width - 1, picture.height - 1);
    covering.FitOutside({0, 0, preview.width - 1, preview.height - 1});
    return covering.GetSize();
}

} // namespace quor_velmic
