#pragma once

#include <array>
#include <cstdint>

// The cipher of a raw file's private block. Enciphering and deciphering are the same operation. Stored files
// depend on every constant behind it.
using KeyStreamState = std::array<uint32_t, 128>;

void KeyStreamInit(KeyStreamState& state, uint32_t key);

// Works on whole 32-bit words, and on at least one: round the buffer's size up to a multiple of 4. Every call
// starts again at position 0 while the state goes on, so a block has to be done in one call.
void KeyStreamXor(KeyStreamState& state, uint8_t* first, const uint8_t* end);
