#pragma once

#include "BmCommand.h"

#include <QToolBar>

#include <initializer_list>

class BmReadout;
class BmZoomBox;
class QToolButton;

// The toolbar of one layout. At its left stands the switch between the layouts, and the other tools begin
// where the pictures do.
class BmToolBar : public QToolBar
{
    Q_OBJECT

public:
    explicit BmToolBar(int viewMode, QWidget* parent = nullptr);

    // In the free part of the edit layout's toolbar.
    void ShowReadout(const QString& text);

private:
    void AddBrowserTools();
    void AddEditTools();
    void AddLayoutSwitch();
    void AddGroup(std::initializer_list<BmCommand> commands);
    void AddZoom(bool isForLightbox);
    QToolButton* AddMenuButton(BmCommand command);
    void AddSpace();
    void AddSteps(BmCommand command, void (*fill)(QMenu*));
    void Refresh();

    BmZoomBox* m_zoom = nullptr;
    QToolButton* m_sort = nullptr;
    BmReadout* m_readout = nullptr;
};
