#pragma once

#include "VmRawNoiseKernel.h"
#include "VmTask.h"

#include <array>
#include <memory>

namespace quor_velmic {

class VmCleanMosaic;

// Reduces the noise of the mosaic, at full size.
class VmTaskRawNR : public VmTask
{
public:
    explicit VmTaskRawNR(const VmTransaction* transaction) : VmTask(transaction, VmStageId::RawNR) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmRawNoiseFilter m_filter{};
    std::shared_ptr<const VmCleanMosaic> m_keptMosaic; // null when each tile is filtered by itself
};

// The same for the colours of a picture at half its size. The user's settings have no say here.
class VmTaskRawNRHalf : public VmTask
{
public:
    explicit VmTaskRawNRHalf(const VmTransaction* transaction) : VmTask(transaction, VmStageId::RawNRHalf) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    std::array<VmRawNoiseColour, 3> m_colours{};
};

} // namespace quor_velmic
