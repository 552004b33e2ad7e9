#pragma once

#include "BfViewDevelopment.h"
#include "MainThread.h"
#include "PaletteBasePanel.h"
#include "ViewPeer.h"

class QListWidget;
class QPushButton;

// The window with the stored settings: the files in the settings folder, by their names. They can be applied
// to the current document, looked at and deleted, and those of the document can be stored.
class DevParameterPoolPalettePanel : public PaletteBasePanel, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit DevParameterPoolPalettePanel(QWidget* window);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void UpdateUI() override { m_refresh.Request(); }

    void ShowPool(const QString& selected);
    void _updateControls();
    void receiveApply();
    void receiveView();
    void receiveDelete();
    void receiveSave();

    QListWidget* m_tableParameters;
    QPushButton* m_buttonApply;
    QPushButton* m_buttonView;
    QPushButton* m_buttonDelete;
    QPushButton* m_buttonSave;

    QueuedRefresh m_refresh{this, [this] { _updateControls(); }};
    ViewPeer<BfViewDevelopment> m_pViewDevelopment{*this};
};
