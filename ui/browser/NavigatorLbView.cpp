#include "NavigatorLbView.h"

#include "BcLbViewController.h"
#include "Overlay.h"
#include "ScreenColors.h"
#include "ToQRect.h"

#include <QPainter>

#include <algorithm>

namespace {

// While the frame is dragged, the pointer counts as no nearer to the edges than this.
constexpr int nearEdge = 2;
constexpr int farEdge = 4;

} // namespace

NavigatorLbView::NavigatorLbView(QWidget* pane) : DragView(pane)
{
    setMouseTracking(true);
    hide();
}

void NavigatorLbView::RecalculateLayout()
{
    const XpSize size = m_naviView->GetImageSize();
    const QSize pane = parentWidget()->size();
    setGeometry(pane.width() - overlayMargin - size.w, pane.height() - overlayMargin - size.h, size.w,
                size.h);
}

void NavigatorLbView::Refresh()
{
    const XpSharedPtr<BcLbDocument> document = BcLbViewImage::GetDocument();
    const XpSharedPtr<BfPixmap> pixmap = document ? document->GetNavigatorPixmap() : nullptr;
    if (pixmap != m_pixmap || m_screenProfileCount != GetScreenProfileCount()) {
        m_pixmap = pixmap;
        m_screenProfileCount = GetScreenProfileCount();
        m_image = pixmap ? ConvertForScreen(pixmap->GetXpPixmap()->GetPrivateHandle()) : QImage();
    }
    RecalculateLayout();
    setVisible(pixmap && m_naviView->IsShown());
    update();
}

QRect NavigatorLbView::GetVisibleRect() const
{
    return ToQRect(m_naviView->GetVisibleRect());
}

void NavigatorLbView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    PaintNavigator(painter, rect(), m_image, GetVisibleRect());
}

void NavigatorLbView::mousePressEvent(QMouseEvent* event)
{
    m_bIsMoving = event->button() == Qt::LeftButton && GetVisibleRect().contains(event->position().toPoint());
    m_oldPoint = event->position();
    ShowPointer(event->position());
}

void NavigatorLbView::mouseMoveEvent(QMouseEvent* event)
{
    ShowPointer(event->position());
    const XpSharedPtr<BcLbDocument> document = BcLbViewImage::GetDocument();
    const BcLbLayout layout = document ? document->GetLayout() : BcLbLayout();
    if (!m_bIsMoving || layout.imageSize.w <= 0)
        return;
    const auto clamp = [](double at, int length) {
        return std::clamp<double>(at, nearEdge, length - farEdge);
    };
    const QPointF point(clamp(event->position().x(), width()), clamp(event->position().y(), height()));
    // Device pixels of the pane for one pixel here.
    const double scale = layout.zoom / 100.0 * layout.imageSize.w / width();
    const QPoint step(int((point.x() - m_oldPoint.x()) * scale), int((point.y() - m_oldPoint.y()) * scale));
    m_oldPoint += QPointF(step) / scale;
    BfGetLightboxViewController()->Scroll(step.x(), step.y());
}

void NavigatorLbView::mouseReleaseEvent(QMouseEvent* event)
{
    m_bIsMoving = false;
    ShowPointer(event->position());
}

void NavigatorLbView::ShowPointer(const QPointF& position)
{
    setCursor(GetNavigatorCursor(m_bIsMoving, GetVisibleRect().contains(position.toPoint())));
}
