#include "BmView.h"

#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfOperationSettings.h"
#include "BfViewDevelopment.h"
#include "FocusFrame.h"
#include "Icons.h"
#include "Look.h"
#include "Texts.h"

#include <QKeyEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr int tileInterval = 200; // ms
constexpr int keyStep = 20;       // device pixels
constexpr int wheelStep = 120;
constexpr int fitMargin = 16; // around a picture that fits the view

// One axis of a picture in a pane: the visible part begins at `from` in the picture, at `place` in the pane.
struct Axis
{
    int from;
    int length;
    int place;
};

Axis PlaceAxis(int pane, int picture, double wantedStart)
{
    if (picture <= pane)
        return {0, picture, (pane - picture) / 2};
    return {std::clamp(int(std::lround(wantedStart)), 0, picture - pane), pane, 0};
}

// Returns where the visible part begins with its new length: it keeps its middle, but stays in the picture.
xpint32 Centre(xpint32 oldFrom, xpint32 oldTo, xpint32 length, xpint32 pictureFrom, xpint32 pictureTo)
{
    const double middle = oldTo > oldFrom ? 0.5 * (oldFrom + oldTo) : 0.5 * (pictureFrom + pictureTo);
    const xpint32 from = xpint32(std::lround(middle - 0.5 * length));
    return std::clamp(from, pictureFrom, std::max(pictureFrom, pictureTo - length));
}

} // namespace

BmView::BmView(int imageIndex, QWidget* parent) : DragView(parent)
{
    setPalette(Look::GetCanvasPalette());
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    new FocusFrame(this, FocusFrame::AfterTab);
    m_tilePause.setSingleShot(true);
    m_tilePause.setInterval(tileInterval);
    connect(&m_tilePause, &QTimer::timeout, this, &BmView::UpdatePicture);
    m_view->SetImageIndex(imageIndex);
}

void BmView::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    m_gesture = Gesture::None;
    setAccessibleName(document ? ToQString(document->GetSummary()->m_name) : QString());
    m_maker.Clear();
    m_view->SetDocument(document);
    if (!document) {
        update();
        return;
    }
    m_rough = GetRoughPicture(*document);
    m_view->RequestRendering();
    // A picture that is shown for the first time fits the view. The others come back as they were left.
    if (m_view->GetImageIndex() == 0 && document->GetViewSettings()->GetFitScale() == 0)
        Fit();
    FollowGeometry();
    UpdateCursor();
}

bool BmView::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    switch ((*notification)->GetCode()) {
    case BF_NOTIFY_ZOOM_FIT:
        m_fitWanted.Request();
        break;
    case BF_NOTIFY_TOOL_CHANGED:
        m_toolChanged.Request();
        break;
    default:
        m_geometryChanged.Request();
        break;
    }
    return false;
}

void BmView::UpdateUI()
{
    m_pixelsChanged.Request();
}

QSize BmView::GetPaneSize() const
{
    return (QSizeF(size()) * devicePixelRatioF()).toSize();
}

QPoint BmView::ToPane(const QPointF& position) const
{
    const QPointF place = position * devicePixelRatioF();
    return {int(std::floor(place.x())), int(std::floor(place.y()))};
}

BmView::Layout BmView::GetLayout() const
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    if (!document)
        return {};
    const double scale = document->GetViewSettings()->GetScale();
    const XpSize picture = m_view->GetScaledImageSize();
    const XpRect image = m_view->GetImageRect();
    const XpRect visible = m_view->GetVisibleRect();
    // At the far edges the last pixel of the picture is the last one of the pane.
    const double left = visible.right < image.right ? (visible.left - image.left) * scale : picture.w;
    const double top = visible.bottom < image.bottom ? (visible.top - image.top) * scale : picture.h;
    const Axis x = PlaceAxis(GetPaneSize().width(), picture.w, left);
    const Axis y = PlaceAxis(GetPaneSize().height(), picture.h, top);
    return {{x.from, y.from, x.length, y.length}, {x.place, y.place}};
}

XpPoint BmView::ToPicture(const QPoint& pane) const
{
    const Layout layout = GetLayout();
    const QPoint point = pane - layout.place + layout.area.topLeft();
    return {point.x(), point.y()};
}

