#include "LightboxSpliterBar.h"

#include "BcFolderViewController.h"
#include "IBmApplication.h"
#include "Look.h"
#include "XpUserDefaults.h"

#include <algorithm>

namespace {

constexpr int folderWidth = 300; // at the first start, and whenever they are shown again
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
        HideNarrowFolders();
    });
}

void LightboxSpliterBar::UpdateFolders()
{
    const bool isHidden = BfGetFolderViewController()->m_bFolderViewHidden;
    if (widget(0)->isHidden() != isHidden) {
        widget(0)->setHidden(isHidden);
        setSizes({folderWidth, width() - folderWidth - handleWidth()});
        XpUserDefaults::GetStandard().SetInt(widthKey, folderWidth);
    }
    HideNarrowFolders(); // the window may have no room for them
}

void LightboxSpliterBar::resizeEvent(QResizeEvent* event)
{
    QSplitter::resizeEvent(event);
    HideNarrowFolders();
}

void LightboxSpliterBar::HideNarrowFolders()
{
    if (!isVisible() || widget(0)->isHidden() || widget(0)->width() > narrowFolderWidth)
        return;
    BfGetFolderViewController()->m_bFolderViewHidden = true;
    UpdateFolders();
    BmCheckCommandUI();
}
