#include "TrimmingPreviewView.h"

#include "BfViewTrimAndInclination.h"
#include "Look.h"
#include "ScreenColors.h"
#include "ToQRect.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

using View = BfViewTrimAndInclination;

constexpr QPoint origin(10, 10); // where the view units of the model begin
constexpr int gridDistance = 50;
constexpr int hitMargin = 2; // around a handle
constexpr QColor outside(0, 0, 0, 115);
constexpr QColor gridLine(255, 255, 255, 110);

constexpr Qt::CursorShape cursors[] = {Qt::SizeHorCursor, Qt::SizeVerCursor, Qt::SizeVerCursor,
                                       Qt::SizeHorCursor, Qt::CrossCursor,   Qt::CrossCursor,
                                       Qt::CrossCursor,   Qt::CrossCursor};

// A line of one pixel around the inside of the rectangle, sharp on every screen.
void PaintOutline(QPainter& painter, const QRect& rect, const QColor& color)
{
    painter.setPen(Qt::NoPen);
    const QRegion line = QRegion(rect) - rect.adjusted(1, 1, -1, -1);
    for (const QRect& side : line)
        painter.fillRect(side, color);
}

} // namespace

TrimmingPreviewView::TrimmingPreviewView(BfViewTrimAndInclination& view, QWidget* parent)
    : QWidget(parent), m_view(view)
{
    setFixedSize(View::areaSize.w + 2 * origin.x(), View::areaSize.h + 2 * origin.y());
    setMouseTracking(true);
}

void TrimmingPreviewView::ShowFrame(bool isShown)
{
    m_isFrameShown = isShown;
    update();
}

void TrimmingPreviewView::ShowGrid(bool isShown)
{
    m_isGridShown = isShown;
    update();
}

void TrimmingPreviewView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::canvas);
    painter.translate(origin);
    const QRect image = ToQRect(m_view.GetImageDrawRect());
    painter.drawImage(image, GetPicture(image.size()));
    if (m_isGridShown)
        PaintGrid(painter);
    if (m_isFrameShown)
        PaintFrame(painter);
}

// Returns the picture in the size and the colours of the screen. It is only made anew when it was turned or
// its size has changed.
const QImage& TrimmingPreviewView::GetPicture(const QSize& size)
{
    const BfPrintPicture& preview = m_view.GetPreviewPixmap();
    const QSize pixels = size * devicePixelRatioF();
    if (!preview) {
        m_picture = {};
    } else if (preview != m_source || m_picture.size() != pixels) {
        m_picture = ConvertForScreen(preview->GetPrivateHandle())
                        .scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    m_source = preview;
    return m_picture;
}

// Paints the lines against which the user levels the horizon.
void TrimmingPreviewView::PaintGrid(QPainter& painter) const
{
    const QRect image = ToQRect(m_view.GetImageDrawRect());
    painter.save();
    painter.setClipRect(image);
    for (int x = gridDistance; x < View::areaSize.w; x += gridDistance)
        painter.fillRect(x, 0, 1, View::areaSize.h, gridLine);
    for (int y = gridDistance; y < View::areaSize.h; y += gridDistance)
        painter.fillRect(0, y, View::areaSize.w, 1, gridLine);
    painter.restore();
}

void TrimmingPreviewView::PaintFrame(QPainter& painter) const
{
    const QRect frame = ToQRect(m_view.GetTrimDrawRect());
    for (const QRect& part : QRegion(ToQRect(m_view.GetImageDrawRect())) - frame)
        painter.fillRect(part, outside);
    PaintOutline(painter, frame, Look::text);
    if (m_isDragging && m_handle == View::Frame)
        return; // while the frame moves, only the picture in it matters
    for (unsigned handle = 0; handle < View::Frame; ++handle) {
        const QRect square = ToQRect(m_view.GetHandlePoint(handle));
        painter.fillRect(square, Look::text);
        PaintOutline(painter, square, Look::line);
    }
}

// Returns what lies at this point, in view units: a handle, the frame itself, or `nothing`.
unsigned TrimmingPreviewView::FindPart(const QPoint& point) const
{
    if (!m_isFrameShown)
        return nothing;
    for (unsigned handle = 0; handle < View::Frame; ++handle) {
        const QRect square = ToQRect(m_view.GetHandlePoint(handle));
        if (square.adjusted(-hitMargin, -hitMargin, hitMargin, hitMargin).contains(point))
            return handle;
    }
    return ToQRect(m_view.GetTrimDrawRect()).contains(point) ? unsigned(View::Frame) : nothing;
}

void TrimmingPreviewView::ShowCursor(unsigned part)
{
    if (part == nothing)
        unsetCursor();
    else if (part == View::Frame)
        setCursor(m_isDragging ? Qt::ClosedHandCursor : Qt::OpenHandCursor);
    else
        setCursor(cursors[part]);
}

void TrimmingPreviewView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return; // another button doesn't disturb a drag
    m_oldPoint = event->position().toPoint() - origin;
    m_handle = FindPart(m_oldPoint);
    if (m_handle == nothing)
        return;
    m_isDragging = true;
    m_view.SetDragHandle(m_handle);
    ShowCursor(m_handle);
    update();
}

void TrimmingPreviewView::mouseMoveEvent(QMouseEvent* event)
{
    QPoint point = event->position().toPoint() - origin;
    if (!m_isDragging)
        return ShowCursor(FindPart(point));
    const XpRect& image = m_view.GetImageDrawRect();
    point = {std::clamp(point.x(), image.left, image.right), std::clamp(point.y(), image.top, image.bottom)};
    m_view.DragHandle(point.x() - m_oldPoint.x(), point.y() - m_oldPoint.y());
    m_oldPoint = point;
}

void TrimmingPreviewView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_isDragging = false;
    ShowCursor(FindPart(event->position().toPoint() - origin));
    update();
}
