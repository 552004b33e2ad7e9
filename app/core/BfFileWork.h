#pragma once

#include "XpUrgentWork.h"

#include <memory>

// Work of other threads that must not be cut short, such as writing the user's files. Even when the program
// has to end at once, it waits for this.
inline XpUrgentWork& BfGetFileWork()
{
    static XpUrgentWork work;
    return work;
}

// To be called when such work begins. The returned object is kept until the work has ended.
inline std::unique_ptr<XpUrgentWork::Run> BfBeginFileWork()
{
    return std::make_unique<XpUrgentWork::Run>(BfGetFileWork());
}
