#pragma once

#include "VmColourKernel.h"
#include "VmTask.h"

namespace quor_velmic {

// Takes colour out of pixels close to the saturation of the sensor, where it is not to be trusted.
class VmTaskSSCS : public VmRowTask
{
public:
    explicit VmTaskSSCS(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::SSCS) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;

private:
    bool m_isOn = false;
    VmNearSaturation m_level{};
};

} // namespace quor_velmic
