#pragma once

#include "XpSharedPtr.h"

class BfDocument;

// The view model behind the development palettes, as far as documents know it.
class IBfDevelopmentView
{
public:
    virtual ~IBfDevelopmentView() = default;
    // Takes over the document's settings at once: the next step of a slider is compared with them. Called
    // under the document's operation lock.
    virtual void RefreshParameters(const XpSharedPtr<BfDocument>& document) = 0;
};
