#pragma once

#include "BfPrintPicture.h"

#include <QImage>
#include <QWidget>

class BfViewTrimAndInclination;

// The picture in the trimming dialog, with the frame that the user drags.
class TrimmingPreviewView : public QWidget
{
    Q_OBJECT

public:
    // The view model must outlive this view.
    explicit TrimmingPreviewView(BfViewTrimAndInclination& view, QWidget* parent = nullptr);

    void ShowFrame(bool isShown);
    void ShowGrid(bool isShown);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    static constexpr unsigned nothing = ~0U; // neither a handle nor the frame

    const QImage& GetPicture(const QSize& size);
    void PaintGrid(QPainter& painter) const;
    void PaintFrame(QPainter& painter) const;
    unsigned FindPart(const QPoint& point) const;
    void ShowCursor(unsigned part);

    BfViewTrimAndInclination& m_view;
    bool m_isFrameShown = false;
    bool m_isGridShown = false;
    bool m_isDragging = false;
    unsigned m_handle = nothing; // what the last press has hit: a part of the frame, or `nothing`
    QPoint m_oldPoint;           // the picture's point nearest to the pointer at the last step, in view units

    BfPrintPicture m_source;
    QImage m_picture; // made from m_source, for the screen
};
