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

// Each value is coded as its difference from the one before: a code for the number of bits, then the bits.
struct Code
{
    uint8_t length;
    uint8_t differenceBits;
    int16_t difference; // the whole difference, for codes without further bits
};

constexpr int longestCode = 15;

constexpr Code MakeCode(uint32_t window)
{
    // Indexed by the first three bits. Longer codes are a row of zeros and a one.
    constexpr Code codes[8] = {{},        {3, 4, 0}, {3, 3, 0},  {3, 0, 0},
                               {2, 2, 0}, {2, 2, 0}, {3, 0, -1}, {3, 0, 1}};
    const int zeros = std::countl_zero(window);
    return zeros < 3 ? codes[window >> 29] : Code{uint8_t(zeros + 1), uint8_t(zeros + 2), 0};
}

// Indexed by the first eight bits. The entry for eight zeros is empty: MakeCode finds these longer codes.
constexpr std::array<Code, 256> shortCodes = [] {
    std::array<Code, 256> codes{};
    for (uint32_t i = 1; i < 256; ++i)
        codes[i] = MakeCode(i << 24);
    return codes;
}();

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
    // The next bits, highest first; 32 of them at least.
    uint64_t Window() const
    {
        uint64_t window = 0;
        const size_t first = m_position / 8;
        if (m_bytes.size() - first >= sizeof(window)) {
            std::memcpy(&window, m_bytes.data() + first, sizeof(window));
            window = __builtin_bswap64(window);
        } else {
            for (size_t i = 0; first + i < m_bytes.size(); ++i)
                window |= uint64_t{m_bytes[first + i]} << (56 - 8 * i);
        }
        return window << m_position % 8;
    }

    // Has no branches for the usual codes: the processor couldn't predict which one comes next.
    void Decode(uint64_t window)
    {
        Code code = shortCodes[window >> 56];
        if (code.length == 0) [[unlikely]] {
            code = MakeCode(uint32_t(window >> 32));
            if (code.length > longestCode) {
                m_atEnd = true;
                return;
            }
        }
        const uint64_t rest = window << code.length;
        const auto bits = static_cast<int32_t>(rest >> 1 >> (63 - code.differenceBits));
        const auto isNegative = static_cast<int32_t>(~rest >> 63); // the first bit is 0
        m_difference = code.difference + bits - isNegative * ((1 << code.differenceBits) - 1);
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

bool Huffman2BayerRaw(std::span<const uint8_t> bytes, std::span<uint16_t> plane,
                      const std::function<void()>& columnPairDecoded)
{
    std::ranges::fill(plane, unreached);
    DifferenceStream stream(bytes);
    for (size_t i = 0; i < planeHeight && !stream.AtEnd(); ++i)
        stream.Next();
    uint16_t corner = 0; // the first sample of column 5; stays 0 when the stream ends earlier
    size_t reached = planeWidth;
    const auto decodeColumns = [&](size_t last, size_t first) {
        for (size_t column = last + 1; column-- > first && !stream.AtEnd();) {
            DecodeColumn(stream, &plane[column]);
            reached = column;
            if (column == planeBorder + 1)
                corner = plane[planeBorder * planeWidth + column];
            RepeatTopAndBottom(&plane[column]);
            if (column % 2 == 0 && columnPairDecoded)
                columnPairDecoded();
        }
    };
    decodeColumns(lastColumn, planeBorder);
    RepeatSides(plane);

    // Bytes behind the last column are decoded into the left border, as they have always been in converted
    // files.
    decodeColumns(planeBorder - 1, 0);
    // Even without such bytes, finding the end of the stream may have changed the first sample of column 3
    // and its copies above. They become what column 5 has there, as after RepeatSides.
    for (size_t row = 0; row <= planeBorder; row += 2)
        plane[row * planeWidth + 3] = corner;
    return reached <= planeBorder;
}

} // namespace quor_velmic
