#include "VmMainLutMaker.h"

#include "VmPrivateColorGamma.h"
#include "VmRows.h"
#include "VmSaturate.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace quor_velmic {
namespace {

constexpr double fullTurn = 2 * std::numbers::pi;

// The standard variant takes every colour to the camera's axes and back, and so rounds it.
VmChroma ThereAndBack(VmChroma chroma)
{
    const double a = chroma.red * 0.015625;
    const double b = chroma.blue * 0.015625;
    const double p = 1.509332 * a + 0.194186 * b;
    const double q = 0.509332 * a + 1.194186 * b;
    return {Saturate16(64 * (0.701012 * p - 0.113991 * q)), Saturate16(64 * (0.886009 * q - 0.298988 * p))};
}

int16_t Scale(int16_t value, int64_t scale)
{
    return int16_t(std::clamp<int64_t>((value * scale) >> 10, -32768, 32767));
}

} // namespace

VmChroma VmMainLutMaker::RotateHue(VmChroma chroma, int hue)
{
    if (hue == 0)
        return chroma;
    // Positive settings turn twice as far.
    const double shift = hue > 0 ? -2.0 * hue : -double(hue);

    double angle = 0;
    if (chroma.blue != 0) {
        angle = std::atan2(chroma.blue * 0.015625, chroma.red * 0.015625);
        if (angle < 0)
            angle += fullTurn;
    }
    double turn = (int(angle * 162.97466172610075) + shift) / 1024;
    if (turn < 0)
        turn += 1;
    if (turn > 1)
        turn -= 1;

    const double a = chroma.red / 16384.0;
    const double b = chroma.blue / 16384.0;
    const double radius = std::sqrt(a * a + b * b);
    double x = radius * std::cos(fullTurn * turn) * 16384;
    double y = radius * std::sin(fullTurn * turn) * 16384;
    if (angle == 0 && chroma.red < 0)
        x = -x;
    return {Saturate16(x), Saturate16(y)};
}

void VmMainLutMaker::Make(const Settings& settings, const VmLut2D& camera, const VmLut3D* ycComp,
                          VmLut3D& table)
{
    constexpr int size = VmLut3D::size;
    const int64_t saturation = 1024 + int64_t(settings.saturation) * 1024 / 100;
    const auto weightAt = [&](int luminance) {
        return settings.weights ? (*settings.weights)[luminance] : 0;
    };
    const auto colourOf = [&](VmChroma node, int weight) {
        const VmChroma start = settings.weights ? VmChroma{int16_t((node.red * weight) >> 10),
                                                           int16_t((node.blue * weight) >> 10)}
                                                : ThereAndBack(node);
        const VmChroma turned = RotateHue(camera.Lookup(start), settings.hue);
        return VmChroma{Scale(turned.red, saturation), Scale(turned.blue, saturation)};
    };

    const auto makeColumn = [&](int red, int blue, int first, int last) {
        const VmChroma colour = colourOf(VmLut3D::NodeColour(0, red, blue).chroma, weightAt(first));
        VmYcc column[size];
        if (ycComp)
            ycComp->LookupNodes(colour, first, last, column);
        else
            for (int i = first; i <= last; i++)
                column[i - first] = {VmLut3D::NodeColour(i, 0, 0).luminance, colour};
        VmPrivateColorGamma::ConvertYcc(settings.colorSpace, column, last + 1 - first);
        for (int i = first; i <= last; i++)
            table.SetNode(i, red, blue, column[i - first]);
    };

    VmForRows(0, size - 1, 2, [&](int from, int to) {
        // Levels of luminance with the same weight share the first steps.
        for (int first = 0, last = 0; first < size; first = ++last) {
            while (last < size - 1 && weightAt(last + 1) == weightAt(first))
                last++;
            for (int red = from; red <= to; red++)
                for (int blue = 0; blue < size; blue++)
                    makeColumn(red, blue, first, last);
        }
    });
    // `ycComp` gives greys a trace of colour, with which black and white would not count as clipped.
    if (ycComp)
        for (const int end : {0, size - 1})
            table.SetNode(end, size / 2, size / 2, VmLut3D::NodeColour(end, size / 2, size / 2));
}

} // namespace quor_velmic
