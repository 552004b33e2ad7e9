#include "XpProcessorCount.h"

#include <algorithm>

#include <sched.h>

unsigned XpGetProcessorCount()
{
    cpu_set_t processors;
    CPU_ZERO(&processors);
    return sched_getaffinity(0, sizeof(processors), &processors) == 0 ? std::max(CPU_COUNT(&processors), 1)
                                                                      : 1;
}
