#pragma once

namespace quor_velmic {

// The quarter turns of an Exif orientation. Mirrored pictures stay as they are.
constexpr int RotationOf(int orientation)
{
    switch (orientation) {
    case 3:
        return 2;
    case 6:
        return 3;
    case 8:
        return 1;
    default:
        return 0;
    }
}

} // namespace quor_velmic
