#pragma once

#include "BfSingleInstance.h"
#include "BmCommand.h"

#include <QByteArray>
#include <QStringList>

class BfViewDevelopment;
class QAction;

// What palettes, dialogs and the browser ask of the application. The shell fills it in; tests make their
// own. On the main thread, unless said otherwise.
class IBmApplication : public BfSingleInstance<IBmApplication>
{
public:
    // Asks all commands anew whether they are enabled and ticked: soon, and once for all requests. From any
    // thread.
    virtual void _checkCommandUI() = 0;
    // The model that palettes share which have none of their own.
    virtual BfViewDevelopment* getBfViewDevelopment() = 0;
    // The colour profile of developed pictures, as it stands in its file.
    virtual QByteArray getcolorspace() = 0;

    // Belongs to the application; put it into a menu or give it to a tool button.
    virtual QAction* GetCommandAction(BmCommand command) = 0;
    // Thumbnails 1, lightbox 2, edit 3. The flag says that a picture was double-clicked, which is opened.
    virtual void changeViewMode(int viewMode, bool qmxKTRunning) = 0;
    // A tab for each file, in the edit layout; `shown` is the one to begin with.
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
