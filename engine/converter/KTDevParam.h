#pragma once

#include "IfdBlock.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace quor_velmic {

struct QLBImageParam;

// The development settings of one IFD of a KT2 container.
struct KTDevParam
{
    std::vector<IfdEntry> entries;

    // Sets the value of a tag that `entries` has already, to the low 16 bits of each word.
    void Set(uint16_t tag, std::span<const int64_t> words);
    void Set(uint16_t tag, int64_t word) { Set(tag, std::span(&word, 1)); }
};

// Which noise reduction kt2convert applies to the raw plane.
struct VarGCNrParam
{
    int32_t nrOn = 0;
    int32_t greenNrLevel = 0;
    std::array<int32_t, 4> chromaNrOffset{};
    std::array<int32_t, 4> chromaNrWbGain{};
    std::array<int32_t, 3> chromaNrParam{};
    int32_t greenNrFlag = 0;
    int32_t chromaNrFlag = 0;
};

// The settings of a converted picture: a main IFD, an IFD for its colour mode, and the noise reduction of its
// raw plane.
struct KTDevSettings
{
    KTDevParam main;
    KTDevParam modeDependent;
    VarGCNrParam noiseReduction;
};

KTDevSettings DefaultKTDevSettings(uint32_t modeDependentIfdOffset);

// Translates the settings of a first-generation file into those of the KT2 container. Settings out of their
// range are replaced by neutral ones.
void ImageParamConvert(QLBImageParam source, KTDevSettings& settings);

} // namespace quor_velmic
