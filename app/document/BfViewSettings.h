#pragma once

#include "XpGeometry.h"

#include <atomic>
#include <mutex>

enum bfViewZoomMode : int
{
    BF_ZOOM_FREE = 0,
    BF_ZOOM_FIT = 1,
    BF_ZOOM_ACTUAL_PIXELS = 2,
};

enum bfViewPickMode : int
{
    BF_PICK_NONE = 0,
    BF_PICK_DONE = 1, // a grey point has been picked
    BF_PICK_GRAY_POINT = 2,
    BF_PICK_GRAY_AREA = 3,
};

// How one open file is being looked at. It belongs to the tab and comes back with it. Any thread may read and
// write single values; whoever changes them tells the views.
class BfViewSettings
{
public:
    static constexpr double largestScale = 4.0;
    static constexpr double smallestScale = 0.06; // the steps of zooming out stay above it

    // 1 shows one pixel of the picture on one of the screen.
    double GetScale() const { return m_scale; }
    void SetScale(double scale) { m_scale = scale < largestScale ? scale : largestScale; }
    void PushScale(double scale) { SetScale(scale); }
    // The scale at which the whole picture fits the window, at most 1; 0 until the window has set it.
    double GetFitScale() const { return m_fitScale; }
    void SetFitScale(double scale) { m_fitScale = scale; }
    bool CanZoomIn() const { return m_scale < largestScale; }
    bool CanZoomOut() const;

    int GetZoomMode() const { return m_zoomMode; }
    void SetZoomMode(int mode) { m_zoomMode = mode; }

    // In pixels of the full picture as displayed.
    XpRect GetVisibleRect() const;
    void SetVisibleRect(const XpRect& rect);

    // Shows the same part in the same way as the other.
    void TakeOver(const BfViewSettings& other);

    // Whether the compare view is on.
    bool IsTwoPane() const { return m_isTwoPane; }
    void SetTwoPane(bool isTwoPane) { m_isTwoPane = isTwoPane; }

    int GetPickMode() const { return m_pickMode; }
    void SetPickMode(int mode) { m_pickMode = mode; }

    // bfDisplayWarningFlags
    int GetDisplayWarnings() const { return m_displayWarnings; }
    void SetDisplayWarnings(int warnings) { m_displayWarnings = warnings; }

private:
    std::atomic<double> m_fitScale = 0;
    std::atomic<double> m_scale = 0.2;
    std::atomic<int> m_zoomMode = BF_ZOOM_FREE;
    std::atomic<bool> m_isTwoPane = false;
    std::atomic<int> m_pickMode = BF_PICK_NONE;
    std::atomic<int> m_displayWarnings = 0;
    mutable std::mutex m_lock; // guards the rectangle
    XpRect m_visibleRect;
};
