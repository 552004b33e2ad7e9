#pragma once

#include "VmPlanar.h"

#include <array>
#include <memory>

namespace quor_velmic {

enum VmPlanarFormat : int
{
    VmPlanarFormatNone = -1,
    VmPlanarFormatMosaic = 0, // raw samples behind their colour filters
    VmPlanarFormatRGB = 1,
    VmPlanarFormatFour = 2,     // unused
    VmPlanarFormatChromaNR = 3, // unused
    VmPlanarFormatYCC = 4,      // luminance, then R - Y and B - Y, both offset by 0x8000
};

// The planes of one tile, which travel with it from stage to stage. All have the same size.
class VmPlanarSet
{
public:
    // Null for a plane that is not there.
    VmPlanar* GetPlanar(int i) { return IsIndex(i) ? planes[i].get() : nullptr; }
    const VmPlanar* GetPlanar(int i) const { return IsIndex(i) ? planes[i].get() : nullptr; }
    void SetPlanar(int i, std::unique_ptr<VmPlanar> plane);

    // To be called after a stage has changed the planes in place to another format.
    void SetFormat(int newFormat);
    void ReleasePlanes();
    [[nodiscard]] error Create(int newFormat, int width, int height, VmContent content = VmContent::Zeros);
    [[nodiscard]] error CreateLike(const VmPlanarSet* other, VmContent content = VmContent::Zeros);

    // True when the set has this format and memory behind each of its planes.
    bool Holds(int wantedFormat) const;

    std::array<std::unique_ptr<VmPlanar>, 4> planes;
    int format = VmPlanarFormatNone;
    int planeCount = 0;

private:
    static bool IsIndex(int i) { return i >= 0 && i < 4; }
};

} // namespace quor_velmic
