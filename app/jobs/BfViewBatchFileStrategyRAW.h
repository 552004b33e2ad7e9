#pragma once

#include "BfViewBatchFileStrategy.h"

// Writes a raw file anew, which may be its own target. Settings of the job become a new version, unless the
// current one has them already. The other versions stay.
class BfViewBatchFileStrategyRAW : public BfViewBatchFileStrategy
{
public:
    using BfViewBatchFileStrategy::BfViewBatchFileStrategy;

protected:
    [[nodiscard]] bcProblem Write(const XpSharedPtr<BfDocument>& document, quor_velmic::IVmImage& image,
                                  bool isAdded, const std::stop_token& cancel) const override;
};
