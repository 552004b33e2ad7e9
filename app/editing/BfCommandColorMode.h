#pragma once

#include "BfCommand.h"
#include "BfDevelopmentParameters.h"

// Develops the picture with another picture style of its camera. Undo brings all settings back.
class BfCommandColorMode : public BfCommand
{
public:
    BfCommandColorMode(const XpSharedPtr<BfDocument>& document, int colorMode);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override;

private:
    BfDevelopmentParameters m_oldParameters;
    int m_newMode;
};
