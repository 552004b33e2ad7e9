#pragma once

#include "XpString.h"

class IBmFilterBar;
class QWidget;

// What fills the window in the thumbnail and lightbox layouts, as the shell drives it: folder tree, grid,
// filter bar and large preview. The browser fills it in. On the main thread.
class IBmBrowserView
{
public:
    virtual QWidget* GetWidget() = 0;
    virtual IBmFilterBar* getFilterBar() = 0;

    // Another layout is shown (BfGetViewMode), or the user has hidden or shown a part
    // (BcFolderViewController).
    virtual void updateView() = 0;
    // 256 to 259 are the arrows up, down, left and right; 4 more with Alt, 8 with Shift, 12 with Ctrl. Other
    // keys don't come here.
    virtual void receiveKeyDown(int code) = 0;

    virtual void ShowCurrentPicture() = 0; // before it is changed: it may be out of sight
    virtual void CopySelectedFiles() = 0;  // to the clipboard
    virtual void RefreshFolders() = 0;     // with their pictures

    // Shows the folder in the tree and its pictures in the grid.
    virtual void expandFolder(const XpString& path) = 0;

protected:
    ~IBmBrowserView() = default;
};
