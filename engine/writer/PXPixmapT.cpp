#include "PXPixmapT.h"

#include "VmRows.h"

#include <algorithm>
#include <new>
#include <vector>

namespace PNXWriter {

using namespace quor_velmic;

namespace {

constexpr int pieceRows = 32;

// Averages all four bytes at once, each rounded down.
uint32_t Average(uint32_t a, uint32_t b)
{
    return (a & b) + (((a ^ b) & 0xFEFEFEFE) >> 1);
}

// A place between two neighbouring samples of the larger picture.
struct Between
{
    Between(int place, int places, int samples)
    {
        const double position =
            places > 1 ? static_cast<double>(samples - 1) * place / static_cast<double>(places - 1) : 0;
        first = static_cast<int>(position);
        second = std::min(first + 1, samples - 1);
        share = position - first;
    }

    int first;
    int second;
    double share; // of the second
};

void Mix(const uint8_t* a, const uint8_t* b, double shareOfB, uint8_t* out, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = static_cast<uint8_t>(static_cast<int>((1 - shareOfB) * a[i] + shareOfB * b[i]));
}

} // namespace

void HalveRows(uint32_t* upper, const uint32_t* lower, int count)
{
    std::transform(upper, upper + count, lower, upper, Average);
}

void HalveColumns(uint32_t* row, int count)
{
    for (int x = 0; x < count; ++x)
        row[x] = Average(row[2 * x], row[2 * x + 1]);
}

PXPixmapT::PXPixmapT(int width, int height, VmContent content)
    : m_width(width), m_height(height), m_stride(width),
      m_pixels(static_cast<uint32_t*>(
          VmResourceManager::Allocate(int64_t{4} * width * height, VmContent::Undefined)))
{
    if (!m_pixels)
        throw std::bad_alloc();
    if (content == VmContent::Zeros)
        VmForRows(0, height - 1, pieceRows,
                  [this](int from, int to) { std::fill(Row(from), Row(to + 1), 0); });
}

// The average of two rows takes the place of the upper one, and a narrower row the beginning of the old one.
// So the threads can halve all rows at the same time.
void PXPixmapT::HalveHeight()
{
    m_height /= 2;
    VmForRows(0, m_height - 1, pieceRows, [this](int from, int to) {
        for (int y = from; y <= to; ++y)
            HalveRows(Row(2 * y), Row(2 * y + 1), m_width);
    });
    m_stride *= 2;
}

void PXPixmapT::HalveWidth()
{
    m_width /= 2;
    VmForRows(0, m_height - 1, pieceRows, [this](int from, int to) {
        for (int y = from; y <= to; ++y)
            HalveColumns(Row(y), m_width);
    });
}

void PXPixmapT::Resize(int width, int height)
{
    while (m_height / 2 >= height)
        HalveHeight();
    while (m_width / 2 >= width)
        HalveWidth();

    std::vector<Between> columns;
    columns.reserve(width);
    for (int x = 0; x < width; ++x)
        columns.emplace_back(x, width, m_width);
    PXPixmapT resized(width, height, VmContent::Undefined);
    VmForRows(0, height - 1, pieceRows, [&](int from, int to) {
        std::vector<uint8_t> row(static_cast<size_t>(m_width) * 4);
        for (int y = from; y <= to; ++y) {
            const Between rows(y, height, m_height);
            Mix(GetRow(rows.first), GetRow(rows.second), rows.share, row.data(), m_width * 4);
            uint8_t* out = resized.GetRow(y);
            for (const Between& column : columns) {
                Mix(&row[column.first * 4], &row[column.second * 4], column.share, out, 4);
                out += 4;
            }
        }
    });
    *this = std::move(resized);
}

void PXPixmapT::Crop(const VmRectT<int>& area)
{
    PXPixmapT cropped(area.GetWidth(), area.GetHeight(), VmContent::Undefined);
    for (int y = 0; y < cropped.m_height; ++y)
        std::copy_n(Row(area.top + y) + area.left, cropped.m_width, cropped.Row(y));
    *this = std::move(cropped);
}

void PXPixmapT::FitInto(int width, int height)
{
    VmRectT<int> area(0, 0, m_width - 1, m_height - 1);
    area.FitInside({0, 0, width - 1, height - 1});
    PXPixmapT fitted(width, height);
    if (!area.IsEmpty()) {
        Resize(area.GetWidth(), area.GetHeight());
        for (int y = 0; y < m_height; ++y)
            std::copy_n(Row(y), m_width, fitted.Row(area.top + y) + area.left);
    }
    *this = std::move(fitted);
}

} // namespace PNXWriter
