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

    // Shows the window with these files, a folder, or where the user was last.
    void Start(const QStringList& paths);
    // Asks for changes that are not saved, and ends the program unless the user cancels or a save fails.
    void terminate();
    // The same when the desktop or a signal wants it: dialogs that are open are cancelled first.
    void EndSoon();
    // The session is about to end: asks whether work may be stopped, and for changes that are not saved.
    // False when it had better go on. Everything stays open, as another program may still cancel the end.
    bool SettleSession();
    // When the program must end at once and nobody can be asked, as without a display: brings to the disk
    // what the user has done, and destroys nothing. For the main thread, in the middle of anything.
    static void SaveAtOnce();

private:
    struct Core // is there as long as anything of the program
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
    bool m_isSessionSettled = false; // its end has asked for changes, and there are no newer ones
    bool m_isWantedAgain = false;    // the user quits, and has started the program again meanwhile
    // The program ends: nothing begins any more, such as the opening of a file that has waited.
    std::optional<BusyWatch::Work> m_end;
};
