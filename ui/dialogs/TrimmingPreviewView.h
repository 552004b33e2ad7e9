#pragma once

#include <QImage>
#include <QWidget>

class BfViewTrimAndInclination;

// The picture in the trimming dialog, with the frame that the user drags.
class TrimmingPreviewView : public QWidget
{
    Q_OBJECT

public:
    // The view model lives longer.
    explicit TrimmingPreviewView(BfViewTrimAndInclination& view, QWidget* parent = nullptr);

    void ShowFrame(bool isShown);
    void ShowGrid(bool isShown);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void PaintGrid(QPainter& painter) const;
    void PaintFrame(QPainter& painter) const;
    unsigned FindHandle(const QPoint& point) const;
    void ShowCursor(const QPoint& point);

    BfViewTrimAndInclination& m_view;
    bool m_isFrameShown = false;
    bool m_isGridShown = false;
    bool m_isDragging = false;
    QPoint m_oldPoint; // of the last drag step, in view units

    QImage m_picture; // as it is painted
    const void* m_pictureSource = nullptr;
};
