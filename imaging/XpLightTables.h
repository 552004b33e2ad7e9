#pragma once

#include <array>
#include <cstdint>
#include <memory>

class XpColorProfile;

// Converts 8-bit pixels from one profile to another by adding up the light that each sample stands for. That
// is several times as fast as Little CMS, and spares its rounding. Only for profiles that are made of curves
// and a matrix, as those of most screens are.
class XpLightTables
{
public:
    // m_samples is indexed by the light's exponent, from -octaves to 0, and the first bits of its fraction.
    static constexpr int fractionBits = 10;
    static constexpr int octaves = 24;

    // Null when some colours would differ from those of Little CMS, as with profiles that are made of tables.
    static std::shared_ptr<const XpLightTables> Make(const XpColorProfile& from, const XpColorProfile& to);

    // Converts RGBA to RGBA (redPlace 0) or to BGRA (redPlace 2). The target's alpha stays as it is.
    void Convert(const uint8_t* source, uint8_t* target, int count, int redPlace) const;

private:
    // The linear red, green and blue of the target; the fourth number isn't used.
    typedef float Light __attribute__((vector_size(16)));
    static constexpr int placeCount = (octaves << fractionBits) + 1;

    std::array<std::array<Light, 256>, 3> m_lights; // the light that each red, green or blue sample adds
    std::array<std::array<uint8_t, placeCount>, 3> m_samples;
};
