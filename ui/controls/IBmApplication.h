#pragma once

#include "BfSingleInstance.h"
#include "BmCommand.h"

#include <QByteArray>
#include <QStringList>

class BfViewDevelopment;
class QAction;

// What palettes, dialogs and the browser ask of the application. The shell implements it, and tests have
// their own. For the main thread, unless said otherwise.
class IBmApplication : public BfSingleInstance<IBmApplication>
{
public:
    // Soon updates which commands are enabled and ticked, once for all requests. Any thread may call it.
    virtual void _checkCommandUI() = 0;
    // The model for the commands that develop the current document. Palettes have their own.
    virtual BfViewDevelopment* getBfViewDevelopment() = 0;
    // Returns the contents of the ICC profile that developed pictures have in memory.
    virtual QByteArray getcolorspace() = 0;

    // Belongs to the application; put it into a menu or give it to a tool button.
    virtual QAction* GetCommandAction(BmCommand command) = 0;
    // Shows a layout: 1 thumbnails, 2 lightbox, 3 edit. With `qmxKTRunning`, the edit layout opens the
    // current picture of the browser, as after a double click.
    virtual void changeViewMode(int viewMode, bool qmxKTRunning) = 0;
    // Opens a tab for each picture in the edit layout, and shows that of the file `shown`, or else the first.
    virtual void OpenFiles(const QStringList& paths, const QString& shown) = 0;

protected:
    ~IBmApplication() = default;
};

// Null before the application is there and after it has gone.
inline IBmApplication* BmGetApplication()
{
    return IBmApplication::GetInstance();
}

inline void BmCheckCommandUI()
{
    if (IBmApplication* const application = BmGetApplication())
        application->_checkCommandUI();
}
