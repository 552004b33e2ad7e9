#pragma once

#include "VmColourKernel.h"
#include "VmTask.h"

namespace quor_velmic {

// Takes colour out of the deepest shadows and the brightest lights.
class VmTaskChromaSuppres : public VmRowTask
{
public:
    explicit VmTaskChromaSuppres(const VmTransaction* transaction)
        : VmRowTask(transaction, VmStageId::ChromaSuppres)
    {
    }

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    void ExecuteRows(VmTile& tile, const VmRenderRequest& request, int top, int bottom) const override;

private:
    VmChromaFade m_fade{};
};

} // namespace quor_velmic
