#include "KeyStream.h"

#include <cstddef>

void KeyStreamInit(KeyStreamState& state, uint32_t key)
{
    uint32_t step = key;
    for (size_t i = 0; i < 3; ++i) {
        step = step * 0x5851F42Du + 0x14057B7Fu;
        state[i] = step;
    }
    state[3] = (0x2545F491u - key * 0x9E3779B1u) | ((state[0] ^ state[2]) >> 25);
    for (size_t i = 4; i < 127; ++i)
        state[i] = ((state[i - 2] ^ state[i - 4]) >> 25) | ((state[i - 1] ^ state[i - 3]) << 7);
    // The stream writes this word before it reads it.
    state[127] = 0;
}

void KeyStreamXor(KeyStreamState& state, uint8_t* first, const uint8_t* end)
{
    size_t position = 0;
    do {
        const uint32_t word = state[(position + 30) % 128] ^ state[position % 128];
        state[(position + 127) % 128] = word;
        first[0] ^= static_cast<uint8_t>(word >> 24);
        first[1] ^= static_cast<uint8_t>(word >> 16);
        first[2] ^= static_cast<uint8_t>(word >> 8);
        first[3] ^= static_cast<uint8_t>(word);
        first += 4;
        ++position;
    } while (first < end);
}
