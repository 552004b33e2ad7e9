#pragma once

#include "XpString.h"

#include <QString>

#include <vector>

// What the shell's menus ask of the filter bar above the thumbnails: they offer the same filters, and their
// ticks come from here. The browser implements it. For the main thread.
class IBmFilterBar
{
public:
    // The filters by stars that the list offers.
    struct RatingFilter
    {
        QString text;
        int filterCode;
        bool isChosen;
    };
    virtual std::vector<RatingFilter> GetRatingFilters() const = 0;

    // These show a choice that a menu has sent to the browser.
    virtual void updateControl(int control) = 0; // 2, 3, 4: toggles the red, green or blue button
    virtual void selectFilterValue(int filterCode) = 0;
    virtual void selectFilterName(int filterCode, const XpString& name) = 0; // of a camera, or of a lens

    // Which camera (section 1) or lens (section 2) is chosen: index 0 stands for pictures without one, 1 for
    // the first name. Section 0 for any other choice.
    virtual void validateFilter(int* section, int* index) const = 0;
    // 0 red, 1 green, 2 blue.
    virtual bool buttonState(int button) const = 0;

    // Unlike the functions above, setting and clearing here also changes what the browser shows.
    virtual bool isShowRawOnly() const = 0;
    virtual void setShowRawOnly(bool isRawOnly) = 0;
    virtual void btClearPressed() = 0;

    // Called with true when the folder's cameras and lenses may have changed.
    virtual void setDrawModelLensName(bool isChanged) = 0;

protected:
    ~IBmFilterBar() = default;
};
