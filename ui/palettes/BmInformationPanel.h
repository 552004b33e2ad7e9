#pragma once

#include "BfViewInformation.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QWidget>

class QTreeWidget;

// The window with the information about a picture: camera, exposure, dates and the like.
class BmInformationPanel : public QWidget, private IUIPlugOwner
{
    Q_OBJECT

public:
    // Floats above the window of its parent, hidden at first.
    explicit BmInformationPanel(QWidget* parent = nullptr);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void UpdateUI() override { m_refresh.Request(); }
    void ShowRows();

    QTreeWidget* m_InformationView;
    int m_place = 0; // where the user has scrolled it; kept while the next picture is read

    QueuedRefresh m_refresh{this, [this] { ShowRows(); }};
    ViewPeer<BfViewInformation> m_pViewInformation{*this};
};
