#include "MeasureGrayArea.h"

#include "IVmImage.h"
#include "Property.h"
#include "VmPlanar.h"

#include <algorithm>
#include <optional>

namespace quor_velmic {
namespace {

// Calculated in single precision and in this very order, so that stored pictures keep their white balance.
struct Colour
{
    float r = 1;
    float g = 1;
    float b = 1;
};

using Means = std::array<float, 4>; // of each position of the colour-filter cell

struct Span
{
    int first;
    int last;
};

Span LimitSpan(int a, int b, int size)
{
    int64_t first = std::min(a, b);
    int64_t last = std::max(a, b);
    if (last - first <= 2) {
        first -= 1;
        last += 2;
    }
    return {int(std::max<int64_t>(first, 0)), int(std::min<int64_t>(last, size - 1))};
}

std::optional<Means> MeasureMeans(const VmPlanar& plane, const Property& property, const VmRectT<int>& area)
{
    const Span columns = LimitSpan(area.left, area.right, plane.width);
    const Span rows = LimitSpan(area.top, area.bottom, plane.height);
    if (columns.first >= columns.last || rows.first >= rows.last)
        return std::nullopt; // not a whole cell lies on the plane

    Means sums{};
    std::array<int, 4> counts{};
    for (int y = rows.first; y <= rows.last; y++) {
        const uint16_t* row = plane.GetRow(y);
        for (int x = columns.first; x <= columns.last; x++) {
            const int k = (x & 1) | ((y & 1) * 2);
            sums[k] = (sums[k] - float(property.m_levels7310[k])) + float(row[x]);
            counts[k]++;
        }
    }
    for (int k = 0; k < 4; k++)
        sums[k] /= float(counts[k]);
    return sums;
}

Colour ToColour(const Means& mean, const Property& property)
{
    using Pattern = std::array<int32_t, 4>;
    const Pattern& pattern = property.m_cfaPattern;
    if (pattern == Pattern{1, 0, 2, 1})
        return {mean[1], (mean[3] + mean[0]) * 0.5F, mean[2]};
    if (pattern == Pattern{0, 1, 1, 2})
        return {mean[0], (mean[2] + mean[1]) * 0.5F, mean[3]};
    if (pattern == Pattern{11, 0, 2, 1}) { // four colours
        const auto row = [&](int i) {
            const int16_t* m = &property.m_colorMatrix[3 * i];
            return float(m[0]) / 1024 * mean[1] + float(m[1]) / 1024 * mean[3] +
                   float(m[2]) / 1024 * mean[2] + float(property.m_colorMatrixOffsets[i]) / 1024 * mean[0];
        };
        return {row(0), row(1), row(2)};
    }
    return {};
}

GrayGains GetCameraGains(const Property& property)
{
    if (property.m_modelId == 0)
        return {float(property.m_gains7315[0]) / 1024, float(property.m_gains7315[2]) / 1024};
    GrayGains gains;
    for (int k = 0; k < 4; k++) {
        if (property.m_cfaPattern[k] == 0)
            gains.red = float(property.m_cameraGains[k]) / 1024;
        if (property.m_cfaPattern[k] == 2)
            gains.blue = float(property.m_cameraGains[k]) / 1024;
    }
    return gains;
}

// How far a measured colour can be trusted, 0 to 1: little when it is dark or nearly clipped.
float GetConfidence(const Colour& colour)
{
    const float brightness = 0.6F * colour.g + 0.3F * colour.r + 0.1F * colour.b;
    float confidence = brightness < 300 ? brightness * (1 / 300.0F) : 1;
    if (brightness > 7000)
        confidence = (brightness - 7000) * (-1 / 8871.0F) + 1;
    return std::clamp(confidence, 0.0F, 1.0F);
}

} // namespace

GrayGains MeasureGrayArea(IVmImage& image, const Property& property, VmRectT<int> area)
{
    const VmPlanar* plane = image.GetSourcePlanar();
    const GrayGains camera = GetCameraGains(property);
    Colour colour;
    float confidence = 0;
    if (const auto means = plane && plane->IsValid() ? MeasureMeans(*plane, property, area) : std::nullopt) {
        colour = ToColour(*means, property);
        confidence = GetConfidence(colour);
    }
    const auto mix = [&](float reference, float channel) {
        const float ratio = channel == 0 ? 32 : colour.g / channel;
        const float gain = (1 - confidence) * reference + confidence * std::clamp(ratio, 0.1F, 32.0F);
        return std::clamp(gain, 0.2F, 5.0F);
    };
    return {mix(camera.red, colour.r), mix(camera.blue, colour.b)};
}

} // namespace quor_velmic
