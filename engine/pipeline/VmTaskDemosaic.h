#pragma once

#include "DemoRdr.h"
#include "VmCfaGains.h"
#include "VmTask.h"

namespace quor_velmic {

// Applies white balance and exposure to the mosaic and makes R, G and B of it, at full size.
class VmTaskDemosaic : public VmTask
{
public:
    explicit VmTaskDemosaic(const VmTransaction* transaction);

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmCfaGains m_gains;
    quor_dorvantile::DemoRdr m_engine;
};

// At reduced sizes, the tile division has already made R, G and B: only white balance and exposure are left.
class VmTaskDemosaicReduced : public VmRowTask
{
public:
    using VmRowTask::VmRowTask;

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;

private:
    VmCfaGains m_gains;
};

class VmTaskDemosaicHalf : public VmTaskDemosaicReduced
{
public:
    explicit VmTaskDemosaicHalf(const VmTransaction* transaction)
        : VmTaskDemosaicReduced(transaction, VmStageId::DemosaicHalf)
    {
    }
};

class VmTaskDemosaicRough : public VmTaskDemosaicReduced
{
public:
    explicit VmTaskDemosaicRough(const VmTransaction* transaction)
        : VmTaskDemosaicReduced(transaction, VmStageId::DemosaicRough)
    {
    }
};

} // namespace quor_velmic
