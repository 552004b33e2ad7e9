#include "BmSidePanelView.h"

#include "BfDocSummary.h"
#include "BmEditPanelView.h"
#include "BmEditScrollView.h"
#include "BmMainSplitView.h"
#include "BmWidgetView.h"
#include "DevPaletteView.h"
#include "Icons.h"
#include "NoticeLine.h"
#include "Texts.h"

#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int edgeWidth = 1; // at the left

} // namespace

BmSidePanelView::BmSidePanelView(QWidget* histogram, DevPaletteView* versions, QWidget* information,
                                 QWidget* parent)
    : QWidget(parent), m_lockedNotice(new NoticeLine(Icons::Get("information"))),
      m_EditPanelView(new BmEditPanelView),
      m_VersionView(new BmWidgetView(GetText("Strings/PaletteTitle/VersionStack"), versions)),
      m_InformationView(information)
{
    setFixedWidth(Look::paletteWidth);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(edgeWidth, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(histogram);
    layout->addWidget(m_lockedNotice);
    layout->addWidget(new BmMainSplitView(new BmEditScrollView(m_EditPanelView), m_VersionView), 1);
    information->setParent(this, information->windowFlags() | Qt::Window);
    // Opens the versions: a new raw file can't be developed until it has a second one.
    m_VersionView->closePanel();
}

void BmSidePanelView::_enable(bool isEnabled)
{
    m_EditPanelView->_enable(isEnabled);
    m_VersionView->_enableControls(isEnabled);
    _enableByAsShot(false);
}

void BmSidePanelView::_reinitialize(int fileKind)
{
    m_EditPanelView->_reinitialize(fileKind);
    m_hasVersions = fileKind == BF_FILE_KIND_RAW;
    UpdateVersions();
}

void BmSidePanelView::_updatePalettes()
{
    m_EditPanelView->_updatePalettes();
}

void BmSidePanelView::_enableByAsShot(bool isAsShot)
{
    m_lockedNotice->Show(isAsShot ? GetText("Strings/VersionStack/Locked") : QString());
    m_EditPanelView->_enableByAsShot(isAsShot);
}

void BmSidePanelView::_setHiddenPalettes(bool isHidden)
{
    m_EditPanelView->_setHiddenPalettes(isHidden);
    m_hidesFloating = isHidden;
    UpdateVersions();
}

void BmSidePanelView::_resetPalettes()
{
    m_EditPanelView->_resetPalettes();
    m_VersionView->resetPalette();
    m_VersionView->closePanel();
}

bool BmSidePanelView::_informationStatus() const
{
    return m_InformationView->isVisible();
}

void BmSidePanelView::_toggleInformationVisible()
{
    m_InformationView->setVisible(!m_InformationView->isVisible());
}

void BmSidePanelView::UpdateVersions()
{
    m_VersionView->setHiddenIfFloating(!m_hasVersions || m_hidesFloating || !isVisible());
}

void BmSidePanelView::showEvent(QShowEvent*)
{
    UpdateVersions();
}

void BmSidePanelView::hideEvent(QHideEvent*)
{
    UpdateVersions();
}

void BmSidePanelView::paintEvent(QPaintEvent*)
{
    QPainter(this).fillRect(0, 0, edgeWidth, height(), Look::edge);
}
