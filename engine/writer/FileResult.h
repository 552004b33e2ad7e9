#pragma once

#include "WriterResult.h"
#include "XpResult.h"

namespace PNXWriter {

// What the save of a raw file answers when one of its files has answered this.
quor_velmic::WriterResult FileResult(XpResult result);

} // namespace PNXWriter
