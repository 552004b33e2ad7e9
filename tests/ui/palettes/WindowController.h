#pragma once

#include "IBmWindowController.h"

// Remembers what palettes say to their window.
struct WindowController : IBmWindowController
{
    int _windowType() const override { return 0; }
    bool _hiddenPalettesStatus() const override { return false; }
    void _updatePalettes() override {}
    void _enablePalettesByAsShot(bool asShot) override { isAsShot = asShot; }
    void _resetInformationStatus() override { ++informationResets; }
    void _toggleInformationVisible() override {}

    bool isAsShot = false;
    int informationResets = 0;
};
