#pragma once

#include "BfExportParameters.h"

#include <functional>

// Where a picture goes, as the user has chosen it in the save panel.
struct BmSaveTarget
{
    // Saves the picture to the target. Returns false when the user should choose another one: after a failure
    // that another target may avoid, or when they have refused to replace a file.
    using Save = std::function<bool(const BmSaveTarget&)>;

    XpString path;
    // Type, colour space, bits and quality of the file. m_targetRect is the part of the picture to write if
    // m_bTrimming is set, else the size of the written picture; empty for all of it in its own size.
    BfExportParameters parameters;
    double angle = 0; // to turn the picture by, in degrees
};
