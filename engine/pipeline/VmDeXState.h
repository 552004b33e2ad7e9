#pragma once

#include "KVDParameter.h"
#include "VmCellMap.h"
#include "VmRectT.h"

#include <array>
#include <cstdint>

namespace quor_velmic {

class IVmImage;
struct Property;

// What the camera says about evening out the light of its pictures. Some cameras record the light of the
// scene instead; for these, the defaults below are used.
struct VmDeXCamera
{
    VmDeXCamera() = default;
    VmDeXCamera(const Property& property, int pictureWidth);

    // Returns false for values that no camera writes; the picture can't be adjusted then.
    bool IsUsable() const;

    bool recordsLight = false;
    int cell = 0;       // side of a map cell in pixels: 2, 4, 8 or 16
    int coarseCell = 0; // side of a cell in the map from which the mean levels are taken
    int linearWhite = 4095;
    int whiteLevel = 8191;
    int windowWidth = 9; // of the filter for the maps, in cells
    int windowHeight = 9;
    int windowDivisor = 81 * 256; // the sum over the window, in 256ths of a level, is divided by it
    double rangeDivisor = 8;
    std::array<int32_t, 2> referenceBlend{76, 76}; // 256 = 1.0
    uint16_t rangeHigh = 0xFFFF;                   // 0xFFFF: the mean levels of the picture are used
    uint16_t rangeLow = 0xFFFF;
    double thresholdScale = 8;
    double midLevel = 0.5;
    double lowShare = 0.25;
    double highShare = 0.25;
};

// The light of one picture, as the dynamic-range adjustment sees it: how bright each part is, and how far
// lights and shadows lie apart. No setting but the picture style changes it, so requests share it.
class VmDeXState
{
public:
    // Leaves the maps empty when the picture can't be adjusted.
    void Analyse(IVmImage& image, const Property& property);
    bool IsUsable() const { return filtered[0].width > 0; }

    // The distance between the levels of lights and shadows. Much smaller differences count as texture.
    double GetLevelSpan() const;

    VmDeXCamera camera;
    // Two maps of encoded levels whose cells lie half a cell apart. The centre of cell k lies k cells from
    // the picture's edge in the first one and half a cell more in the second one.
    std::array<VmCellMap, 2> filtered;
    // How much the levels of four neighbouring cells differ, at the corner where they meet. Cell k of
    // range[0] lies on cell k - 1 of filtered[1], and cell k of range[1] on cell k of filtered[0].
    std::array<VmCellMap, 2> range;
    VmPointT<int> lastPlace; // the last one that all maps cover, in 64ths of a cell

    double highMean = 0; // encoded levels of the lights and of the shadows
    double lowMean = 0;
    double evHigh = 0; // stops that would bring them to mid-grey
    double evLow = 0;
    KVDParameter automatic; // for cameras that record the light

private:
    void BuildIlluminationMaps(IVmImage& image, const Property& property, std::array<VmCellMap, 2>& maps);
    void FindLevels(const VmCellMap& illumination, const Property& property);
    void AutoLevels(const Property& property, double evThreshold);
    void FilterMap(const VmCellMap& map, VmCellMap& target) const;
    static void BuildRangeMap(const VmCellMap& map, VmCellMap& target);
};

} // namespace quor_velmic
