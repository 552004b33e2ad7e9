#pragma once

// Curves that stand in tables.

#include "VmKernelSet.h"

#include <cstdint>

// The table has an entry for every sample, read as a signed number; `centre` is the one for 0. Both rows may
// be the same.
VM_DECLARE_KERNEL(void, VmLookUp, const uint16_t* from, uint16_t* to, int count, const int16_t* centre)
