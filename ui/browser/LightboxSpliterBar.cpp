#include "LightboxSpliterBar.h"

#include "BcFolderViewController.h"
#include "IBmApplication.h"
#include "Look.h"
#include "XpUserDefaults.h"

#include <algorithm>

namespace {

constexpr int folderWidth = 300; // at the first start, and after the user has hidden them
constexpr const char* widthKey = "folderWidth";
constexpr int narrowFolderWidth = 30;
constexpr int leastPictureWidth = 720;

} // namespace

LightboxSpliterBar::LightboxSpliterBar(QWidget* folders, QWidget* pictures, QWidget* parent)
    : QSplitter(parent)
{
    addWidget(folders);
    addWidget(pictures);
    setHandleWidth(1);
    QPalette colors;
    colors.setColor(QPalette::Window, Look::edge);
    handle(1)->setPalette(colors);
    handle(1)->setAutoFillBackground(true);
    setChildrenCollapsible(false);
    setStretchFactor(0, 0);
    setStretchFactor(1, 1);
    folders->setMinimumWidth(1);
    pictures->setMinimumWidth(leastPictureWidth);
    int width = folderWidth;
    (void)XpUserDefaults::GetStandard().Get(widthKey, &width);
    setSizes({std::max(width, narrowFolderWidth + 1), leastPictureWidth});
    connect(this, &QSplitter::splitterMoved, this, [this](int place) {
        XpUserDefaults::GetStandard().SetInt(widthKey, place);
        if (widget(0)->width() > narrowFolderWidth)
            return;
        BfGetFolderViewController()->m_bFolderViewHidden = true;
        UpdateFolders();
        BmCheckCommandUI();
    });
}

void LightboxSpliterBar::UpdateFolders()
{
    std::atomic<bool>& isHidden = BfGetFolderViewController()->m_bFolderViewHidden;
    const bool hasRoom = width() - leastPictureWidth - handleWidth() > narrowFolderWidth;
    if (hasRoom ? m_isWaitingForRoom : !isHidden) {
        m_isWaitingForRoom = !hasRoom;
        isHidden = !hasRoom;
        BmCheckCommandUI();
    }
    if (widget(0)->isHidden() == isHidden)
        return;
    widget(0)->setHidden(isHidden);
    if (isHidden && !m_isWaitingForRoom) { // by the user
        setSizes({folderWidth, width() - folderWidth - handleWidth()});
        XpUserDefaults::GetStandard().SetInt(widthKey, folderWidth);
    }
    refresh();
}

void LightboxSpliterBar::resizeEvent(QResizeEvent* event)
{
    QSplitter::resizeEvent(event);
    UpdateFolders();
}
