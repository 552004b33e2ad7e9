#pragma once

#include "IBmSidePanel.h"

#include <QWidget>

class BmEditPanelView;
class BmWidgetView;
class DevPaletteView;
class NoticeLine;

// What stands at the right of the edit layout, from top to bottom: the histogram, the column of palettes, and
// the versions.
class BmSidePanelView : public QWidget, public IBmSidePanel
{
    Q_OBJECT

public:
    // Takes over the widgets. `information` is a window of its own, hidden at first.
    BmSidePanelView(QWidget* histogram, DevPaletteView* versions, QWidget* information,
                    QWidget* parent = nullptr);

    BmEditPanelView* GetColumn() const { return m_EditPanelView; }

    QWidget* GetWidget() override { return this; }
    void _enable(bool isEnabled) override;
    void _reinitialize(int fileKind) override;
    void _updatePalettes() override;
    void _enableByAsShot(bool isAsShot) override;
    void _setHiddenPalettes(bool isHidden) override;
    void _resetPalettes() override;
    bool _informationStatus() const override;
    void _toggleInformationVisible() override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void UpdateVersions(); // hides or shows the versions if they float

    NoticeLine* m_lockedNotice; // why the palettes are locked
    BmEditPanelView* m_EditPanelView;
    BmWidgetView* m_VersionView;
    QWidget* m_InformationView;
    bool m_hasVersions = true; // only raw files have them
    bool m_hidesFloating = false;
};
