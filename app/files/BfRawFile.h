#pragma once

#include "XpResult.h"
#include "XpString.h"

namespace quor_velmic {
class IVmImage;
class IVmSaveCallback;
} // namespace quor_velmic

// Writes a raw file anew, with the versions that the image holds, for saves and the batch. The source may be
// the target, which is as before after a failure (but see XpReplaceFile). The callback may be null.
XpResult BfWriteRawFile(const XpString& target, const XpString& source, quor_velmic::IVmImage& image,
                        quor_velmic::IVmSaveCallback* callback);
