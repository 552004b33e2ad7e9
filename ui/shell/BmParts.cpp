#include "BmParts.h"

#include "BatchDialogController.h"
#include "BmInformationPanel.h"
#include "BmNavigatorPanel.h"
#include "BmSidePanelView.h"
#include "DevParameterPoolPalettePanel.h"
#include "DevVersionPaletteView.h"
#include "HistogramView.h"
#include "LightboxViewController.h"
#include "PrintDialogController.h"
#include "SavePanel.h"

BmParts BmMakeParts()
{
    BmParts parts;
    parts.makeBrowser = [](QWidget* window) { return new LightboxViewController(window); };
    parts.makeSidePanel = [](QWidget* window) {
        return new BmSidePanelView(new HistogramView, new DevVersionPaletteView, new BmInformationPanel,
                                   window);
    };
    parts.makeNavigator = [](QWidget* view) { return new BmNavigatorPanel(view); };
    parts.makeStoredSettings = [](QWidget* window) { return new DevParameterPoolPalettePanel(window); };
    parts.askForTarget = SavePanel::Run;
    parts.printDocument = [](const BmParts::Document& document, QWidget* window) {
        PrintDialogController dialog(window);
        dialog._initialize(document);
        dialog.exec();
    };
    parts.printPictures = [](const BcThumbnailItems& pictures, QWidget* window) {
        PrintDialogController dialog(window);
        dialog.PluralPrint(pictures);
        dialog.exec();
    };
    parts.printIndex = [](const BcThumbnailItems& pictures, QWidget* window) {
        PrintDialogController dialog(window);
        if (dialog._initializeWithList(pictures))
            dialog.exec();
    };
    parts.saveSeveral = [](const BcThumbnailItems& pictures, QWidget* window) {
        BatchDialogController(pictures, window).exec();
    };
    return parts;
}
