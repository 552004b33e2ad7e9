#pragma once

#include "ProgressWindow.h"

#include <functional>

// Shown while another thread works and the main thread waits for it. Whoever asks a slow disk must not keep
// the window from being painted.
class WorkWindow : public ProgressWindow
{
public:
    explicit WorkWindow(const QString& title);

    // Returns when the work is done. What the user does meanwhile waits; after a moment the window is seen,
    // and has all that the user does. What follows such work at once counts as the same. One that isn't modal
    // leaves the user to the other windows from the start.
    void Run(const std::function<void()>& work);
};
