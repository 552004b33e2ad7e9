#include "BfThumbnailLayout.h"

#include <atomic>

namespace {

constexpr BfThumbnailLayout grid{
    .isStrip = false,
    .imageWidth = 204,
    .imageHeight = 152,
    .captionWidth = 204,
    .captionHeight = 15,
    .captionGap = 19,
    .selectedPen = 1,
    .currentPen = 6,
    .currentGap = 4,
    .selectedGap = 9,
    .columnGap = 38,
    .rowGap = 150,
    .left = 30,
    .top = 30,
    .labelOffset = 30,
    .starOffset = 27,
};
constexpr BfThumbnailLayout strip{
    .isStrip = true,
    .imageWidth = 162,
    .imageHeight = 162,
    .captionWidth = 162,
    .captionHeight = 15,
    .captionGap = 10,
    .selectedPen = 1,
    .currentPen = 6,
    .currentGap = 2,
    .selectedGap = 5,
    .columnGap = 30,
    .rowGap = 50,
    .left = 30,
    .top = 20,
    .labelOffset = 20,
    .starOffset = 11,
};

std::atomic<const BfThumbnailLayout*> shown = &grid;

} // namespace

const BfThumbnailLayout& BfGetThumbnailLayout()
{
    return *shown;
}

void BfSetThumbnailLayout(bool isStrip)
{
    shown = isStrip ? &strip : &grid;
}
