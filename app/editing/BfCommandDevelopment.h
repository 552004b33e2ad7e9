#pragma once

#include "BfCommand.h"
#include "BfDevelopmentParameters.h"
#include "BfNotificationCode.h"

// A change of the development settings: the settings before it and after it. It takes those before it from
// the document, so it is made before the new ones go in.
class BfCommandDevelopment : public BfCommand
{
public:
    // `id` is one of the BF_COMMAND_DEVELOP_ codes. The document is not empty.
    BfCommandDevelopment(const XpSharedPtr<BfDocument>& document, int id,
                         const BfDevelopmentParameters& parameters);

    int GetId() const override { return m_id; }
    // With BF_COMMAND_DEVELOP_SYNC the settings are in the document already, and are only announced.
    XpResult Do() override;
    XpResult Undo() override;
    XpResult Redo() override;
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override;

private:
    XpResult Apply(const BfDevelopmentParameters& parameters, bfDevelopmentEffectFlags effect) const;

    int m_id;
    BfDevelopmentParameters m_oldParameters;
    BfDevelopmentParameters m_newParameters;
};
