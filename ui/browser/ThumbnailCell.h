#pragma once

#include "BcThumbnailItem.h"

#include <QImage>
#include <QStaticText>

class QPainter;
class ThumbnailPictures;

// One picture of the grid, as it is painted: a copy of what its item says.
class ThumbnailCell
{
public:
    explicit ThumbnailCell(XpSharedPtr<BcThumbnailItem> item) : m_item(std::move(item)) {}

    const XpSharedPtr<BcThumbnailItem>& GetItem() const { return m_item; }
    // Null while there is none.
    const QImage& GetPicture() const { return m_picture; }

    // Copies what the item says now, and tells it its place in the grid. Returns false when the cell looks as
    // before.
    bool Update(const XpPoint& origin, ThumbnailPictures& pictures, qreal pixelRatio);
    // The painter has the coordinates of the whole grid.
    void Paint(QPainter& painter) const;

    // Leaves out the middle of a text that is longer than its place.
    static QString Shorten(const QString& text, double length, double place);

private:
    struct Content
    {
        XpPoint origin{};
        XpRect imageRect{};
        QStringList caption{};
        BcMarks marks{};
        bool isSelected = false;
        bool isCurrent = false;
        bool isBroken = false;

        bool operator==(const Content&) const = default;
    };

    void PlaceButtons() const;
    void PrepareCaption();
    bool UpdatePicture(ThumbnailPictures& pictures, qreal pixelRatio);
    void PaintPicture(QPainter& painter) const;

    XpSharedPtr<BcThumbnailItem> m_item;
    Content m_content;
    std::vector<QStaticText> m_caption; // the lines of the caption, shortened to fit
    QImage m_picture;
};
