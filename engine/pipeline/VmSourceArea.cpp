#include "VmSourceArea.h"

#include "VmParameter.h"
#include "VmPlanar.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace quor_velmic {

namespace {

// How far beyond picture and margin the lens may reach: damaged data could ask for a source of any size.
constexpr int farthest = 64;

// Where the distortion correction finds the pixels of a rectangle's sides.
class LensReach
{
public:
    LensReach(const VmDistortionTable& lens, VmSizeT<int> image)
        : m_lens(lens), m_centreX(0.5 * image.width), m_centreY(0.5 * image.height),
          m_step(std::sqrt(m_centreX * m_centreX + m_centreY * m_centreY) / (lens.Count() - 1))
    {
    }

    VmRectT<int> Widen(const VmRectT<int>& rect, const VmRectT<int>& limit) const
    {
        const double left = rect.left - m_centreX;
        const double right = rect.right - m_centreX;
        const double top = rect.top - m_centreY;
        const double bottom = rect.bottom - m_centreY;
        const int middleX = rect.left + rect.GetWidth() / 2;
        const int middleY = rect.top + rect.GetHeight() / 2;
        double newLeft = middleX, newRight = middleX, newTop = middleY, newBottom = middleY;
        for (int y = rect.top; y <= rect.bottom; ++y) {
            const double dy = m_centreY - y;
            newLeft = std::min(newLeft, std::trunc(GetLowest(left, dy) + (m_centreX - 1)));
            newRight = std::max(newRight, std::trunc(GetHighest(right, dy) + (m_centreX + 1)));
        }
        for (int x = rect.left; x <= rect.right; ++x) {
            const double dx = m_centreX - x;
            newTop = std::min(newTop, std::trunc(GetLowest(top, dx) + (m_centreY - 1)));
            newBottom = std::max(newBottom, std::trunc(GetHighest(bottom, dx) + (m_centreY + 1)));
        }
        const auto within = [](double value, int low, int high) {
            return static_cast<int>(std::clamp<double>(value, low, high));
        };
        return {within(newLeft, limit.left, limit.right), within(newTop, limit.top, limit.bottom),
                within(newRight, limit.left, limit.right), within(newBottom, limit.top, limit.bottom)};
    }

private:
    double GetLowest(double offset, double across) const
    {
        const auto factors = GetFactors(std::sqrt(offset * offset + across * across));
        const double scaled = offset * m_lens.fillScale;
        return std::min({scaled * factors[0], scaled * factors[1], scaled * factors[2]});
    }

    double GetHighest(double offset, double across) const
    {
        const auto factors = GetFactors(std::sqrt(offset * offset + across * across));
        const double scaled = offset * m_lens.fillScale;
        return std::max({scaled * factors[0], scaled * factors[1], scaled * factors[2]});
    }

    // The factors of red, green and blue. Beyond the last sample they no longer change.
    std::array<double, 3> GetFactors(double radius) const
    {
        const int last = m_lens.Count() - 1;
        int i = std::min(static_cast<int>(radius / m_step), last);
        while (i > 0 && i * m_step >= radius)
            --i;
        while (i < last && (i + 1) * m_step < radius)
            ++i;
        if (radius == 0 || i == last)
            return {m_lens.red[i], m_lens.green[i], m_lens.blue[i]};
        const double next = (radius - i * m_step) / m_step;
        const double here = ((i + 1) * m_step - radius) / m_step;
        return {next * m_lens.red[i + 1] + here * m_lens.red[i],
                next * m_lens.green[i + 1] + here * m_lens.green[i],
                next * m_lens.blue[i + 1] + here * m_lens.blue[i]};
    }

    const VmDistortionTable& m_lens;
    const double m_centreX;
    const double m_centreY;
    const double m_step;
};

// Replaces an index outside 0..size - 1 by the nearest one inside that has the same place in its cell.
int RepeatCell(int index, int size)
{
    if (index < 0)
        return index & 1;
    const int last = size - 1;
    return index > last ? last - ((index ^ last) & 1) : index;
}

} // namespace

VmRectT<int> VmGetSourceArea(const VmRectT<int>& target, int margin, VmSizeT<int> image,
                             const VmDistortionTable* lens)
{
    auto area = target;
    area.Inflate(margin);
    if (lens && lens->Count() >= 2 && image.width > 0 && image.height > 0) {
        VmRectT<int> limit(0, 0, image.width - 1, image.height - 1);
        limit.Inflate(margin + farthest);
        // No lens moves pixels by half of the shorter side. In a long, narrow picture, each tile could
        // otherwise ask for all of it.
        const int most = std::min(image.width, image.height) / 2 + farthest;
        limit = {std::max(limit.left, area.left - most), std::max(limit.top, area.top - most),
                 std::min(limit.right, area.right + most), std::min(limit.bottom, area.bottom + most)};
        area = LensReach(*lens, image).Widen(area, limit);
    }
    return {area.left & ~1, area.top & ~1, area.right | 1, area.bottom | 1};
}

void VmCutMosaic(const VmPlanar& source, const VmRectT<int>& area, VmPlanar& mosaic)
{
    const int before = std::clamp(-area.left, 0, mosaic.width);
    const int inside = std::clamp(source.width - area.left, before, mosaic.width);
    for (int y = 0; y < mosaic.height; ++y) {
        const uint16_t* from = source.GetRow(RepeatCell(area.top + y, source.height));
        uint16_t* to = mosaic.GetRow(y);
        for (int x = 0; x < before; ++x)
            to[x] = from[RepeatCell(area.left + x, source.width)];
        if (inside > before)
            std::copy_n(from + area.left + before, inside - before, to + before);
        for (int x = inside; x < mosaic.width; ++x)
            to[x] = from[RepeatCell(area.left + x, source.width)];
    }
}

} // namespace quor_velmic
