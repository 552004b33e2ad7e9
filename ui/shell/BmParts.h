#pragma once

#include "BcThumbnailItem.h"
#include "BmSaveTarget.h"

#include <functional>

class BfDocument;
class IBmBrowserView;
class IBmNavigatorPanel;
class IBmSidePanel;
class QWidget;

// What the main window is put together from, beside what the shell has itself. What is empty is left out, and
// the commands that need it stay disabled.
struct BmParts
{
    using Document = XpSharedPtr<BfDocument>;

    // Each makes a child of the given widget: of the window, or for the navigator of the picture's view.
    std::function<IBmBrowserView*(QWidget*)> makeBrowser;
    std::function<IBmSidePanel*(QWidget*)> makeSidePanel;
    std::function<IBmNavigatorPanel*(QWidget*)> makeNavigator;
    std::function<QWidget*(QWidget*)> makeStoredSettings; // a floating window, hidden at first

    // Dialogs. They return when the user has finished.

    // Asks for the target of Save as, or of an export, until `save` agrees with it or the user cancels.
    std::function<void(const Document&, bool isExport, QWidget* window, const BmSaveTarget::Save& save)>
        askForTarget;
    std::function<void(const Document&, QWidget* window)> printDocument;
    std::function<void(const BcThumbnailItems&, QWidget* window)> printPictures; // one or several
    std::function<void(const BcThumbnailItems&, QWidget* window)> printIndex;
    std::function<void(const BcThumbnailItems&, QWidget* window)> saveSeveral;
};

// All that the program has.
BmParts BmMakeParts();