// What is visible

void BmView::Fit()
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    const XpRect image = m_view->GetImageRect();
    const QSizeF space = (QSizeF(size()) - QSizeF(2 * fitMargin, 2 * fitMargin)) * devicePixelRatioF();
    if (!document || image.IsRectEmpty() || space.isEmpty())
        return;
    // A small picture is not enlarged.
    const double scale = std::min({space.width() / image.Width(), space.height() / image.Height(), 1.0});
    document->GetViewSettings()->SetFitScale(scale);
    BfGetDocumentController()->FitImage(document, scale);
    UpdateVisibleRect();
}

// Called when the size of the view, or the size or scale of the picture, has changed.
void BmView::FollowGeometry()
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    if (document && m_view->GetImageIndex() == 0 && document->GetViewSettings()->GetZoomMode() == BF_ZOOM_FIT)
        Fit();
    else
        UpdateVisibleRect();
}

XpSize BmView::GetVisibleSize(double scale) const
{
    const XpSize image = m_view->GetImageRect().Size();
    const QSize pane = GetPaneSize();
    return {std::min(image.w, xpint32(std::ceil(pane.width() / scale))),
            std::min(image.h, xpint32(std::ceil(pane.height() / scale)))};
}

void BmView::UpdateVisibleRect()
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    const XpRect image = m_view->GetImageRect();
    if (m_view->GetImageIndex() == 0 && document && !image.IsRectEmpty()) {
        const XpRect old = m_view->GetVisibleRect();
        const XpSize size = GetVisibleSize(document->GetViewSettings()->GetScale());
        m_view->SetVisibleRect(XpRect({Centre(old.left, old.right, size.w, image.left, image.right),
                                       Centre(old.top, old.bottom, size.h, image.top, image.bottom)},
                                      size));
    }
    UpdatePicture();
    AskForPixel(); // another one lies below the pointer now
}

void BmView::ScrollTo(xpint32 left, xpint32 top, const XpSize& size)
{
    const XpRect image = m_view->GetImageRect();
    m_view->SetVisibleRect(XpRect({std::clamp(left, image.left, std::max(image.left, image.right - size.w)),
                                   std::clamp(top, image.top, std::max(image.top, image.bottom - size.h))},
                                  size));
}

void BmView::UpdatePicture()
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    const XpSharedPtr<BfPixmap> pixmap = m_view->GetDisplayPixmap();
    const Layout layout = GetLayout();
    if (!document || !document->HasRenderedImage() || !pixmap || layout.area.isEmpty())
        return;
    const XpRect image = m_view->GetImageRect();
    if (pixmap->GetResolution() == BF_RESOLUTION_FULL) {
        const BfImage& shown = *document->GetImage(m_view->GetImageIndex());
        const uint32_t aspect = shown.GetAspectMode();
        const XpRect warned = IsFramed(aspect)
                                  ? shown.GetPixmapAspectRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL,
                                                              aspect & BF_ASPECT_MODE_MASK)
                                  : image;
        m_maker.Make({document,
                      pixmap,
                      image,
                      document->GetViewSettings()->GetScale(),
                      layout.area,
                      layout.place,
                      {},
                      document->GetViewSettings()->GetDisplayWarnings(),
                      warned});
        return;
    }
    // There was no memory for the full picture, so a smaller one is enlarged.
    const XpRect whole(0, 0, pixmap->GetWidth(), pixmap->GetHeight());
    m_maker.Make({document, pixmap, whole, double(m_view->GetScaledImageSize().w) / whole.Width(),
                  layout.area, layout.place});
}

XpSharedPtr<BfPixmap> BmView::GetRoughPicture(BfDocument& document) const
{
    return document.GetImage(m_view->GetImageIndex())->GetPixmap(BF_PIXMAP_DISPLAY, BF_RESOLUTION_PREVIEW);
}

