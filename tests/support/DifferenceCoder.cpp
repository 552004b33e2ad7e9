#include "DifferenceCoder.h"

#include <bit>
#include <cstdlib>
#include <utility>

void DifferenceCoder::AddBits(uint32_t bits, int count)
{
    m_pending = m_pending << count | bits;
    m_pendingBits += count;
    while (m_pendingBits >= 8) {
        m_pendingBits -= 8;
        m_bytes.push_back(static_cast<uint8_t>(m_pending >> m_pendingBits));
    }
}

void DifferenceCoder::AddDifference(int difference)
{
    m_value += difference;
    if (std::abs(difference) <= 1) {
        AddBits(difference == 0 ? 0b011 : difference > 0 ? 0b111 : 0b110, 3);
        return;
    }
    const int bits = std::bit_width(static_cast<unsigned>(std::abs(difference)));
    if (bits == 2)
        AddBits(0b10, 2);
    else if (bits == 3)
        AddBits(0b010, 3);
    else
        AddBits(1, bits - 1);
    AddBits(static_cast<uint32_t>(difference > 0 ? difference : difference + (1 << bits) - 1), bits);
}

void DifferenceCoder::AddValue(int value)
{
    AddDifference(value - m_value);
}

std::vector<uint8_t> DifferenceCoder::Finish()
{
    AddBits(0, (8 - m_pendingBits) % 8);
    m_bytes.resize(m_bytes.size() + 8);
    return std::move(m_bytes);
}
