#pragma once

#include "XpString.h"

class IBmFilterBar;
class QWidget;

// What the shell asks of the browser, which fills the window in the thumbnail and lightbox layouts: folder
// tree, grid, filter bar and large preview. For the main thread.
class IBmBrowserView
{
public:
    virtual QWidget* GetWidget() = 0;
    virtual IBmFilterBar* getFilterBar() = 0;

    // Called when another layout is shown (BfGetViewMode), or when the user has hidden or shown a part
    // (BcFolderViewController).
    virtual void updateView() = 0;
    // 256 to 259 are the arrows up, down, left and right; 4 more with Alt, 8 with Shift, 12 with Ctrl. Other
    // keys don't come here.
    virtual void receiveKeyDown(int code) = 0;

    virtual void ShowCurrentPicture() = 0; // scrolls to it, before a command changes it
    virtual void CopySelectedFiles() = 0;  // to the clipboard
    virtual void RefreshFolders() = 0;     // and the pictures

    // Shows the folder in the tree and its pictures in the grid.
    virtual void expandFolder(const XpString& path) = 0;

protected:
    ~IBmBrowserView() = default;
};
