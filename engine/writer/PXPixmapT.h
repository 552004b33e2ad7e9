#pragma once

#include "VmRectT.h"
#include "VmResourceManager.h"

#include <cstddef>
#include <cstdint>
#include <memory>

namespace PNXWriter {

// Averages of each pixel and the one below it, or beside it, rounded down. They take the place of the upper
// row, or `count` places at the beginning of the row.
void HalveRows(uint32_t* upper, const uint32_t* lower, int count);
void HalveColumns(uint32_t* row, int count);

// A developed picture on its way to a preview: pixels of red, green, blue and a byte without meaning.
class PXPixmapT
{
public:
    // Black, unless the caller will write every pixel. Throws std::bad_alloc.
    PXPixmapT(int width, int height, quor_velmic::VmContent content = quor_velmic::VmContent::Zeros);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    uint8_t* GetRow(int y) { return reinterpret_cast<uint8_t*>(Row(y)); }
    const uint8_t* GetRow(int y) const { return const_cast<PXPixmapT*>(this)->GetRow(y); }

    // Halves as often as that leaves enough, and finds the rest between the neighbours.
    void Resize(int width, int height);
    // To a rectangle inside the picture.
    void Crop(const quor_velmic::VmRectT<int>& area);
    // Makes the picture fit and centres it, with black bars where it is too small.
    void FitInto(int width, int height);

private:
    struct Free
    {
        void operator()(void* pixels) const { quor_velmic::VmResourceManager::Free(pixels); }
    };

    uint32_t* Row(int y) { return m_pixels.get() + static_cast<size_t>(y) * m_stride; }
    void HalveHeight();
    void HalveWidth();

    int m_width;
    int m_height;
    size_t m_stride; // from row to row, in pixels
    std::unique_ptr<uint32_t, Free> m_pixels;
};

} // namespace PNXWriter
