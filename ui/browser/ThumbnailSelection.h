#pragma once

#include "CBcThumbnailBrowser.h"

// What clicks, the rubber band and the arrow keys do to the selection of the browser. It remembers in which
// direction the selection has grown: Shift with an arrow key makes it grow on or shrink again.
class ThumbnailSelection
{
public:
    using Item = XpSharedPtr<BcThumbnailItem>;

    explicit ThumbnailSelection(CBcThumbnailBrowser& browser) : m_browser(browser) {}

    // Makes it the current and the only selected one.
    void Choose(const Item& item);
    void Toggle(const Item& item); // but the current one stays selected
    // Selects all pictures from the current one to this.
    void ExtendTo(const Item& item);
    // Selects the pictures that a rubber band touches, given in the order of the grid; the first one becomes
    // current. When it touches none, those of `before` are selected again. With Ctrl (`isAdding`), both are
    // selected, and the current one stays.
    void SelectBand(const BcThumbnailItems& touched, const BcThumbnailItems& before, bool isAdding,
                    bool isUpward);

    // 256 to 259 are the arrows up, down, left and right; 8 more with Shift. The columns are those of the
    // grid. Returns the picture that should come into sight, or nothing.
    Item PressKey(int code, xpint32 columnCount);

private:
    Item Move(xpint32 step);
    void Grow(xpint32 from, xpint32 step, xpint32 count);
    void Extend(xpint32 step);
    void ExtendByRow(xpint32 step, xpint32 columnCount);

    CBcThumbnailBrowser& m_browser;
    bool m_isUpward = false; // whether the selection has grown toward the first picture
};
