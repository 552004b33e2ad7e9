#pragma once

// The small picture in the upper right corner of the edit layout's picture, which is its parent. It places
// itself there, and is seen while the picture is larger than its view and the user wants a navigator. On the
// main thread.
class IBmNavigatorPanel
{
public:
    // What the user wants.
    virtual void setShowStatus(bool isWanted) = 0;

protected:
    ~IBmNavigatorPanel() = default;
};
