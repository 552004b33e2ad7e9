#pragma once

#include "VmRectT.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace PNXWriter {

// A developed picture on its way to a preview: pixels of red, green, blue and a byte without meaning.
class PXPixmapT
{
public:
    // Black.
    PXPixmapT(int width, int height);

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
    uint32_t* Row(int y) { return m_pixels.data() + static_cast<size_t>(y) * m_width; }
    void HalveHeight();
    void HalveWidth();

    int m_width;
    int m_height;
    std::vector<uint32_t> m_pixels;
};

} // namespace PNXWriter
