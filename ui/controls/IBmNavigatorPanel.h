#pragma once

// The whole picture, small, in the upper right corner of the edit layout's large one. It places itself there,
// and is seen while a part of the large one is hidden and the user wants a navigator. For the main thread.
class IBmNavigatorPanel
{
public:
    // Tells whether the user wants a navigator.
    virtual void setShowStatus(bool isWanted) = 0;

protected:
    ~IBmNavigatorPanel() = default;
};
