#include "ImageAndTextCell.h"

#include "Look.h"

#include <QPainter>

namespace {

constexpr int iconMargin = 8;
constexpr int textMargin = 6;

} // namespace

void ImageAndTextCell::paint(QPainter* painter, const QStyleOptionViewItem& option,
                             const QModelIndex& index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    const QStyle& style = *cell.widget->style();
    style.drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, cell.widget);
    const QRect icon(cell.rect.x() + iconMargin, cell.rect.y() + (cell.rect.height() - Look::iconSize) / 2,
                     Look::iconSize, Look::iconSize);
    cell.icon.paint(painter, icon);

    const QRect text = cell.rect.adjusted(iconMargin + Look::iconSize + textMargin, 0, -textMargin, 0);
    painter->setFont(cell.font);
    style.drawItemText(painter, text, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, cell.palette,
                       true, cell.fontMetrics.elidedText(cell.text, cell.textElideMode, text.width()),
                       QPalette::Text);
}
