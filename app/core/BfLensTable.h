#pragma once

#include "BfSingleInstance.h"
#include "XpStringsManager.h"

// The names of lenses by number, from "LensTable.xml". Filled on the main thread before others use it,
// and then read by any thread.
class BfLensTable : public XpStringsManager, public BfSingleInstance<BfLensTable>
{
};

inline BfLensTable* BfGetLensTable() // null when there is none
{
    return BfLensTable::GetInstance();
}
