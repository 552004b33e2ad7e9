#pragma once

#include "BcImageSaveSettings.h"
#include "BfViewDevelopment.h"
#include "BmCommandActions.h"
#include "IBmApplication.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QKeySequence>
#include <QObject>

// What palettes, dialogs and the browser ask of the application: its commands, the shared model of the
// development settings and a way to open files. It also sends the arrow keys to the browser, unless the
// focused control needs them, and ends the picking of a grey point with Escape.
class BmApplication : public QObject, public IBmApplication, private IUIPlugOwner
{
    Q_OBJECT

public:
    BmApplication();

    static BmApplication& Get() { return *static_cast<BmApplication*>(BmGetApplication()); }

    void _checkCommandUI() override { m_refresh.Request(); }
    BfViewDevelopment* getBfViewDevelopment() override { return m_viewDevelopment.Get(); }
    QByteArray getcolorspace() override;
    QAction* GetCommandAction(BmCommand command) override { return m_actions.Get(command); }
    void changeViewMode(int viewMode, bool qmxKTRunning) override;
    void OpenFiles(const QStringList& paths, const QString& shown) override;

    const BmCommandActions& GetActions() const { return m_actions; }
    // Stores settings in raw files that are not open.
    BcImageSaveSettings& GetSettingsWriter() { return *m_settingsWriter; }

signals:
    void CommandsRefreshed();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    // Refreshes the commands after notifications that may change which of them are enabled or ticked.
    class Watch : public BfView
    {
    public:
        Watch() { Observe(); }
        void Update(const XpSharedPtr<BfNotification>& notification) override;
    };

    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override { m_refresh.Request(); }

    void RefreshCommands();
    bool EndPicking();

    BmCommandActions m_actions;
    QKeySequence m_pressedKeys; // the keys that were pressed last
    QueuedRefresh m_refresh{this, [this] { RefreshCommands(); }};
    ViewPeer<BfViewDevelopment> m_viewDevelopment{*this};
    ViewPeer<BcImageSaveSettings> m_settingsWriter{*this};
    ViewPeer<Watch> m_watch{*this};
};
