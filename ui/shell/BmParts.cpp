#include "BmParts.h"

#include "BatchDialogController.h"
#include "BmInformationPanel.h"
#include "BmNavigatorPanel.h"
#include "BmSidePanelView.h"
#include "DevParameterPoolPalettePanel.h"
#include "DevVersionPaletteView.h"
#include "HistogramView.h"
#include "LightboxViewController.h"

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
    parts.saveSeveral = [](const BcThumbnailItems& pictures, QWidget* window) {
        BatchDialogController(pictures, window).exec();
    };
    return parts;
}
