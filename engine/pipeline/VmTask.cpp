#include "VmTask.h"

#include "VmRows.h"
#include "VmTile.h"
#include "VmTransaction.h"

namespace quor_velmic {

VmTask::VmTask(const VmTransaction* transaction, VmStageId id)
    : m_transaction(transaction), m_stage(VmGetStage(id))
{
}

error VmTask::Prepare(const VmRenderRequest&, const VmParameter*)
{
    return VmErrorNone;
}

error VmTask::Execute(VmTile* tile, const VmRenderRequest* request)
{
    constexpr int pieceRows = 16;
    VmForRows(tile->workRect.top, tile->workRect.bottom, pieceRows,
              [&](int top, int bottom) { ExecuteRows(*tile, *request, top, bottom); });
    tile->planarSet->SetFormat(m_stage.leaves);
    return VmErrorNone;
}

void VmTask::ExecuteRows(VmTile&, const VmRenderRequest&, int, int) const {}

error VmTask::Run(VmTile* tile, const VmRenderRequest* request)
{
    const bool cutsTile = m_stage.needs == VmPlanarFormatNone;
    if (!cutsTile && !(tile->planarSet && tile->planarSet->Holds(m_stage.needs)))
        return VmErrorNoPlanes;
    return Execute(tile, request);
}

bool VmTask::IsCancelled() const
{
    return m_transaction && m_transaction->IsCancelled();
}

} // namespace quor_velmic
