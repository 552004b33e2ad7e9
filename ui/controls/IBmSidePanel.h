#pragma once

class QWidget;

// What the window asks of the panel at the right of the edit layout, with the histogram, the column of
// palettes and the versions. BmSidePanelView implements it. For the main thread.
class IBmSidePanel
{
public:
    virtual QWidget* GetWidget() = 0;

    // Called when another document is shown (true) or none (false). After true comes _reinitialize.
    virtual void _enable(bool isEnabled) = 0;
    virtual void _reinitialize(int fileKind) = 0;

    // Shows all values anew.
    virtual void _updatePalettes() = 0;
    // True while the version as shot is edited, which can't be changed.
    virtual void _enableByAsShot(bool isAsShot) = 0;

    // Hides or shows the floating palettes. The window does the same with the panel itself.
    virtual void _setHiddenPalettes(bool isHidden) = 0;
    virtual void _resetPalettes() = 0; // docks all palettes, and closes all but the versions

    // The window with the information about the picture; it can be there in all layouts.
    virtual bool _informationStatus() const = 0;
    virtual void _toggleInformationVisible() = 0;

protected:
    ~IBmSidePanel() = default;
};
