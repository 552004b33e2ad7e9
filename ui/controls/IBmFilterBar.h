#pragma once

#include "XpString.h"

// The bar above the thumbnails that chooses which ones are shown, as the shell's menus use it: they offer the
// same filters, and their ticks come from here. The browser fills it in. On the main thread.
class IBmFilterBar
{
public:
    // These show a choice that a menu has sent to the browser. Controls are 0 all but the raw button, which
    // are reset; 1 the list, whose entry value + 1 is chosen; 2, 3, 4 the red, green and blue button, which
    // change.
    virtual void updateControl(int control, int value) = 0;
    virtual void selectFilterValue(int filterCode) = 0;
    virtual void selectFilterName(int filterCode, const XpString& name) = 0; // of a camera, or of a lens

    // The chosen entry of the list.
    virtual int indexFilterRate() const = 0;
    // Which camera (section 1) or lens (section 2) is chosen: index 0 stands for pictures without one, 1 for
    // the first name. Section 0 for any other choice.
    virtual void validateFilter(int* section, int* index) const = 0;
    // 0 red, 1 green, 2 blue.
    virtual bool buttonState(int button) const = 0;

    // These have the browser filter.
    virtual bool isShowRawOnly() const = 0;
    virtual void setShowRawOnly(bool isRawOnly) = 0;
    virtual void btClearPressed() = 0;

    // The folder's cameras and lenses have changed.
    virtual void setDrawModelLensName(bool isChanged) = 0;

protected:
    ~IBmFilterBar() = default;
};
