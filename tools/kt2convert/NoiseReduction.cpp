#include "NoiseReduction.h"

#include "RawPlaneDecoder.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <vector>

using quor_velmic::planeHeight;
using quor_velmic::planeSamples;
using quor_velmic::planeWidth;

namespace {

constexpr int pictureWidth = planeWidth;
constexpr int pictureHeight = planeHeight;
constexpr int white = 16384;
// A sample is compared with the nearest 24 of its own colour in all directions.
constexpr int reach = 4;

size_t At(int x, int y)
{
    return static_cast<size_t>(y) * planeWidth + static_cast<size_t>(x);
}

// Calls the row function for all rows that have reach and `border` more samples around them.
template <typename RowFunction>
void ForEachRow(int border, const std::function<void(int)>& progress, RowFunction&& row)
{
    const int first = reach + border;
    const int last = pictureHeight - 1 - first;
    int reported = 0;
    for (int y = first; y <= last; ++y) {
        row(y);
        const int percent = (y - first) * 100 / (last - first);
        if (percent > reported) {
            progress(percent);
            reported = percent;
        }
    }
}

// The weighted mean of the neighbourhood: the more a sample differs from the centre, the less it counts.
void GreenNR(std::span<const uint16_t> plane, std::span<uint16_t> out, int threshold,
             const std::function<void(int)>& progress)
{
    constexpr int full = 1024;
    std::vector<int32_t> weights;
    for (int difference = 0; difference <= threshold; ++difference)
        weights.push_back((threshold - difference) * full / threshold);

    std::ranges::copy(plane, out.begin());
    ForEachRow(0, progress, [&](int y) {
        for (int x = reach + y % 2; x < pictureWidth - reach; x += 2) {
            const uint16_t* centre = &plane[At(x, y)];
            int32_t sum = 0;
            int32_t total = 0;
            for (int dy = -reach; dy <= reach; dy += 2)
                for (int dx = -reach; dx <= reach; dx += 2) {
                    const int32_t value = centre[dy * pictureWidth + dx];
                    const int32_t weight =
                        weights[static_cast<size_t>(std::min(std::abs(value - *centre), threshold))];
                    sum += value * weight;
                    total += weight;
                }
            out[At(x, y)] = static_cast<uint16_t>(sum / total);
        }
    });
}

// Brightness as the eye compares it: shadows take more room than lights.
int encf(int value)
{
    value = std::clamp(value, 0, 16383);
    return value <= 2000   ? value * 4
           : value <= 3200 ? value * 2 + 4000
           : value <= 5700 ? value + 7200
           : value <= 8100 ? (value >> 1) + 10050
                           : (value >> 2) + 12075;
}

int decf(int value)
{
    value = std::clamp(value, 0, 16383);
    return value <= 8000    ? value >> 2
           : value <= 10400 ? (value - 4000) >> 1
           : value <= 12900 ? value - 7200
           : value <= 14100 ? (value - 10050) << 1
                            : (value - 12075) << 2;
}

// What becomes of every value of a sample, by the parities of its row and column.
using PhaseTable = std::array<std::array<uint16_t, white + 1>, 4>;

size_t Phase(int x, int y)
{
    return static_cast<size_t>(2 * (y % 2) + x % 2);
}

// Smooths how much red and blue differ from the green around them. Only neighbours count that are similar
// both in this difference and in green. Adding the green again brings back the detail.
void ChromaNR(std::span<uint16_t> plane, const quor_velmic::VarGCNrParam& param,
              const std::function<void(int)>& progress)
{
    const int scale = param.chromaNrParam[0];
    const int differenceThreshold = param.chromaNrParam[1];
    const int greenThreshold = param.chromaNrParam[2];
    const auto encoded = std::make_unique<PhaseTable>();
    const auto decoded = std::make_unique<PhaseTable>();
    for (size_t phase = 0; phase < 4; ++phase) {
        const int offset = param.chromaNrOffset[phase];
        // Only a damaged file has no gain.
        const int gain = param.chromaNrWbGain[phase] != 0 ? param.chromaNrWbGain[phase] : 256;
        for (int value = 0; value <= white; ++value) {
            const int balanced = (value - offset) * gain >> 8;
            const int original = (decf(value) << 7) / scale;
            (*encoded)[phase][static_cast<size_t>(value)] =
                static_cast<uint16_t>(encf(balanced * scale >> 7));
            (*decoded)[phase][static_cast<size_t>(value)] =
                static_cast<uint16_t>((original << 8) / gain + offset);
        }
    }

    const auto bright = std::make_unique_for_overwrite<int16_t[]>(planeSamples);
    for (int y = 0; y < pictureHeight; ++y)
        for (int x = 0; x < pictureWidth; ++x)
            bright[At(x, y)] = static_cast<int16_t>((*encoded)[Phase(x, y)][plane[At(x, y)]]);

    // Beyond the border every difference is too large to count.
    std::vector<int16_t> difference(planeSamples, INT16_MAX);
    std::vector<int16_t> green(planeSamples);
    constexpr int first = reach + 1;
    for (int y = first; y < pictureHeight - first; ++y)
        for (int x = first + y % 2; x < pictureWidth - first; x += 2) {
            const int16_t* centre = &bright[At(x, y)];
            const int mean = (centre[-1] + centre[1] + centre[-pictureWidth] + centre[pictureWidth]) / 4;
            green[At(x, y)] = static_cast<int16_t>(mean);
            difference[At(x, y)] = static_cast<int16_t>(*centre - mean);
        }

    ForEachRow(1, progress, [&](int y) {
        for (int x = first + y % 2; x < pictureWidth - first; x += 2) {
            const int16_t* centre = &difference[At(x, y)];
            const int16_t* centreGreen = &green[At(x, y)];
            int sum = 0;
            int count = 0;
            for (int dy = -reach; dy <= reach; dy += 2)
                for (int dx = -reach; dx <= reach; dx += 2) {
                    const int value = centre[dy * pictureWidth + dx];
                    const bool counts =
                        std::abs(value - *centre) < differenceThreshold &&
                        std::abs(centreGreen[dy * pictureWidth + dx] - *centreGreen) < greenThreshold;
                    sum += counts ? value : 0;
                    count += counts;
                }
            const int smoothed = std::clamp(sum / count + *centreGreen, 0, white - 1);
            plane[At(x, y)] = (*decoded)[Phase(x, y)][static_cast<size_t>(smoothed)];
        }
        for (int x = first + (y + 1) % 2; x < pictureWidth - first; x += 2)
            plane[At(x, y)] = (*decoded)[Phase(x, y)][static_cast<size_t>(bright[At(x, y)])];
    });
}

} // namespace

void DoNR(std::span<const uint16_t> plane, std::span<uint16_t> out, const quor_velmic::VarGCNrParam& param,
          const std::function<void(int)>& progress)
{
    GreenNR(plane, out, param.greenNrLevel, progress);
    ChromaNR(out, param, progress);
}