// Shows the rough picture. That is faster than reading the full one, and doesn't hold up the engine, which is
// still working on that. Returns false when the full one must be read all the same.
bool BmView::ShowRough(BfDocument& document, const XpSharedPtr<BfPixmap>& rough)
{
    const double scale = document.GetViewSettings()->GetScale();
    const XpSharedPtr<BfPixmap> full = m_view->GetDisplayPixmap();
    const XpPixmapNSImageRGBA8* const pixels = rough ? rough->GetXpPixmap() : nullptr;
    const Layout layout = GetLayout();
    if (!document.IsRendering() || !document.IsRoughPictureShown() || scale >= 1 || !full || !pixels ||
        layout.area.isEmpty() || m_view->GetImageRect() != XpRect(0, 0, full->GetWidth(), full->GetHeight()))
        return false;
    m_maker.Make({.document = nullptr,
                  .pixmap = nullptr,
                  .picture = {0, 0, pixels->width, pixels->height},
                  .scale = scale * full->GetWidth() / pixels->width,
                  .area = layout.area,
                  .place = layout.place,
                  .rough = pixels->GetPrivateHandle()});
    return true;
}

void BmView::ShowTiles()
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    if (!document)
        return;
    const XpSharedPtr<BfPixmap> rough = GetRoughPicture(*document);
    const bool isRoughNew = rough != m_rough.lock();
    m_rough = rough;
    if (isRoughNew || !document->IsRendering()) {
        m_tilePause.stop();
        if (!isRoughNew || !ShowRough(*document, rough))
            UpdatePicture();
        AskForPixel(); // the one below the pointer may have another colour now
    } else if (!m_tilePause.isActive()) {
        m_tilePause.start();
    }
}

void BmView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);

    // Device pixels from here on. With a ratio such as 1.5, the view itself need not begin at a whole one.
    const qreal ratio = devicePixelRatioF();
    painter.scale(1 / ratio, 1 / ratio);
    const BmPanePicture picture = m_maker.Get();
    // Paints the background around the picture only, and below its outermost pixels.
    const QRect covered = QRect(picture.place, picture.image.size()).adjusted(1, 1, -1, -1);
    for (const QRect& part : QRegion({{}, GetPaneSize() + QSize(1, 1)}) - covered)
        painter.fillRect(part, palette().window());
    if (!picture.image.isNull())
        painter.drawImage(picture.place, picture.image);

    if (IsFraming() && GetPickMode() != BF_PICK_GRAY_POINT) {
        const QRect frame = QRect(m_start, m_end).normalized();
        painter.setPen(Look::edge);
        painter.drawRect(frame.adjusted(1, 1, -1, -1));
        painter.setPen(Look::text);
        painter.drawRect(frame);
    }
}

void BmView::resizeEvent(QResizeEvent*)
{
    FollowGeometry();
}

// Mouse and keys

int BmView::GetPickMode() const
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    return document ? document->GetViewSettings()->GetPickMode() : BF_PICK_NONE;
}

bool BmView::IsPicking() const
{
    const int pickMode = GetPickMode();
    return pickMode == BF_PICK_GRAY_POINT || pickMode == BF_PICK_GRAY_AREA;
}

// Whether the user is drawing a frame or picking a point. Escape may have ended the picking meanwhile.
bool BmView::IsFraming() const
{
    return m_gesture == Gesture::Frame && m_isPicking == IsPicking();
}

void BmView::FollowTool()
{
    UpdateCursor();
    update();
}

void BmView::UpdateCursor()
{
    if (!m_view->GetOpenDocument())
        unsetCursor();
    else if (IsPicking())
        setCursor(Icons::GetCursor("cursor-pick"));
    else if (BfGetOperationSettings()->GetTool() == BF_TOOL_ZOOM)
        setCursor(Qt::CrossCursor);
    else
        setCursor(Icons::GetCursor(m_gesture == Gesture::Scroll ? "cursor-hand-closed" : "cursor-hand-open"));
}

void BmView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !m_view->GetOpenDocument())
        return;
    m_isPicking = IsPicking();
    const bool isScrolling = !m_isPicking && BfGetOperationSettings()->GetTool() != BF_TOOL_ZOOM;
    m_gesture = isScrolling ? Gesture::Scroll : Gesture::Frame;
    m_start = m_end = ToPane(event->position());
    m_startRect = m_pulledRect = m_view->GetVisibleRect();
    UpdateCursor();
}

