#pragma once

#include "VmRectT.h"
#include "VmResourceManager.h"

#include <cstddef>
#include <cstdint>
#include <memory>

namespace PNXWriter {

// Average each pixel with the one below it, or beside it, and round down. The results replace the upper row,
// or the first `count` pixels of the row.
void HalveRows(uint32_t* upper, const uint32_t* lower, int count);
void HalveColumns(uint32_t* row, int count);

// A developed picture on its way to a preview: pixels of red, green, blue and a byte without meaning.
class PXPixmapT
{
public:
    // The picture is black, or undefined for callers that write every pixel. Throws std::bad_alloc.
    PXPixmapT(int width, int height, quor_velmic::VmContent content = quor_velmic::VmContent::Zeros);

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    uint8_t* GetRow(int y) { return reinterpret_cast<uint8_t*>(Row(y)); }
    const uint8_t* GetRow(int y) const { return const_cast<PXPixmapT*>(this)->GetRow(y); }

    // Halves the picture as often as it stays large enough, and then interpolates between neighbours.
    void Resize(int width, int height);
    // Crops the picture to a rectangle that lies inside.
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
