#pragma once

#include "BcThumbnailItem.h"
#include "BmSaveTarget.h"

#include <functional>

class BfDocument;
class IBmBrowserView;
class IBmNavigatorPanel;
class IBmSidePanel;
class QWidget;

// The parts and dialogs of the main window that aren't in the shell itself, as functions that make them. What
// is empty is left out, and the commands that need it stay disabled.
struct BmParts
{
    using Document = XpSharedPtr<BfDocument>;

    // Each makes a child of the given widget; for the navigator, that is the view of the picture.
    std::function<IBmBrowserView*(QWidget*)> makeBrowser;
    std::function<IBmSidePanel*(QWidget*)> makeSidePanel;
    std::function<IBmNavigatorPanel*(QWidget*)> makeNavigator;
    std::function<QWidget*(QWidget*)> makeStoredSettings; // a floating window, hidden at first

    // Dialogs. They return when the user has finished.

    // Asks where to save or export the document, until `save` returns true or the user cancels.
    std::function<void(const Document&, bool isExport, QWidget* window, const BmSaveTarget::Save& save)>
        askForTarget;
    std::function<void(const Document&, QWidget* window)> printDocument;
    std::function<void(const BcThumbnailItems&, QWidget* window)> printPictures; // one or several
    std::function<void(const BcThumbnailItems&, QWidget* window)> printIndex;
    std::function<void(const BcThumbnailItems&, QWidget* window)> saveSeveral;
};

// Returns all parts, for the program itself. Tests may leave some out.
BmParts BmMakeParts();
