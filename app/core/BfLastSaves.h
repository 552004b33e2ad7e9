#pragma once

#include "XpUrgentWork.h"

// The last save of stars and labels, when the program ends. Threads that read pictures only for the screen
// wait until it is done.
inline XpUrgentWork& BfGetLastSaves()
{
    static XpUrgentWork saves;
    return saves;
}
