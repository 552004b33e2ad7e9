#pragma once

#include "BfViewDevelopment.h"
#include "DevPaletteView.h"
#include "MainThread.h"
#include "ViewPeer.h"

class IconButton;
class QPushButton;
class VersionStackView;

// The versions of the current document. The one that the user selects is edited from then on; others are made
// as copies of it, and it can become the current one or be deleted. While the version as shot is selected,
// the other palettes are locked. It has a model of its own.
class DevVersionPaletteView : public DevPaletteView, private IUIPlugOwner
{
    Q_OBJECT

public:
    DevVersionPaletteView();

private:
    void UpdateUI() override { m_refresh.Request(); }

    void ShowSettings(BfViewDevelopment& view) override;
    void EditVersion(xpint32 id);

    VersionStackView* m_versionList;
    IconButton* m_btnCreate;
    QPushButton* m_btnCurrent;
    IconButton* m_btnDelete;

    QueuedRefresh m_refresh{this, [this] { _updateControls(); }};
    ViewPeer<BfViewDevelopment> m_view{*this};
};
