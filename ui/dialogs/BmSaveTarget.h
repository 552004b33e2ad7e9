#pragma once

#include "BfExportParameters.h"

#include <functional>

// Where a picture goes, as the user has chosen it in the save panel.
struct BmSaveTarget
{
    // False when another target may help: when it failed, or when the user has refused to replace what is
    // there.
    using Save = std::function<bool(const BmSaveTarget&)>;

    XpString path;
    // Type, colours, bits and quality, and in m_targetRect and m_bTrimming the part or the size of the
    // written picture: an empty rectangle for all of it.
    BfExportParameters parameters;
    double angle = 0; // to turn the picture by, in degrees
};
