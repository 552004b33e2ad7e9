#include "BmInformationPanel.h"

#include "IBmWindowController.h"
#include "PlaceToolWindow.h"
#include "Texts.h"

#include <QHeaderView>
#include <QHideEvent>
#include <QScrollBar>
#include <QTextDocument>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

constexpr QSize windowSize{380, 460};
constexpr int longestToolTip = 255; // in letters: files may hold megabytes, which would take gigabytes here

} // namespace

BmInformationPanel::BmInformationPanel(QWidget* parent)
    : QWidget(parent, Qt::Tool), m_InformationView(new QTreeWidget)
{
    setWindowTitle(GetText("Strings/PaletteTitle/Information"));
    resize(windowSize);
    m_InformationView->setAccessibleName(windowTitle());
    m_InformationView->setHeaderLabels(
        {GetText("Strings/ParametersView/Column1"), GetText("Strings/ParametersView/Column2")});
    m_InformationView->setRootIsDecorated(false);
    m_InformationView->setUniformRowHeights(true);
    m_InformationView->setSelectionMode(QAbstractItemView::NoSelection);
    m_InformationView->setFrameShape(QFrame::NoFrame);
    m_InformationView->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_InformationView);
    ShowRows();
}

void BmInformationPanel::ShowRows()
{
    QScrollBar* const bar = m_InformationView->verticalScrollBar();
    if (m_InformationView->topLevelItemCount() > 0)
        m_place = bar->value();
    m_InformationView->clear();
    for (const BfViewInformation::Row& row : m_pViewInformation->GetRows()) {
        auto* item = new QTreeWidgetItem(m_InformationView, {ToQString(row.label), ToQString(row.value)});
        // The value may be longer than its column.
        item->setToolTip(1, Qt::convertFromPlainText(item->text(1).left(longestToolTip)));
    }
    m_InformationView->doItemsLayout(); // or the list couldn't scroll yet
    bar->setValue(m_place);
}

void BmInformationPanel::showEvent(QShowEvent*)
{
    PlaceToolWindow(*this);
}

void BmInformationPanel::hideEvent(QHideEvent* event)
{
    IBmWindowController* const window = BmGetWindowController();
    if (window && !event->spontaneous())
        window->_resetInformationStatus();
}
