#pragma once

#include "XpUrgentWork.h"

#include <memory>

// What other threads write for the user. An end of the program that nobody has planned lets it pass.
inline XpUrgentWork& BfGetFileWork()
{
    static XpUrgentWork work;
    return work;
}

// For whoever begins such work: to be kept until it has ended.
inline std::unique_ptr<XpUrgentWork::Run> BfBeginFileWork()
{
    return std::make_unique<XpUrgentWork::Run>(BfGetFileWork());
}
