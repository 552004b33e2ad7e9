#pragma once

#include "BcThumbnailItem.h"
#include "XpResult.h"

#include <QImage>

#include <array>
#include <span>

class QPainter;

// The index print: fifteen small pictures on a page, with what is known of them.
class PrintIndex
{
public:
    static constexpr size_t picturesPerPage = 15;

    // For the main thread: no other can draw the stars and labels.
    explicit PrintIndex(const BcThumbnailItems& items);

    int GetPageCount() const;

    struct Entry
    {
        XpSharedPtr<BcThumbnailItem> item;
        QImage thumbnail;                 // null when there is none, or the file is gone
        XpResult error = XpErrImageCodec; // why there is no thumbnail, if the file is there
    };
    // These can be called on any thread. LoadPage reads the files of one page, on all processors.
    std::vector<Entry> LoadPage(int page) const;
    void PaintPage(QPainter& painter, const QRect& target, std::span<const Entry> entries) const;

private:
    void PaintCell(QPainter& painter, const QRect& cell, const Entry& entry) const;
    void PaintMarks(QPainter& painter, const QRect& texts, const BcThumbnailItem& item) const;

    const BcThumbnailItems m_items;
    std::array<QImage, 2> m_stars; // off and on
    std::array<std::array<QImage, 2>, BC_LABEL_COUNT> m_labels;
};
