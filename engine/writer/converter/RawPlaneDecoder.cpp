#include "RawPlaneDecoder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace quor_velmic {

namespace {

constexpr uint16_t unreached = 16380;
constexpr size_t lastColumn = planeWidth - planeBorder - 1;
constexpr size_t rowsOfAColour = (planeHeight - 2 * planeBorder) / 2;
// Values behind each run of rows that belong to no sample.
constexpr size_t tail = 4;

// Each value is coded as its difference from the one before.
class DifferenceStream
{
public:
    explicit DifferenceStream(std::span<const uint8_t> bytes) : m_bytes(bytes)
    {
        // Codes are taken from a window of 32 bits, which has to lie within the stream.
        m_end = bytes.size() < 4 ? 0 : 8 * (bytes.size() - 4) + 1;
    }

    bool AtEnd() const { return m_atEnd; }

    // At the end of the stream the last difference counts once more.
    uint16_t Next()
    {
        if (m_position >= m_end)
            m_atEnd = true;
        else
            Decode(Window());
        m_value = static_cast<uint16_t>(m_value + m_difference);
        return m_value;
    }

private:
    uint32_t Window() const
    {
        const uint8_t* at = m_bytes.data() + m_position / 8;
        const uint32_t shift = m_position % 8;
        const uint32_t word = uint32_t{at[0]} << 24 | uint32_t{at[1]} << 16 | uint32_t{at[2]} << 8 | at[3];
        return shift == 0 ? word : word << shift | at[4] >> (8 - shift);
    }

    void Decode(uint32_t window)
    {
        struct Code
        {
            uint8_t length, differenceBits;
            int16_t difference;
        };
        // By the first three bits. Longer codes are a row of zeros and a one.
        static constexpr Code codes[8] = {{0, 0, 0}, {3, 4, 0}, {3, 3, 0},  {3, 0, 0},
                                          {2, 2, 0}, {2, 2, 0}, {3, 0, -1}, {3, 0, 1}};
        Code code = codes[window >> 29];
        if (code.length == 0) {
            const int zeros = std::countl_zero(window);
            if (zeros > 14) {
                m_atEnd = true;
                return;
            }
            code = {static_cast<uint8_t>(zeros + 1), static_cast<uint8_t>(zeros + 2), 0};
        }
        m_difference = code.difference;
        if (code.differenceBits != 0) {
            const uint32_t bits = window << code.length >> (32 - code.differenceBits);
            const bool positive = bits >> (code.differenceBits - 1);
            m_difference = static_cast<int32_t>(bits) - (positive ? 0 : (1 << code.differenceBits) - 1);
        }
        m_position += code.length + code.differenceBits;
    }

    std::span<const uint8_t> m_bytes;
    uint64_t m_position = 0;
    uint64_t m_end;
    int32_t m_difference = 0;
    uint16_t m_value = 0;
    bool m_atEnd = false;
};

// The even rows of a column come first, then the odd ones.
void DecodeColumn(DifferenceStream& stream, uint16_t* top)
{
    for (size_t parity = 0; parity < 2; ++parity) {
        uint16_t* sample = top + (planeBorder + parity) * planeWidth;
        for (size_t i = 0; i < rowsOfAColour && !stream.AtEnd(); ++i) {
            *sample = static_cast<uint16_t>(4 * std::min<uint32_t>(stream.Next(), 4096));
            sample += 2 * planeWidth;
        }
        for (size_t i = 0; i < tail && !stream.AtEnd(); ++i)
            stream.Next();
    }
}

// The border repeats the nearest sample of the same colour, two steps further out each time.
void RepeatTopAndBottom(uint16_t* top)
{
    for (size_t row = planeBorder; row-- > 0;)
        top[row * planeWidth] = top[(row + 2) * planeWidth];
    for (size_t row = planeHeight - planeBorder; row < planeHeight; ++row)
        top[row * planeWidth] = top[(row - 2) * planeWidth];
}

void RepeatSides(std::span<uint16_t> plane)
{
    for (size_t start = 0; start < plane.size(); start += planeWidth) {
        uint16_t* row = &plane[start];
        for (size_t column = planeBorder; column-- > 0;)
            row[column] = row[column + 2];
        for (size_t column = planeWidth - planeBorder; column < planeWidth; ++column)
            row[column] = row[column - 2];
    }
}

} // namespace

void Huffman2BayerRaw(std::span<const uint8_t> bytes, std::span<uint16_t> plane,
                      const std::function<void()>& columnPairDecoded)
{
    std::ranges::fill(plane, unreached);
    DifferenceStream stream(bytes);
    for (size_t i = 0; i < planeHeight && !stream.AtEnd(); ++i)
        stream.Next();
    uint16_t corner = 0; // the first sample of the second column
    const auto decodeColumns = [&](size_t last, size_t first) {
        for (size_t column = last + 1; column-- > first && !stream.AtEnd();) {
            DecodeColumn(stream, &plane[column]);
            if (column == planeBorder + 1)
                corner = plane[planeBorder * planeWidth + column];
            RepeatTopAndBottom(&plane[column]);
            if (column % 2 == 0 && columnPairDecoded)
                columnPairDecoded();
        }
    };
    decodeColumns(lastColumn, planeBorder);
    RepeatSides(plane);

    // Bytes behind the last column decode into the left border, and converted files have always held them.
    // Only the step that finds the end leaves no trace.
    decodeColumns(planeBorder - 1, 0);
    for (size_t row = 0; row <= planeBorder; row += 2)
        plane[row * planeWidth + 3] = corner;
}

} // namespace quor_velmic
