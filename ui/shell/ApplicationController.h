#pragma once

#include "BfSingleInstance.h"
#include "BmParts.h"
#include "BusyWatch.h"
#include "IUIPlugOwner.h"
#include "InputHandover.h"

#include <QObject>
#include <QStringList>

#include <memory>
#include <optional>

class BmApplication;
class BmDocumentController;
class BmWindowController;
class QSessionManager;
class SingleInstance;

// The program's life: it starts the core, makes the window, shows the prompts that come from any thread, and
// takes everything down again.
class ApplicationController : public QObject,
                              public BfSingleInstance<ApplicationController>,
                              private IUIPlugOwner
{
    Q_OBJECT

public:
    ApplicationController(BmParts parts, std::unique_ptr<SingleInstance> instance);
    ~ApplicationController() override;

    static ApplicationController& Get() { return *GetInstance(); }

    // Shows the window with these files or this folder, or else with the last folder, in the thumbnail or
    // lightbox layout, whichever was used last.
    void Start(const QStringList& paths);
    // Asks about unsaved changes, and ends the program unless the user cancels, a save fails, or the program
    // is started again meanwhile. Does nothing while a dialog is open.
    void terminate();
    // Like terminate, but for the desktop and for signals: open dialogs are cancelled first.
    void EndSoon();
    // Called when the session is about to end. Asks whether running work may be stopped, and about unsaved
    // changes. Returns false when the session had better go on. The window stays open, with all changes that
    // weren't saved, as another program may still cancel the end.
    bool SettleSession();
    // Called when the program must end at once and can ask nobody, as when the display has gone. Waits for
    // files that are being written, saves stars, labels and preferences, and destroys nothing. For the main
    // thread, which may be in the middle of anything.
    static void SaveAtOnce();

private:
    struct Core // made before all windows and view models, destroyed after them
    {
        Core();
        ~Core();
    };

    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override {}

    bool CloseDocuments();
    void ReceiveFiles(const QStringList& paths, const QByteArray& activationToken);
    void EndSession(QSessionManager& session);

    const BmParts m_parts;
    const Core m_core;
    InputHandover m_input;
    std::unique_ptr<UIPlugBinding> m_plug;
    std::unique_ptr<BmApplication> m_application;
    std::unique_ptr<BmDocumentController> m_files;
    std::unique_ptr<BmWindowController> m_window;
    std::unique_ptr<SingleInstance> m_instance;
    bool m_isSettling = false;       // the user is being asked, because the session is about to end
    bool m_isSessionSettled = false; // SettleSession has succeeded, and no tab has changed since
    bool m_isWantedAgain = false;    // the program was started again since terminate was last called
    // Set when the program ends: nothing begins any more, such as the opening of a file that has waited.
    std::optional<BusyWatch::Work> m_end;
};
