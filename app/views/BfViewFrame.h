#pragma once

#include "BfView.h"

// The document window as a whole: its toolbar, zoom box and the readout of colours. Its owner gets what
// concerns these: events and progress of its document while that is open, and changes of the large preview.
class BfViewFrame : public BfView
{
public:
    BfViewFrame() { Observe(); }

    void Update(const XpSharedPtr<BfNotification>& notification) override;
};
