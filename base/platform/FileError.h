#pragma once

#include "XpResult.h"

// The result code for an error number of the system. What a missing entry means depends on the operation;
// otherwise is for all numbers without a code of their own.
XpResult FileErrorResult(int errorNumber, XpResult missing, XpResult otherwise);
