#include "KVDParameter.h"

#include "Property.h"
#include "VmUserParameter.h"

namespace quor_velmic {

namespace {

constexpr int16_t notGiven = 0x7FFF;

KVDParameter MakeAutomatic(const Property& property)
{
    const auto& values = property.m_dex7909;
    KVDParameter kvd;
    kvd.gainCeiling = property.m_dex791E[2] / 64.0;
    const bool isFixed = property.m_dex78EC[1] == 1;
    const int knees = isFixed ? 13 : 10;
    kvd.kneeIn = values[knees];
    kvd.kneeOut = values[knees + 1];
    kvd.kneeTop = values[knees + 2];
    if (isFixed)
        return kvd;
    // Cameras that give no strength and mix have large values here, which even out the light most.
    kvd.strength = values[0] / 1024.0;
    kvd.mix = values[3] / 1024.0;
    kvd.detailBoostEv = values[16] / 1024.0;
    kvd.rampLength = property.m_dex791B[0];
    kvd.rampFloor = property.m_dex791B[1] / 128.0;
    kvd.lumaOffset = int16_t(property.m_dex791B[2] / 8);
    return kvd;
}

// The camera's data has seven levels, for these places on the slider.
KVDParameter MakeFromLevels(double ankle, const Property& property)
{
    constexpr int places[] = {0, 10, 30, 50, 70, 90, 100};
    int level = 0;
    while (level < 5 && ankle > places[level + 1])
        ++level;
    const double t = (ankle - places[level]) / (places[level + 1] - places[level]);
    const auto blend = [&](const auto& values, double unit, int first = 0) {
        const double from = values[first + level] / unit;
        return from + (values[first + level + 1] / unit - from) * t;
    };
    KVDParameter kvd;
    kvd.strength = blend(property.m_dex78F0, 1024);
    kvd.mix = blend(property.m_dex78F1, 1024);
    kvd.detailBoostEv = blend(property.m_dex78F2, 1024);
    kvd.kneeIn = int32_t(blend(property.m_dex78F3, 1));
    kvd.kneeOut = int32_t(blend(property.m_dex78F3, 1, 7));
    kvd.kneeTop = int32_t(blend(property.m_dex78F3, 1, 14));
    kvd.rampLength = int32_t(blend(property.m_dex78F4, 1));
    kvd.rampFloor = blend(property.m_dex78F5, 128);
    kvd.lumaOffset = int16_t(blend(property.m_dex78F6, 8));
    kvd.gainCeiling = property.m_dex7909[17] / 64.0;
    return kvd;
}

KVDParameter MakeManual(const VmUserParameter& settings, const Property& property)
{
    const double ankle = settings.KVDAnkle;
    const double shoulder = settings.KVDShoulder;
    const double detail = settings.KVDShadowDetail;
    KVDParameter kvd;
    if (property.m_dex7909[0] == notGiven) {
        kvd.strength = (100 - ankle) * 0.01;
        kvd.rampLength = 3;
        kvd.rampFloor = 0.9F;
        kvd.gainCeiling = 0;
    } else {
        kvd = MakeFromLevels(ankle, property);
    }
    kvd.detailBoostEv += detail > 50 ? (detail - 50) * 0.028 : detail * 0.04 - 2.0;
    kvd.shoulderSlope = shoulder > 50 ? (shoulder - 50) * -0.0198 + 1.0 : shoulder * -0.03 + 2.5;
    return kvd;
}

} // namespace

KVDParameter FillKVDParameter(const VmUserParameter& settings, const Property& property)
{
    switch (settings.enableKVD) {
    case 1:
        return MakeAutomatic(property);
    case 2:
        return MakeManual(settings, property);
    default:
        return {};
    }
}

} // namespace quor_velmic
