#include "VmPlanar.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <limits>
#include <string_view>

namespace quor_velmic {

namespace {

template <int reach>
void Median(const VmPlanar& source, VmPlanar& target, const VmRectT<int>& rect)
{
    constexpr int side = 2 * reach + 1;
    uint16_t window[side * side];
    for (int y = rect.top; y <= rect.bottom; ++y) {
        for (int x = rect.left; x <= rect.right; ++x) {
            auto* end = window;
            for (int row = y - reach; row <= y + reach; ++row)
                end = std::copy_n(source.GetRow(row) + x - reach, side, end);
            auto* middle = window + side * side / 2;
            std::nth_element(window, middle, end);
            target.GetRow(y)[x] = *middle;
        }
    }
}

} // namespace

error VmPlanar::Allocate(int newWidth, int newHeight, VmContent content)
{
    Free();
    if (newWidth < 0 || newHeight < 0)
        return VmErrorNoMemory;
    const int64_t rowBytes = (2 * int64_t{newWidth} + 15) & ~int64_t{15};
    const int64_t bytes = rowBytes * newHeight;
    if (rowBytes > std::numeric_limits<int>::max() || bytes > std::numeric_limits<int>::max())
        return VmErrorNoMemory;

    width = newWidth;
    height = newHeight;
    stride = static_cast<int>(rowBytes);
    byteLength = static_cast<int>(bytes);
    buffer = static_cast<uint16_t*>(VmResourceManager::Allocate(bytes, content));
    return buffer ? VmErrorNone : VmErrorNoMemory;
}

void VmPlanar::Free()
{
    VmResourceManager::Free(buffer);
    buffer = nullptr;
    width = height = stride = byteLength = 0;
}

uint64_t VmPlanar::GetFingerprint() const
{
    // Some rows are enough: no two photographs have one in common, as each has its own noise.
    constexpr int rowsForOne = 16;
    uint64_t fingerprint = uint64_t(width) << 32 | uint32_t(height);
    for (int y = 0; y < height; y += rowsForOne) {
        const std::string_view row(reinterpret_cast<const char*>(GetRow(y)), size_t(width) * 2);
        fingerprint = std::rotl(fingerprint, 1) ^ std::hash<std::string_view>{}(row);
    }
    return fingerprint;
}

void VmPlanar::Median3x3(const VmPlanar* source, VmPlanar* target, const VmRectT<int>* rect)
{
    Median<1>(*source, *target, *rect);
}

void VmPlanar::Median5x5(const VmPlanar* source, VmPlanar* target, const VmRectT<int>* rect)
{
    Median<2>(*source, *target, *rect);
}

} // namespace quor_velmic
