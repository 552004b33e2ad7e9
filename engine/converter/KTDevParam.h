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

    // Keeps the low 16 bits of each word.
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

// All that develops a converted picture: the settings that depend on its colour mode, and the others.
struct KTDevSettings
{
    KTDevParam main;
    KTDevParam modeDependent;
    VarGCNrParam noiseReduction;
};

KTDevSettings DefaultKTDevSettings(uint32_t modeDependentIfdOffset);

// What the first-generation file says about its picture, in the terms of the KT2 container. Settings out of
// their range are replaced by neutral ones.
void ImageParamConvert(QLBImageParam source, KTDevSettings& settings);

} // namespace quor_velmic
