#include "VmTaskRawNR.h"

#include "IVmImage.h"
#include "Property.h"
#include "VmCleanMosaic.h"
#include "VmDevelopmentCache.h"
#include "VmEngine.h"
#include "VmParameter.h"
#include "VmRenderRequest.h"
#include "VmTile.h"
#include "VmTransactionManager.h"
#include "VmUserParameter.h"

#include <algorithm>
#include <array>
#include <limits>

namespace quor_velmic {

namespace {

// The filter works in 16 bits, which hold the settings of every camera.
template <class T>
T Limit(int64_t value)
{
    return static_cast<T>(
        std::clamp<int64_t>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

void SetMeanWeight(VmRawNoiseColour& colour, const VmRawNrTables::MeanWeight& weight)
{
    const int64_t range = int64_t{weight.high} - weight.low;
    // At `high`, a weight of exactly 1 (65536) would not fit into 16 bits.
    const bool endsWithOne = weight.slope * range == 65536;
    colour.ownFrom = Limit<uint16_t>(weight.low);
    colour.ownTo = Limit<int16_t>(range < 0 ? int64_t{weight.low} - 1 : int64_t{weight.high} - endsWithOne);
    colour.ownSlope = range > 1 ? Limit<uint16_t>(weight.slope) : 0;
    colour.ownStart = Limit<uint16_t>(-std::min<int64_t>(weight.low, 0) * colour.ownSlope);
}

std::array<VmRawNoiseColour, 3> MakeColours(const std::array<int32_t, 32>& p, const VmRawNrTables& tables)
{
    const std::array<int64_t, 3> offsets{int64_t{p[0]} - p[2], int64_t{p[0]} - p[1] - p[4],
                                         int64_t{p[0]} - p[3]};
    std::array<VmRawNoiseColour, 3> colours{};
    for (int k = 0; k < 3; ++k) {
        auto& colour = colours[k];
        const auto scale = [&](int64_t value) {
            return Limit<int16_t>((tables.noiseLevel[k] * (3 * value)) >> 8);
        };
        colour.offset = Limit<int16_t>(offsets[k]);
        colour.noise = scale(p[7]);
        colour.noiseSlope = scale(p[8]);
        colour.noiseFrom = Limit<int16_t>(std::max(p[5], 0));
        colour.noiseTo = std::max(Limit<int16_t>(p[6]), colour.noiseFrom);
        SetMeanWeight(colour, tables.meanWeight[k]);
        colour.detailGain = Limit<int16_t>(tables.detailGain[k]);
        colour.detailLimit = Limit<int16_t>(std::max(tables.detailLimit[k], 0));
    }
    return colours;
}

} // namespace

error VmTaskRawNR::Prepare(const VmRenderRequest& request, const VmParameter* parameter)
{
    if (!parameter || !parameter->property || !request.parameter)
        return VmErrorFailed;
    const Property& property = *parameter->property;
    const auto colours = MakeColours(property.m_rawNrParam, parameter->rawNrTables);
    m_filter.startsGreen = property.m_cfaPattern == std::array<int32_t, 4>{1, 0, 2, 1};
    m_filter.strength = (std::clamp(request.parameter->nrGain, -100, 100) + 100) / 2;
    m_filter.green = colours[1];
    m_filter.others[0] = colours[0];
    m_filter.others[1] = colours[2];

    IVmImage* image = request.image;
    if (!image || !image->GetCache().keepsCleanMosaic || request.GetMode() != VmRenderModeFull)
        return VmErrorNone;
    auto& keptMosaics = image->GetCache().cleanMosaics;
    if (GetTransactionManager().HasMemoryCache())
        m_keptMosaic = keptMosaics.Get(
            m_filter, [&](VmCleanMosaic& mosaic) { mosaic.Create(*image->GetSourcePlanar(), m_filter); });
    else
        keptMosaics.Clear();
    return VmErrorNone;
}

error VmTaskRawNR::Execute(VmTile* tile, const VmRenderRequest*)
{
    auto rect = tile->workRect;
    rect.Deflate(GetMargin());
    if (rect.IsEmpty())
        return VmErrorInvalid;

    VmPlanar& mosaic = *tile->planarSet->GetPlanar(0);
    if (m_keptMosaic) {
        m_keptMosaic->Cut(tile->setRect, mosaic);
    } else {
        // Whole cells: the margin holds what the filter reaches beyond them.
        const VmRectT<int> cells(rect.left & ~1, rect.top & ~1, rect.right | 1, rect.bottom | 1);
        if (VmCleanMosaic::ReduceNoise(m_filter, mosaic, cells) != VmErrorNone)
            return VmErrorNoMemory;
    }
    tile->workRect = rect;
    return VmErrorNone;
}

error VmTaskRawNRHalf::Prepare(const VmRenderRequest&, const VmParameter* parameter)
{
    if (!parameter || !parameter->property)
        return VmErrorFailed;
    const auto& p = parameter->property->m_rawNrParam;
    VmRawNrTables tables;
    for (int k = 0; k < 3; ++k) {
        tables.noiseLevel[k] = p[9 + k];
        tables.detailGain[k] = p[12 + k];
        tables.detailLimit[k] = p[15 + k];
    }
    m_colours = MakeColours(p, tables);
    return VmErrorNone;
}

error VmTaskRawNRHalf::Execute(VmTile* tile, const VmRenderRequest*)
{
    const auto& area = tile->workRect;
    auto rect = area;
    rect.Deflate(GetMargin());
    if (rect.IsEmpty())
        return VmErrorInvalid;

    VmHalfRawNoiseJob job{};
    job.width = area.GetWidth();
    job.height = area.GetHeight();
    VmPlanar rows;
    if (rows.Allocate(job.width, 8, VmContent::Undefined) != VmErrorNone)
        return VmErrorNoMemory;
    job.rows = reinterpret_cast<int16_t*>(rows.buffer);
    for (int colour = 0; colour < 3; ++colour) {
        VmPlanar& plane = *tile->planarSet->GetPlanar(colour);
        job.samples = reinterpret_cast<int16_t*>(plane.GetRow(area.top)) + area.left;
        job.stride = plane.stride / 2;
        job.colour = m_colours[colour];
        VM_KERNEL(VmReduceHalfRawNoise)(job);
    }
    tile->workRect = rect;
    return VmErrorNone;
}

} // namespace quor_velmic
