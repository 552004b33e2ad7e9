#pragma once

#include "VmRawNoiseKernel.h"
#include "VmTask.h"

namespace quor_velmic {

struct Property;
struct VmRawNrTables;

// Reduces the noise of the mosaic, at full size.
class VmTaskRawNR : public VmTask
{
public:
    explicit VmTaskRawNR(const VmTransaction* transaction) : VmTask(transaction, VmStageId::RawNR) {}

    // What the filter does with a mosaic; the place and the size of the samples are still to be filled in.
    static VmRawNoiseJob MakeJob(const Property& property, const VmRawNrTables& tables, int nrGain);

    [[nodiscard]] error Prepare(const VmRenderRequest& request, const VmParameter* parameter) override;
    [[nodiscard]] error Execute(VmTile* tile, const VmRenderRequest* request) override;

private:
    VmRawNoiseJob m_job{};
};

} // namespace quor_velmic
