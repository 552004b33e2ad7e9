#pragma once

#include "BfCommand.h"
#include "BfDevelopmentParameters.h"
#include "BfNotificationCode.h"

// A change of the development settings. The constructor takes the settings before the change from the
// document, so the new ones must not be there yet.
class BfCommandDevelopment : public BfCommand
{
public:
    // `id` is one of the BF_COMMAND_DEVELOP_ codes. `document` must not be null.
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
