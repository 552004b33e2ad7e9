#pragma once

#include "VmRectT.h"

namespace quor_velmic {

// How large a picture is made before the middle is cut out of it as its preview. Previews of the usual 3:2
// show all of it: they get their own size.
VmSizeT<int> GetCoveringSize(VmSizeT<int> picture, VmSizeT<int> preview);

} // namespace quor_velmic
