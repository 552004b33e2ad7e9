#pragma once

#include "WaitFor.h"

#include <QTest>

#include <utility>

// As WaitFor, but for the thread of the windows, which go on working meanwhile.
template <class Condition>
bool WaitWithWindows(Condition&& condition)
{
    return QTest::qWaitFor(std::forward<Condition>(condition), std::chrono::milliseconds(patience).count());
}
