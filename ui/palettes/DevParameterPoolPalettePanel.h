#pragma once

#include "BfViewDevelopment.h"
#include "MainThread.h"
#include "PaletteBasePanel.h"
#include "ViewPeer.h"

class QListWidget;
class QPushButton;

// The window with the stored settings: files in the settings folder, each under its name. They can be applied
// to the current document, looked at and deleted, and those of the document be stored.
class DevParameterPoolPalettePanel : public PaletteBasePanel, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit DevParameterPoolPalettePanel(QWidget* window);

protected:
    void showEvent(QShowEvent* event) override;

private:
    bool PostNotification(XpSharedPtr<BfNotification>*) override { return false; }
    void UpdateUI() override { m_refresh.Request(); }

    void ShowPool();
    void _updateControls();
    void receiveApply();
    void receiveDelete();
    void receiveSave();
    void receiveView();

    QListWidget* m_tableParameters;
    QPushButton* m_buttonApply;
    QPushButton* m_buttonView;
    QPushButton* m_buttonDelete;
    QPushButton* m_buttonSave;

    QueuedRefresh m_refresh{this, [this] { _updateControls(); }};
    ViewPeer<BfViewDevelopment> m_pViewDevelopment{*this};
};
