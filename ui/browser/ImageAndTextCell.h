#pragma once

#include <QStyledItemDelegate>

// A row of the folder tree: a small icon, and the name behind it.
class ImageAndTextCell : public QStyledItemDelegate
{
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
};
