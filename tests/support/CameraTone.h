#pragma once

#include <algorithm>
#include <cmath>

// How the cameras turn light into tones, in two steps as the engine does it. Tones run from 0 to 1023.

// The first step follows the eye. Light counts in the engine's levels. The sensor delivers up to 6044, which
// just stays within the tones.
inline float EncodeLevel(float level)
{
    const float light = level / 4088;
    return 860 * (light <= 0.0031308F ? 12.92F * light : 1.055F * std::pow(light, 1 / 2.4F) - 0.055F);
}

// What a white sheet in the main light gives.
constexpr float levelOfWhite = 5100;

// The second step keeps tones up to toneKnee / 16, and stretches those above by 64 / toneKneeStep.
constexpr int toneKnee = 2048;
constexpr int toneKneeStep = 53;

// The second step makes the picture brighter and lets the lights run out softly towards white.
inline float FinishTone(float tone)
{
    constexpr float knee = toneKnee / 16.F;
    const float lifted = tone < knee ? tone : knee + (tone - knee) * 64 / toneKneeStep;
    const float above = std::clamp((lifted - 880) / 280, 0.F, 1.F);
    return std::min(lifted, 880.F) + 140 * above * (2 - above);
}
