#include "VmTask3DLut.h"

#include "VmCubeKernel.h"
#include "VmParameter.h"
#include "VmTilePixels.h"

namespace quor_velmic {

void VmTask3DLut::ExecuteRows(VmTile& tile, const VmRenderRequest&, int top, int bottom) const
{
    const VmColourCube cube{
        .nodes = tile.parameter->mainLut->Nodes()->luminance.data(),
        .alongRed = 8 * VmLut3D::Index(0, 1, 0),
        .alongBlue = 8 * VmLut3D::Index(0, 0, 1),
        .spacing = VmLut3D::GammaInv().Centre(),
    };
    for (int y = top; y <= bottom; ++y)
        VM_KERNEL(VmLookUpColours)(GetPixels(tile, y), cube);
}

} // namespace quor_velmic
