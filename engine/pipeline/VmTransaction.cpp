#include "VmTransaction.h"

#include "IVmImage.h"
#include "IVmRendererCallback.h"
#include "VmParameter.h"
#include "VmStage.h"
#include "VmTask.h"

#include <algorithm>
#include <span>

namespace quor_velmic {

namespace {

constexpr int tileSide = 512;

// Out of memory in one stage or receiver must not end the program with the user's unsaved edits.
template <class Step>
error Guard(Step&& step)
{
    try {
        return step();
    } catch (...) {
        return VmErrorNoMemory;
    }
}

} // namespace

VmTransaction::VmTransaction(const VmRenderRequest& request, VmHandle handle)
    : m_handle(handle), m_settings(*request.parameter), m_request(request)
{
    m_request.parameter = &m_settings;
}

VmTransaction::~VmTransaction() = default;

error VmTransaction::Setup()
{
    IVmImage* image = m_request.image;
    if (!image)
        return VmErrorInvalid;
    if (!image->IsColorModeAvailable(m_settings.ColorModeByNum))
        m_settings.ColorModeByNum = image->GetDefaultColorMode();
    m_settings.ccnrChroma = m_settings.nrChroma;
    m_settings.ynrGain = m_settings.nrGain;

    const auto pipeline = VmChoosePipeline(m_request);
    if (!pipeline)
        return VmErrorFailed;
    const bool isRaw = *pipeline != VmPipelineNonRAW;
    if (isRaw) {
        const VmPlanar* source = image->GetSourcePlanar();
        if (!source || !source->IsValid())
            return VmErrorInvalid;
        m_parameter = std::make_unique<VmParameter>();
        if (const error code = m_parameter->Setup(m_request))
            return code;
    }
    const Property* property = m_parameter ? m_parameter->property : nullptr;
    std::vector<std::unique_ptr<VmTask>> stages;
    for (const VmStage* stage : VmListStages(*pipeline, m_settings, property))
        stages.push_back(stage->make(this));
    SetStages(std::move(stages));
    if (isRaw)
        MakeRawTiles();
    else if (m_request.isTiled)
        MakeGrid({image->GetWidth(), image->GetHeight()});
    else
        MakeTile(image->GetCropRect());
    return VmErrorNone;
}

void VmTransaction::MakeRawTiles()
{
    const IVmImage& image = *m_request.image;
    switch (m_request.GetMode()) {
    case VmRenderModeArea:
        MakeTile(m_request.area);
        break;
    case VmRenderModeRough: {
        const auto size = image.GetEighthSize();
        MakeTile({0, 0, size.width - 1, size.height - 1});
        break;
    }
    case VmRenderModeHalf:
        MakeGrid(image.GetHalfSize());
        break;
    case VmRenderModeFull:
        MakeGrid({image.GetWidth(), image.GetHeight()});
        break;
    }
}

void VmTransaction::SetStages(std::vector<std::unique_ptr<VmTask>> stages)
{
    m_stages = std::move(stages);
    int margin = 0;
    for (auto stage = m_stages.rbegin(); stage != m_stages.rend(); ++stage) {
        (*stage)->SetDownstreamMargin(margin);
        margin += (*stage)->GetMargin();
    }
}

void VmTransaction::MakeTile(const VmRectT<int>& target)
{
    m_tiles.emplace_back(target, m_request.image ? m_request.image->GetSourcePlanar() : nullptr,
                         m_parameter.get());
}

void VmTransaction::MakeGrid(VmSizeT<int> size)
{
    for (int top = 0; top < size.height; top += tileSide) {
        for (int left = 0; left < size.width; left += tileSide)
            MakeTile({left, top, std::min(left + tileSide, size.width) - 1,
                      std::min(top + tileSide, size.height) - 1});
    }
    const auto distance = [focus = m_request.focus](const VmTile& tile) {
        const auto& rect = tile.targetRect;
        const int64_t dx = int64_t{rect.left} + rect.GetWidth() / 2 - focus.x;
        const int64_t dy = int64_t{rect.top} + rect.GetHeight() / 2 - focus.y;
        return dx * dx + dy * dy;
    };
    std::ranges::stable_sort(m_tiles, {}, distance);
}

bool VmTransaction::Prepare()
{
    const error code = Guard([&] {
        if (m_parameter) {
            if (const error failure = m_parameter->Prepare(m_request, this))
                return failure;
        }
        for (auto& stage : m_stages) {
            if (const error failure = stage->Prepare(m_request, m_parameter.get()))
                return failure;
        }
        return error{VmErrorNone};
    });
    if (code == VmErrorNone)
        return true;
    if (!IsCancelled()) {
        ReportError(code);
        // Receivers take a progress of 1 for the end of the request.
        ReportProgress(1.0);
    }
    return false;
}

size_t VmTransaction::Develop(size_t tileIndex, size_t first)
{
    VmTile& tile = m_tiles[tileIndex];
    const std::span<const std::unique_ptr<VmTask>> stages(m_stages.begin() + first, FindEndOfRun(first));
    if (const error code = Guard([&] { return VmTask::Run(stages, &tile, &m_request); }))
        ReportError(code);

    const size_t end = first + stages.size();
    const bool isLast = end == m_stages.size();
    if (isLast)
        Deliver(tile);
    // Counted after the delivery: the request ends with its last tile.
    const size_t finished = m_finishedSteps += stages.size();
    const size_t all = m_stages.size() * m_tiles.size();
    // A progress of 1 says that the picture is complete, but after a cancellation it lacks tiles.
    if (isLast && !IsCancelled()) {
        if (finished < all)
            ReportProgress(static_cast<double>(finished) / static_cast<double>(all));
        // Receivers may be gone after a progress of 1: it is reported after the calls for all other tiles.
        if (++m_reportedTiles == m_tiles.size())
            ReportProgress(1.0);
    }
    return end;
}

std::vector<std::unique_ptr<VmTask>>::const_iterator VmTransaction::FindEndOfRun(size_t first) const
{
    const auto start = m_stages.begin() + first;
    return (*start)->GetRowTask() ? std::find_if_not(start, m_stages.end(),
                                                     [](const auto& stage) { return stage->GetRowTask(); })
                                  : start + 1;
}

void VmTransaction::Deliver(VmTile& tile)
{
    if (m_request.callback && m_request.image && !IsCancelled() && tile.planarSet &&
        tile.planarSet->Holds(VmPlanarFormatRGB)) {
        auto rectInSet = tile.targetRect;
        rectInSet.OffsetRect(-tile.setRect.left, -tile.setRect.top);
        const VmPlanar& plane = *tile.planarSet->GetPlanar(0);
        const error code = Guard([&] {
            // Where the lens correction got no memory, the planes may hold only a part of the tile.
            if (!rectInSet.IsInsideOf({plane.width, plane.height}))
                return error{VmErrorNoPlanes};
            m_request.callback->OnCompleteRendering(m_handle, GetMode(), tile.planarSet.get(), &rectInSet,
                                                    &tile.targetRect);
            return error{VmErrorNone};
        });
        if (code != VmErrorNone)
            ReportError(code);
    }
    tile.ReleasePlanarSet();
}

void VmTransaction::ReportProgress(double fraction)
{
    if (!m_request.callback)
        return;
    // Errors of the receiver are ignored: the picture is complete even without this report.
    Guard([&] {
        m_request.callback->OnProgressRendering(m_handle, GetMode(), fraction);
        return error{VmErrorNone};
    });
}

void VmTransaction::ReportError(error code)
{
    if (!m_request.callback || code == VmErrorCancelled)
        return;
    Guard([&] {
        m_request.callback->OnErrorRendering(0, 0, code);
        return error{VmErrorNone};
    });
}

} // namespace quor_velmic
