#include "BmNavigatorPanel.h"

#include "BfDocument.h"
#include "Overlay.h"
#include "ScreenColors.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr int longSide = 120;
constexpr int shortestSide = 16; // of panoramas
constexpr int oversampling = 2;  // the picture is made larger, as its place has slightly other proportions

// In rows. A picture that is a pixel wide would otherwise fill the memory.
constexpr double longestPicture = 32767;

// Whether all of the picture is visible, or all but 1 %.
bool IsWhole(int visible, int picture)
{
    return visible * 1.01 >= picture;
}

// Moves a part of this length along the picture, and returns its new beginning.
xpint32 Move(xpint32 start, double distance, xpint32 length, xpint32 from, xpint32 to)
{
    return std::clamp(xpint32(std::lround(start + distance)), from, std::max(from, to - length));
}

} // namespace

BmNavigatorPanel::BmNavigatorPanel(QWidget* view) : DragView(view)
{
    setMouseTracking(true);
    hide();
    view->installEventFilter(this);
}

void BmNavigatorPanel::setShowStatus(bool isWanted)
{
    m_showStatus = isWanted;
    Refresh();
}

void BmNavigatorPanel::Refresh()
{
    const bool isNeeded = IsNeeded();
    if (isNeeded) {
        Place();
        UpdatePicture();
    } else {
        m_source = {};
        m_maker.Clear();
        m_picture = {};
    }
    setVisible(isNeeded);
    update();
}

// The navigator is only shown while a part of the picture is hidden.
bool BmNavigatorPanel::IsNeeded() const
{
    const XpSharedPtr<BfDocument> document = m_pViewNavigator->GetDocument();
    const XpRect image = m_pViewNavigator->GetImageRect();
    const XpRect visible = m_pViewNavigator->GetVisibleRect();
    return m_showStatus && document && document->IsOpen() &&
           document->GetViewSettings()->GetZoomMode() != BF_ZOOM_FIT && !image.IsRectEmpty() &&
           !visible.IsRectEmpty() &&
           !(IsWhole(visible.Width(), image.Width()) && IsWhole(visible.Height(), image.Height())) &&
           m_pViewNavigator->GetThumbnailPixmap();
}

void BmNavigatorPanel::Place()
{
    const XpSize image = m_pViewNavigator->GetImageRect().Size();
    XpSize size;
    XpFitSize(image.w, image.h, longSide, longSide, size.w, size.h);
    resize(std::max(shortestSide, size.w), std::max(shortestSide, size.h));
    move(parentWidget()->width() - width() - overlayMargin, overlayMargin);
}

void BmNavigatorPanel::UpdatePicture()
{
    const XpSharedPtr<BfPixmap> pixmap = m_pViewNavigator->GetThumbnailPixmap();
    if (!pixmap || !pixmap->GetXpPixmap())
        return;
    const XpSharedPtr<XpDisplayImage> pixels = pixmap->GetXpPixmap()->GetPrivateHandle();
    const QSize size = (QSizeF(GetPicturePlace().size()) * devicePixelRatioF()).toSize();
    const Source source{pixels, pixels->GetChangeCount(), GetScreenProfileCount(), size};
    if (m_source.pixels.lock() == pixels && m_source.changeCount == source.changeCount &&
        m_source.screenProfileCount == source.screenProfileCount && m_source.size == size)
        return;
    m_source = source;
    const int width = size.width() * oversampling;
    const double scale = std::min(double(width) / pixmap->GetWidth(), longestPicture / pixmap->GetHeight());
    m_maker.Make({m_pViewNavigator->GetDocument(),
                  pixmap,
                  {0, 0, pixmap->GetWidth(), pixmap->GetHeight()},
                  scale,
                  {0, 0, width, int(std::lround(pixmap->GetHeight() * scale))},
                  {}});
}

void BmNavigatorPanel::ShowPicture()
{
    const QImage image = m_maker.Get().image; // none when the document has gone meanwhile
    m_picture =
        image.isNull() ? image : image.scaled(m_source.size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    update();
}

bool BmNavigatorPanel::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Resize && !isHidden())
        Place();
    return DragView::eventFilter(object, event);
}

QRect BmNavigatorPanel::GetPicturePlace() const
{
    return rect().adjusted(overlayFrame, overlayFrame, -overlayFrame, -overlayFrame);
}

QRectF BmNavigatorPanel::calcFrameRect() const
{
    const XpRect image = m_pViewNavigator->GetImageRect();
    const XpRect visible = m_pViewNavigator->GetVisibleRect();
    if (image.IsRectEmpty())
        return {};
    const QRectF place = GetPicturePlace();
    const double x = place.width() / image.Width();
    const double y = place.height() / image.Height();
    return {place.x() + (visible.left - image.left) * x, place.y() + (visible.top - image.top) * y,
            visible.Width() * x, visible.Height() * y};
}

void BmNavigatorPanel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    PaintNavigator(painter, rect(), m_picture, calcFrameRect());
}

void BmNavigatorPanel::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !calcFrameRect().contains(event->position()))
        return;
    m_pViewNavigator->BeginDrag();
    m_drag = true;
    m_ptStartDrag = event->position();
    m_rtStartDrag = m_pViewNavigator->GetVisibleRect();
    ShowPointer(event->position());
}

void BmNavigatorPanel::mouseMoveEvent(QMouseEvent* event)
{
    ShowPointer(event->position());
    const XpRect image = m_pViewNavigator->GetImageRect();
    if (!m_drag || image.IsRectEmpty())
        return;
    const QPointF way = event->position() - m_ptStartDrag;
    const QRectF place = GetPicturePlace();
    const XpSize size = m_rtStartDrag.Size();
    const XpRect visible(
        {Move(m_rtStartDrag.left, way.x() * image.Width() / place.width(), size.w, image.left, image.right),
         Move(m_rtStartDrag.top, way.y() * image.Height() / place.height(), size.h, image.top, image.bottom)},
        size);
    m_pViewNavigator->DragTo(visible);
    update();
}

void BmNavigatorPanel::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    EndDrag();
    ShowPointer(event->position());
}

void BmNavigatorPanel::EndDrag()
{
    if (std::exchange(m_drag, false))
        m_pViewNavigator->EndDrag();
}

void BmNavigatorPanel::ShowPointer(const QPointF& position)
{
    setCursor(GetNavigatorCursor(m_drag, calcFrameRect().contains(position)));
}
