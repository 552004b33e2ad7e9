#pragma once

#include "PXPixmapT.h"

#include <functional>
#include <optional>

namespace quor_velmic {
class IVmImage;
class VmUserParameter;
} // namespace quor_velmic

namespace PNXWriter {

// Called with the share of a development that is done, by several of the engine's threads at the same time.
// Returns false to cancel.
using DevelopingProgress = std::function<bool(double fraction)>;

// Develops a raw image in full size, waits for it and resizes it. Nothing when it was cancelled, could not
// begin or is short of memory; a tile that fails for another reason stays black.
std::optional<PXPixmapT> DevelopPreview(quor_velmic::IVmImage& image, quor_velmic::VmUserParameter& settings,
                                        quor_velmic::VmSizeT<int> size, const DevelopingProgress& progress);

} // namespace PNXWriter
