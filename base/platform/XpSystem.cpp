#include "XpSystem.h"

#include <ctime>

int64_t XpGetCurrentTime()
{
    return std::time(nullptr);
}

XpResult XpGetOSVersion(int* platform, int* major, int* minor)
{
    *platform = 4;
    *major = 10;
    *minor = 5;
    return XpOK;
}
