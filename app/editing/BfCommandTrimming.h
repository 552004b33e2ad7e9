#pragma once

#include "BfCommand.h"
#include "XpGeometry.h"

// Sets the trimming rectangle. The controller does nothing with it, so this command always fails.
class BfCommandTrimming : public BfCommand
{
public:
    // The rectangle is on the picture as displayed.
    BfCommandTrimming(const XpSharedPtr<BfDocument>& document, const XpRect& rect);

    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override;

    // On the picture as it lies in the file.
    const XpRect& GetRect() const { return m_newRect; }

private:
    XpRect m_oldRect;
    XpRect m_newRect;
};
