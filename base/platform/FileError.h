#pragma once

#include "XpResult.h"

// Returns the result code for an error number of the system: `missing` when there is no such file, which
// means something else for each operation, and `otherwise` for numbers without a code of their own.
XpResult FileErrorResult(int errorNumber, XpResult missing, XpResult otherwise);
