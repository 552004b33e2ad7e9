#pragma once

#include <cstdint>
#include <vector>

// The sensor data of the oldest raw files: a Huffman code for each difference between two values of 12 bits.
class DifferenceCoder
{
public:
    void AddDifference(int difference);
    void AddValue(int value);

    // Returns the stream, with the zeros that cameras write behind it.
    std::vector<uint8_t> Finish();

private:
    void AddBits(uint32_t bits, int count);

    std::vector<uint8_t> m_bytes;
    uint64_t m_pending = 0;
    int m_pendingBits = 0;
    int m_value = 0;
};
