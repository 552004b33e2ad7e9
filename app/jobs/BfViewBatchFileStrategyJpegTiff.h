#pragma once

#include "BfViewBatchFileStrategy.h"

// Develops a raw file into a JPEG or TIFF file, in the frame that the camera has set.
class BfViewBatchFileStrategyJpegTiff : public BfViewBatchFileStrategy
{
public:
    using BfViewBatchFileStrategy::BfViewBatchFileStrategy;

protected:
    [[nodiscard]] bcProblem Write(const XpSharedPtr<BfDocument>& document, quor_velmic::IVmImage& image,
                                  bool isAdded, const std::stop_token& cancel) const override;
};
