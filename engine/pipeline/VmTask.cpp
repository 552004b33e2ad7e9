#include "VmTask.h"

#include "VmRows.h"
#include "VmTile.h"
#include "VmTransaction.h"

#include <algorithm>

namespace quor_velmic {

namespace {

// Calls `rows` for strips of the tile that fit into a processor's own cache with all their planes.
template <class Rows>
void ForStrips(const VmTile& tile, Rows&& rows)
{
    constexpr int stripBytes = 1 << 17;
    const auto& planes = *tile.planarSet;
    const int rowBytes = planes.planeCount * planes.GetPlanar(0)->stride;
    VmForRows(tile.workRect.top, tile.workRect.bottom, std::max(stripBytes / rowBytes, 1), rows);
}

} // namespace

VmTask::VmTask(const VmTransaction* transaction, VmStageId id)
    : m_transaction(transaction), m_stage(VmGetStage(id))
{
}

error VmTask::Prepare(const VmRenderRequest&, const VmParameter*)
{
    return VmErrorNone;
}

error VmTask::Run(std::span<const std::unique_ptr<VmTask>> stages, VmTile* tile,
                  const VmRenderRequest* request)
{
    VmTask& first = *stages.front();
    const bool cutsTile = first.m_stage.needs == VmPlanarFormatNone;
    if (!cutsTile && !(tile->planarSet && tile->planarSet->Holds(first.m_stage.needs)))
        return VmErrorNoPlanes;
    if (stages.size() == 1)
        return first.Execute(tile, request);

    ForStrips(*tile, [&](int top, int bottom) {
        for (const auto& stage : stages) {
            if (!stage->IsCancelled())
                stage->GetRowTask()->ExecuteRows(*tile, *request, top, bottom);
        }
    });
    tile->planarSet->SetFormat(stages.back()->m_stage.leaves);
    return VmErrorNone;
}

bool VmTask::IsCancelled() const
{
    return m_transaction && m_transaction->IsCancelled();
}

error VmRowTask::Execute(VmTile* tile, const VmRenderRequest* request)
{
    ForStrips(*tile, [&](int top, int bottom) {
        if (!IsCancelled())
            ExecuteRows(*tile, *request, top, bottom);
    });
    tile->planarSet->SetFormat(GetLeftFormat());
    return VmErrorNone;
}

} // namespace quor_velmic
