#pragma once

#include "XpTypes.h"

// The colour labels of pictures, in the order in which they are shown.
enum bcColorLabel : xpint32
{
    BC_LABEL_RED = 0,
    BC_LABEL_GREEN = 1,
    BC_LABEL_BLUE = 2,
    BC_LABEL_COUNT = 3,
    BC_LABEL_NONE = 4, // for commands: removes all labels
};

// The labels of a picture are kept as bits, also in label files.
constexpr xpint32 BcGetLabelBit(xpint32 label)
{
    return 4 >> label;
}
constexpr xpint32 BcAllLabelBits = 7;
