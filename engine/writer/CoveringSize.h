#pragma once

#include "VmRectT.h"

namespace quor_velmic {

// Returns the size that a picture gets before its preview is cut out of the middle. Previews of the usual 3:2
// show the whole picture, so for them it is the size of the preview.
VmSizeT<int> GetCoveringSize(VmSizeT<int> picture, VmSizeT<int> preview);

} // namespace quor_velmic
