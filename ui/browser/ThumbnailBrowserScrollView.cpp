#include "ThumbnailBrowserScrollView.h"

#include "BfStringsManager.h"
#include "BfThumbnailLayout.h"
#include "EmptyView.h"
#include "FocusFrame.h"
#include "IBmApplication.h"
#include "Look.h"
#include "Texts.h"
#include "ThumbnailView.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QScrollBar>

#include <algorithm>
#include <optional>

namespace {

// Pixels of one scroll step. A notch of the wheel usually moves by three steps.
constexpr int gridStep = 32;
constexpr int stripStep = 24;

// An empty entry stands for a separator.
constexpr std::optional<BmCommand> contextMenu[] = {
    BmCommand::OpenInEditLayout,
    {},
    BmCommand::SaveSeveral,
    BmCommand::ApplySettingsFile,
    {},
    BmCommand::RotateRight,
    BmCommand::RotateLeft,
    {},
    BmCommand::MoveToTrash,
    {},
    BmCommand::RawFilesOnly,
    {},
    BmCommand::RatingMenu,
    BmCommand::LabelMenu,
    {},
    BmCommand::FilterMenu,
    BmCommand::SortMenu,
};

QString GetHiddenText(xpint32 count)
{
    return count == 1 ? GetText("Strings/EmptyView/NoMatch/HintOne")
                      : ToQString(BfFormatString("Strings/EmptyView/NoMatch/Hint", count));
}

} // namespace

ThumbnailBrowserScrollView::ThumbnailBrowserScrollView(QWidget* parent)
    : QAbstractScrollArea(parent), m_browserView(new ThumbnailView(*this)), m_emptyView(new EmptyView(this))
{
    setFrameShape(NoFrame);
    setAccessibleName(GetText("Menu/View/Thumbnails"));
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    horizontalScrollBar()->setSingleStep(stripStep);
    verticalScrollBar()->setSingleStep(gridStep);
    setViewport(m_browserView);
    m_emptyView->hide();
    new FocusFrame(this, FocusFrame::AfterTab);
    connect(m_browserView, &ThumbnailView::Refreshed, m_emptyView,
            [this](const BcFolderStatus& folder) { ShowState(folder, *m_emptyView); });
    connect(m_emptyView, &EmptyView::ButtonClicked, m_browserView, &ThumbnailView::ShowAll);
}

// The grid takes all other events itself.
bool ThumbnailBrowserScrollView::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Resize)
        m_emptyView->setGeometry(viewport()->geometry());
    const bool isOurs = event->type() == QEvent::Wheel || event->type() == QEvent::ContextMenu;
    return isOurs && QAbstractScrollArea::viewportEvent(event);
}

void ThumbnailBrowserScrollView::scrollContentsBy(int dx, int dy)
{
    m_browserView->ScrollContents(dx, dy);
}

// The strip has one row, so the wheel moves along it.
void ThumbnailBrowserScrollView::wheelEvent(QWheelEvent* event)
{
    if (BfGetThumbnailLayout().isStrip)
        QApplication::sendEvent(horizontalScrollBar(), event);
    else
        QAbstractScrollArea::wheelEvent(event);
}

bool ThumbnailBrowserScrollView::ScrollByKey(int key)
{
    static constexpr std::pair<int, QAbstractSlider::SliderAction> actions[] = {
        {Qt::Key_PageUp, QAbstractSlider::SliderPageStepSub},
        {Qt::Key_PageDown, QAbstractSlider::SliderPageStepAdd},
        {Qt::Key_Home, QAbstractSlider::SliderToMinimum},
        {Qt::Key_End, QAbstractSlider::SliderToMaximum},
    };
    const auto* const found =
        std::ranges::find(actions, key, &std::pair<int, QAbstractSlider::SliderAction>::first);
    if (found == std::end(actions))
        return false;
    (BfGetThumbnailLayout().isStrip ? horizontalScrollBar() : verticalScrollBar())
        ->triggerAction(found->second);
    return true;
}

void ThumbnailBrowserScrollView::contextMenuEvent(QContextMenuEvent* event)
{
    // The menu key means the current picture, wherever the pointer is.
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    IBmApplication* const application = BmGetApplication();
    if (!application || (!isByKey && m_browserView->HasMissed()))
        return;
    if (!m_contextMenu) {
        m_contextMenu = new QMenu(this);
        for (const std::optional<BmCommand>& command : contextMenu)
            m_contextMenu->addAction(command ? application->GetCommandAction(*command)
                                             : m_contextMenu->addSeparator());
    }
    m_contextMenu->popup(isByKey ? m_browserView->mapToGlobal(m_browserView->ShowCurrentItem().center())
                                 : event->globalPos());
}

void ThumbnailBrowserScrollView::ShowState(const BcFolderStatus& folder, EmptyView& view)
{
    const auto show = [&](const char* icon, const char* text, const QString& advice, const QString& button) {
        view.Show(icon, GetText(text), advice, button);
    };
    view.setVisible(folder.displayed == 0 && folder.state > BC_FOLDER_LOADING);
    if (view.isHidden())
        return;
    if (folder.state == BC_FOLDER_NOT_READABLE)
        show("folder", "Strings/EmptyView/FolderNotRead", GetText("Strings/EmptyView/FolderNotRead/Hint"),
             {});
    else if (folder.state == BC_FOLDER_MISSING)
        show("folder", "Strings/EmptyView/FolderMissing", GetText("Strings/EmptyView/FolderMissing/Hint"),
             {});
    else if (folder.total == 0)
        show("folder", "Strings/EmptyView/NoPictures", GetText("Strings/EmptyView/NoPictures/Hint"), {});
    else
        show("", "Strings/EmptyView/NoMatch", GetHiddenText(folder.total),
             GetText("Strings/EmptyView/NoMatch/Button"));
}
