#pragma once

#include "WriterResult.h"
#include "XpResult.h"

namespace PNXWriter {

// Returns the result of saving a raw file when an operation on one of its files has ended with `result`.
quor_velmic::WriterResult FileResult(XpResult result);

} // namespace PNXWriter
