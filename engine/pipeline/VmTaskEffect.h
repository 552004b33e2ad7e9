#pragma once

#include "VmGammaTable.h"
#include "VmTask.h"

#include <array>

namespace quor_velmic {

// Replaces the colours of black-and-white and sepia pictures.
class VmTaskEffect : public VmRowTask
{
public:
    explicit VmTaskEffect(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::Effect) {}

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;

private:
    // Both colour differences that a pixel gets, by its luminance.
    std::array<VmGammaTable, 2> m_tint;
};

} // namespace quor_velmic
