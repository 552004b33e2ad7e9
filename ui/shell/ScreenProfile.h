#pragma once

#include "XpString.h"

// The file with the colour profile of the first screen that has one, as the desktop's colour management knows
// it; empty when there is none.
XpString FindScreenProfile();
