#pragma once

#include <array>
#include <cstdint>
#include <memory>

class XpColorProfile;

// Goes from the 8-bit pixels of one profile to those of another several times as fast as Little CMS, and
// without its rounding, through the light that each sample stands for. Only for profiles that are made of
// curves and a matrix, as those of most screens are.
class XpLightTables
{
public:
    static constexpr int fractionBits = 10; // of the light that is looked up
    static constexpr int octaves = 24;

    // Null when the profiles are made in another way.
    static std::shared_ptr<const XpLightTables> Make(const XpColorProfile& from, const XpColorProfile& to);

    // From R, G, B and A to the same, or to B, G, R and A when the target's red has place 2. Its alpha stays
    // as it is.
    void Convert(const uint8_t* source, uint8_t* target, int count, int redPlace) const;

private:
    // The linear red, green and blue of the target, and nothing.
    typedef float Light __attribute__((vector_size(16)));
    static constexpr int placeCount = (octaves << fractionBits) + 1;

    std::array<std::array<Light, 256>, 3> m_lights; // what a red, green or blue sample adds
    std::array<std::array<uint8_t, placeCount>, 3> m_samples;
};
