#include "DevExposurePaletteView.h"

#include "BfViewDevelopment.h"

#include <cmath>

namespace {

constexpr int unitsPerStop = 300;
constexpr int third = unitsPerStop / 3;

// Minus and plus go to thirds of a stop, counted from the number that is shown. Its two decimals miss a third
// by one unit (0.33 is 99 units, not 100), which makes no difference here.
int StepByThirds(int value, int direction)
{
    constexpr int shownUnit = unitsPerStop / 100;
    value = int(std::lround(double(value) / shownUnit)) * shownUnit;
    const int nearest = int(std::lround(double(value) / third)) * third;
    if (std::abs(value - nearest) == 1)
        value = nearest;
    return value / third * third + direction * third;
}

} // namespace

DevExposurePaletteView::DevExposurePaletteView()
{
    AddRow({.tag = BF_COMMAND_DEVELOP_EXPOSURE,
            .minimum = -2 * unitsPerStop,
            .maximum = 2 * unitsPerStop,
            .step = third,
            .format = "%+.2fEV",
            .unit = unitsPerStop},
           &BfViewDevelopment::GetExposure, &BfViewDevelopment::SetExposure)
        ->SetStepRule(StepByThirds);
}
