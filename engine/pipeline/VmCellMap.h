#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace quor_velmic {

// A picture reduced to one level for each of its cells, with a border of mirrored cells around them.
class VmCellMap
{
public:
    VmCellMap() = default;
    VmCellMap(int newWidth, int newHeight)
        : width(newWidth), height(newHeight), m_cells(size_t(GetStride()) * (newHeight + 2) + spare)
    {
    }

    // Cells -1 to width of the rows -1 to height can be read.
    int16_t* GetRow(int y) { return m_cells.data() + PlaceOf(y); }
    const int16_t* GetRow(int y) const { return m_cells.data() + PlaceOf(y); }
    int GetStride() const { return width + 2; }

    void FillBorder()
    {
        for (int y = 0; y < height; ++y) {
            GetRow(y)[-1] = GetRow(y)[std::min(1, width - 1)];
            GetRow(y)[width] = GetRow(y)[std::max(width - 2, 0)];
        }
        std::copy_n(GetRow(std::min(1, height - 1)) - 1, GetStride(), GetRow(-1) - 1);
        std::copy_n(GetRow(std::max(height - 2, 0)) - 1, GetStride(), GetRow(height) - 1);
    }

    int width = 0;
    int height = 0;

private:
    static constexpr int spare = 32; // because vectors may read past the last row

    size_t PlaceOf(int y) const { return size_t(y + 1) * GetStride() + 1; }

    std::vector<int16_t> m_cells;
};

} // namespace quor_velmic
