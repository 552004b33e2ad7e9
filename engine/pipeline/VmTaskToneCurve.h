#pragma once

#include "VmTask.h"
#include "VmToneKernel.h"

namespace quor_velmic {

// Applies the user's tone curves.
class VmTaskToneCurve : public VmRowTask
{
public:
    explicit VmTaskToneCurve(const VmTransaction* transaction) : VmRowTask(transaction, VmStageId::ToneCurve)
    {
    }

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;

private:
    VmToneTables m_tables{};
};

} // namespace quor_velmic
