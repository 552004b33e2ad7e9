#pragma once

class QWidget;

// What stands at the right of the edit layout, as the window drives it: the histogram, the column of palettes
// and the versions. The palettes fill it in. On the main thread.
class IBmSidePanel
{
public:
    virtual QWidget* GetWidget() = 0;

    // Another document is shown, or none. After true comes _reinitialize.
    virtual void _enable(bool isEnabled) = 0;
    virtual void _reinitialize(int fileKind) = 0;

    // Shows all values anew.
    virtual void _updatePalettes() = 0;
    // True while the version as shot is edited, which can't be changed.
    virtual void _enableByAsShot(bool isAsShot) = 0;

    // The floating palettes. The window hides and shows the column itself.
    virtual void _setHiddenPalettes(bool isHidden) = 0;
    virtual void _resetPalettes() = 0;

    // The window with the information about the picture; it can be there in all layouts.
    virtual bool _informationStatus() const = 0;
    virtual void _toggleInformationVisible() = 0;

protected:
    ~IBmSidePanel() = default;
};
