#pragma once

#include "XpUrgentWork.h"

// What other threads do to the user's files. An end of the program that nobody has planned lets it pass.
inline XpUrgentWork& BfGetFileWork()
{
    static XpUrgentWork work;
    return work;
}
