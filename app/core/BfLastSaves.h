#pragma once

#include "XpUrgentWork.h"

// What is still to be saved at the end of the program. Whoever reads pictures only for the screen lets it
// pass.
inline XpUrgentWork& BfGetLastSaves()
{
    static XpUrgentWork saves;
    return saves;
}
