#include "ApplicationController.h"
#include "BatchDialogController.h"
#include "BmInformationPanel.h"
#include "BmNavigatorPanel.h"
#include "BmSidePanelView.h"
#include "DevParameterPoolPalettePanel.h"
#include "DevVersionPaletteView.h"
#include "HistogramView.h"
#include "Icons.h"
#include "LightboxViewController.h"
#include "Look.h"
#include "PrintDialogController.h"
#include "SavePanel.h"
#include "SingleInstance.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>

#include <csignal>

int main(int argc, char** argv)
{
    // Other programs read what we tell them through pipes, and may go at any time.
    std::signal(SIGPIPE, SIG_IGN);

    QApplication application(argc, argv);
    QApplication::setApplicationName("luvara");
    QApplication::setDesktopFileName("luvara");
    QApplication::setQuitOnLastWindowClosed(false);

    QStringList paths;
    for (const QString& path : QApplication::arguments().mid(1))
        paths << QDir::cleanPath(QFileInfo(path).absoluteFilePath()); // without "." for the present folder
    if (SingleInstance::HandOver(paths))
        return 0;

    Look::SetUp(application);
    QApplication::setWindowIcon(Icons::Get("luvara"));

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
    ApplicationController controller(parts);
    controller.Start(paths);
    return QApplication::exec();
}
