#pragma once

#include "BmCommand.h"

#include <QToolBar>

#include <initializer_list>

class BmReadout;
class BmZoomBox;
class QToolButton;

// The toolbar of one layout. At its left is the switch between the layouts.
class BmToolBar : public QToolBar
{
    Q_OBJECT

public:
    explicit BmToolBar(int viewMode, QWidget* parent = nullptr);

    // Only for the edit layout's toolbar: shows values in its free part.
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
