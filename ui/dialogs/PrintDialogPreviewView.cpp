#include "PrintDialogPreviewView.h"

#include "Look.h"

#include <QPainter>

#include <utility>

namespace {

constexpr QSize smallestSize(404, 404);
constexpr int margin = 16;
constexpr QColor printableLine(200, 200, 200);

} // namespace

PrintDialogPreviewView::PrintDialogPreviewView(QWidget* parent) : QWidget(parent)
{
    setMinimumSize(smallestSize);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void PrintDialogPreviewView::setCurrentPrintInfo(const QPageLayout& layout)
{
    m_layout = layout;
    update();
}

void PrintDialogPreviewView::ShowPage(PagePainter page)
{
    m_page = std::move(page);
    update();
}

void PrintDialogPreviewView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::canvas);
    const QSize paper = m_layout.fullRectPoints().size();
    if (paper.isEmpty())
        return;
    const QRect room = rect().adjusted(margin, margin, -margin, -margin);
    QRect sheet({}, paper.scaled(room.size(), Qt::KeepAspectRatio));
    sheet.moveCenter(room.center());
    painter.fillRect(sheet, Qt::white);

    // From here on, coordinates are points on the paper.
    painter.translate(sheet.topLeft());
    painter.scale(double(sheet.width()) / paper.width(), double(sheet.height()) / paper.height());
    const QRect printable = m_layout.paintRectPoints();
    painter.translate(printable.topLeft());
    painter.setPen(QPen(printableLine, 0));
    painter.drawRect(QRect({}, printable.size()));
    if (m_page)
        m_page(painter, {{}, printable.size()});
}
