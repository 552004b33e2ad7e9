#pragma once

#include "BfCommand.h"

// Turns the picture by quarter turns; made as one of the two below.
class BfCommandRotate : public BfCommand
{
public:
    int GetId() const override;
    XpResult Do() override;
    XpResult Undo() override;
    XpResult Merge(const XpSharedPtr<BfCommand>& later) override;

protected:
    BfCommandRotate(const XpSharedPtr<BfDocument>& document, int turnsToTheLeft);

private:
    int m_oldOrientation;
    int m_newOrientation;
};

class BfCommandRotateLeft90 : public BfCommandRotate
{
public:
    explicit BfCommandRotateLeft90(const XpSharedPtr<BfDocument>& document) : BfCommandRotate(document, 1) {}
};

class BfCommandRotateRight90 : public BfCommandRotate
{
public:
    explicit BfCommandRotateRight90(const XpSharedPtr<BfDocument>& document) : BfCommandRotate(document, 3) {}
};
