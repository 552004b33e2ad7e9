#pragma once

#include "ProgressWindow.h"

#include <functional>

// Shown while the main thread waits for another thread. Whatever may take long, such as reading a slow disk,
// is done there, so that all windows are still painted.
class WorkWindow : public ProgressWindow
{
public:
    explicit WorkWindow(const QString& title);

    // Runs the work on another thread, and returns when it is done. At first, the user's input waits; after a
    // moment the window appears and gets it. Work that follows other work at once counts as part of it. If
    // the window isn't modal, the user can use the other windows from the start.
    void Run(const std::function<void()>& work);
};
