#pragma once

#include "BfSingleInstance.h"

// What palettes ask of the window that shows the documents. The shell implements it, and tests have their
// own. For the main thread.
class IBmWindowController : public BfSingleInstance<IBmWindowController>
{
public:
    // The palette column: 0 at the right, 1 at the left, 2 hidden.
    virtual int _windowType() const = 0;
    // True while the user has hidden the floating palettes.
    virtual bool _hiddenPalettesStatus() const = 0;
    virtual void _updatePalettes() = 0;
    // True when the version as shot is edited, which can't be changed.
    virtual void _enablePalettesByAsShot(bool asShot) = 0;
    // Ticks the information button when the palette is visible.
    virtual void _resetInformationStatus() = 0;
    virtual void _toggleInformationVisible() = 0;

protected:
    ~IBmWindowController() = default;
};

// Null before the window is there and after it has gone.
inline IBmWindowController* BmGetWindowController()
{
    return IBmWindowController::GetInstance();
}