void BmView::mouseMoveEvent(QMouseEvent* event)
{
    m_isPointerHere = true;
    const QPoint before = std::exchange(m_end, ToPane(event->position()));
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    if (!document)
        return;
    AskForPixel();
    if (m_gesture == Gesture::Frame)
        update();
    if (m_gesture != Gesture::Scroll)
        return;
    const XpRect visible = m_view->GetVisibleRect();
    if (!(visible == m_pulledRect)) { // the wheel or a key has moved it, too
        m_start = before;
        m_startRect = visible;
    }
    const double scale = document->GetViewSettings()->GetScale();
    ScrollTo(m_startRect.left - xpint32(std::lround((m_end.x() - m_start.x()) / scale)),
             m_startRect.top - xpint32(std::lround((m_end.y() - m_start.y()) / scale)), visible.Size());
    m_pulledRect = m_view->GetVisibleRect();
}

void BmView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_end = ToPane(event->position());
    if (IsFraming() && m_view->GetOpenDocument())
        FinishFrame(event->modifiers() & Qt::ControlModifier);
    EndDrag();
}

void BmView::EndDrag()
{
    if (std::exchange(m_gesture, Gesture::None) != Gesture::None)
        FollowTool();
}

void BmView::FinishFrame(bool isZoomingOut)
{
    const XpPoint start = ToPicture(m_start);
    const XpPoint end = ToPicture(m_end);
    XpRect frame(start.x, start.y, end.x, end.y);
    frame.NormalizeRect();
    switch (GetPickMode()) {
    case BF_PICK_GRAY_POINT:
        m_view->PickGrayPoint(end);
        break;
    case BF_PICK_GRAY_AREA:
        m_view->PickGrayArea(frame);
        break;
    default:
        m_view->ZoomWithTool(frame, !isZoomingOut);
        break;
    }
}

// What is under the pointer stays there: that is what the user wants to see.
void BmView::wheelEvent(QWheelEvent* event)
{
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    if (!document)
        return;
    const BfViewSettings& settings = *document->GetViewSettings();
    const double oldScale = settings.GetScale();
    const QPoint pointer = ToPane(event->position());
    const XpPoint point = ToPicture(pointer);
    m_wheel += event->angleDelta().y();
    for (; m_wheel >= wheelStep; m_wheel -= wheelStep)
        BfGetDocumentController()->ZoomIn(document);
    for (; m_wheel <= -wheelStep; m_wheel += wheelStep)
        BfGetDocumentController()->ZoomOut(document);
    const double scale = settings.GetScale();
    if (scale == oldScale)
        return;
    const XpRect image = m_view->GetImageRect();
    ScrollTo(image.left + xpint32(std::lround(point.x / oldScale - pointer.x() / scale)),
             image.top + xpint32(std::lround(point.y / oldScale - pointer.y() / scale)),
             GetVisibleSize(scale));
}

void BmView::keyPressEvent(QKeyEvent* event)
{
    static constexpr struct
    {
        int key;
        int x;
        int y;
    } arrows[] = {
        {Qt::Key_Left, -keyStep, 0},
        {Qt::Key_Right, keyStep, 0},
        {Qt::Key_Up, 0, -keyStep},
        {Qt::Key_Down, 0, keyStep},
    };
    const XpSharedPtr<BfDocument> document = m_view->GetOpenDocument();
    for (const auto& arrow : arrows) {
        if (event->key() != arrow.key || !document)
            continue;
        const double scale = document->GetViewSettings()->GetScale();
        const XpRect visible = m_view->GetVisibleRect();
        ScrollTo(visible.left + xpint32(std::lround(arrow.x / scale)),
                 visible.top + xpint32(std::lround(arrow.y / scale)), visible.Size());
        return;
    }
    DragView::keyPressEvent(event);
}

bool BmView::IsPointerOnPicture() const
{
    const Layout layout = GetLayout();
    return m_isPointerHere && QRect(layout.place, layout.area.size()).contains(m_end);
}

void BmView::AskForPixel()
{
    if (IsPointerOnPicture())
        m_view->PostPixelInformation(ToPicture(m_end));
    else
        emit PointerLeft();
}

void BmView::leaveEvent(QEvent*)
{
    m_isPointerHere = false;
    m_view->ClearPixelInformation();
    emit PointerLeft();
}
