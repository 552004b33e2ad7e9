#include "LightboxView.h"

#include "BcHistogramView.h"
#include "BcLbViewController.h"
#include "BfStringsManager.h"
#include "EmptyView.h"
#include "IBmApplication.h"
#include "Icons.h"
#include "NavigatorLbView.h"
#include "Overlay.h"
#include "ParametersViewController.h"
#include "PlaceToolWindow.h"
#include "ScreenColors.h"
#include "Texts.h"

#include <QAction>
#include <QMenu>
#include <QPainter>
#include <QScreen>
#include <QWheelEvent>

#include <cmath>

namespace {

enum Key
{
    MoveUp = 260,
    MoveDown = 261,
    MoveLeft = 262,
    MoveRight = 263,
    ZoomOut = 270,
    ZoomIn = 271,
};

// In logical pixels.
constexpr int keyStep = 20;
constexpr int wheelStep = 20; // for one notch
constexpr int wheelNotch = 120;

BcLbViewController& Lightbox()
{
    return *BfGetLightboxViewController();
}

// Lines that lie on the picture and move with it.
void PaintGrid(QImage& image, const BcLbLayout& layout, int spacing, int lineWidth)
{
    const double step = double(spacing) * layout.draw.Width() / layout.area.Width();
    const XpPointTemplate<double> origin = layout.ComputeImageOrigin();
    const XpPointTemplate<double> start = layout.ComputeGridStart(spacing);
    const auto findFirst = [&](double line) { return line - std::floor(line / step) * step; };
    QPainter painter(&image);
    for (double x = findFirst(origin.x + start.x - layout.draw.left); x < image.width(); x += step)
        painter.fillRect(int(x), 0, lineWidth, image.height(), Look::gridLine);
    for (double y = findFirst(origin.y + start.y - layout.draw.top); y < image.height(); y += step)
        painter.fillRect(0, int(y), image.width(), lineWidth, Look::gridLine);
}

// A spacing of 0 means no grid.
BmPanePicture PaintPicture(const BcLbDocument& document, int gridSpacing, int lineWidth)
{
    const BcLbFrame frame = document.GetFrame();
    if (!frame.pixmap || frame.draw.IsRectEmpty())
        return {};
    QImage image = ConvertForScreen(frame.pixmap->GetXpPixmap()->GetPrivateHandle());
    const QSize size(frame.draw.Width(), frame.draw.Height());
    if (image.size() != size) {
        QImage enlarged(size, image.format());
        QPainter painter(&enlarged);
        // Enlarged pixels of the picture itself stay sharp squares; those of a small preview are smoothed.
        const bool isPreview = std::lround(frame.source.Width()) < frame.area.Width();
        painter.setRenderHint(QPainter::SmoothPixmapTransform, isPreview);
        painter.drawImage(
            enlarged.rect(), image,
            QRectF(frame.source.left, frame.source.top, frame.source.Width(), frame.source.Height()));
        painter.end();
        image = enlarged;
    }
    if (gridSpacing > 0 && frame.imageSize.w > 0)
        PaintGrid(image, frame, gridSpacing, lineWidth);
    return {image, {frame.draw.left, frame.draw.top}};
}

} // namespace

LightboxView::LightboxView(QWidget* parent)
    : QWidget(parent), m_emptyView(new EmptyView(this)), m_navigator(new NavigatorLbView(this)),
      m_LbHistogramView(new BcHistogramView(this)), m_plug(*Lightbox().GetImageView(), *this)
{
    setPalette(Look::GetCanvasPalette());
    setAttribute(Qt::WA_OpaquePaintEvent);
    setCursor(Icons::GetCursor("cursor-hand-open"));
    m_emptyView->hide();
}

bool LightboxView::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    if ((*notification)->GetCode() == BF_NOTIFY_LIGHTBOX_REDRAW)
        m_pictureMoved.Request();
    else
        m_parametersChanged.Request();
    return false;
}

QPoint LightboxView::ToPane(const QPointF& position) const
{
    const QPointF place = position * devicePixelRatioF();
    return {int(std::floor(place.x())), int(std::floor(place.y()))};
}

void LightboxView::Refresh()
{
    m_ratio = devicePixelRatioF();
    const QSize pane = (QSizeF(size()) * m_ratio).toSize();
    Lightbox().SetPaneSize({pane.width(), pane.height()});
    UpdatePicture();
    setShowParametersView(isVisible() && Lightbox().IsParametersViewShown());
}

void LightboxView::UpdatePicture()
{
    const XpSharedPtr<BcLbDocument> document = Lightbox().GetDocument();
    m_message.clear();
    if (document && document->IsLoading())
        m_message = ToQString(BfFormatString("Messages/OpenFile", document->GetDisplayName()));
    const XpResult error = document ? document->GetError() : XpOK;
    m_emptyView->setVisible(error != XpOK);
    if (error != XpOK)
        ShowError(BfGetErrorString(error, document->GetDisplayName()));
    const bool isIncomplete = document && document->IsIncomplete();
    emit Noticed(isIncomplete ? ToQString(BfFormatString("Warnings/DocumentRead/Incomplete",
                                                         document->GetDisplayName()))
                              : QString());
    if (!isVisible() || !document || !document->GetNavigatorPixmap()) { // it has no picture yet
        m_maker.Clear();
        update();
        return;
    }
    const int gridSpacing = Lightbox().IsGridVisible() ? BcLbViewController::GetGridSpacing() : 0;
    const int lineWidth = std::max(1, int(m_ratio));
    m_maker.Make(
        [document, gridSpacing, lineWidth] { return PaintPicture(*document, gridSpacing, lineWidth); });
}

void LightboxView::ShowError(const XpString& message)
{
    const auto [sentence, advice] = SplitMessage(ToQString(message));
    m_emptyView->Show("error", sentence, advice);
}

void LightboxView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().window());
    painter.setPen(Look::quietTextOnCanvas);
    painter.drawText(rect(), Qt::AlignCenter, m_message);
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    const BmPanePicture picture = m_maker.Get();
    if (!picture.image.isNull())
        painter.drawImage(picture.place, picture.image);
    if (m_ratio != devicePixelRatioF()) // the window has another screen, or the screen another scale
        m_refresh.Request();
}

void LightboxView::resizeEvent(QResizeEvent*)
{
    m_emptyView->setGeometry(rect());
    m_navigator->RecalculateLayout();
    m_LbHistogramView->RecalculateLayout();
    Refresh();
}

void LightboxView::showEvent(QShowEvent*)
{
    m_refresh.Request();
}

void LightboxView::hideEvent(QHideEvent*)
{
    EndMove();
    m_refresh.Request();
}

// The settings of the picture

void LightboxView::UpdateParameters()
{
    if (m_paramDialog)
        m_paramDialog->setDataSet(Lightbox().GetImageView()->GetParameters());
}

void LightboxView::setShowParametersView(bool isShown)
{
    if (isShown && !m_paramDialog) {
        m_paramDialog = new ParametersViewController(window());
        m_paramDialog->setupLbDialog();
        m_paramDialog->setAttribute(Qt::WA_ShowWithoutActivating); // the arrow keys go on choosing pictures
        // Not over the middle of the picture.
        const QPoint corner =
            mapToGlobal(QPoint(width() - m_paramDialog->width() - overlayMargin, overlayMargin));
        m_paramDialog->move(FindFreePlace(*m_paramDialog, corner, screen()->availableGeometry()));
        UpdateParameters();
    }
    if (m_paramDialog)
        m_paramDialog->setVisible(isShown);
}

// Mouse and keys

void LightboxView::receiveKeyDown(int code)
{
    const int step = int(std::lround(keyStep * devicePixelRatioF()));
    switch (code) {
    case MoveUp:
        return Lightbox().Scroll(0, -step);
    case MoveDown:
        return Lightbox().Scroll(0, step);
    case MoveLeft:
        return Lightbox().Scroll(-step, 0);
    case MoveRight:
        return Lightbox().Scroll(step, 0);
    case ZoomOut:
        return Lightbox().ZoomOut();
    case ZoomIn:
        return Lightbox().ZoomIn();
    default:
        return;
    }
}

void LightboxView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_bIsMoving = true;
    m_oldPoint = ToPane(event->position());
    setCursor(Icons::GetCursor("cursor-hand-closed"));
}

void LightboxView::mouseDoubleClickEvent(QMouseEvent* event)
{
    const XpSharedPtr<BcLbDocument> document = Lightbox().GetDocument();
    if (event->button() == Qt::LeftButton && document)
        document->GetLayout().fit ? ShowActualPixels(*document, ToPane(event->position()))
                                  : Lightbox().FitToWindow();
    mousePressEvent(event);
}

// What is under the pointer stays there: that is what the user wants to see.
void LightboxView::ShowActualPixels(const BcLbDocument& document, const QPoint& point)
{
    const auto findPixel = [&] {
        const BcLbLayout layout = document.GetLayout();
        const double scale = double(layout.area.Width()) / std::max(layout.draw.Width(), 1);
        return QPointF(layout.area.left + (point.x() - layout.draw.left) * scale,
                       layout.area.top + (point.y() - layout.draw.top) * scale);
    };
    const QPointF pixel = findPixel();
    Lightbox().ActualPixels();
    const QPoint step = (pixel - findPixel()).toPoint();
    Lightbox().Scroll(step.x(), step.y());
}

void LightboxView::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_bIsMoving)
        return;
    const QPoint point = ToPane(event->position());
    const QPoint step = std::exchange(m_oldPoint, point) - point;
    Lightbox().Scroll(step.x(), step.y());
}

void LightboxView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        EndMove();
}

void LightboxView::EndMove()
{
    m_bIsMoving = false;
    setCursor(Icons::GetCursor("cursor-hand-open"));
}

void LightboxView::wheelEvent(QWheelEvent* event)
{
    const QPointF turn = event->pixelDelta().isNull() ? QPointF(event->angleDelta()) * wheelStep / wheelNotch
                                                      : QPointF(event->pixelDelta());
    m_wheelDistance -= turn * devicePixelRatioF();
    const QPoint step(int(m_wheelDistance.x()), int(m_wheelDistance.y()));
    m_wheelDistance -= step;
    Lightbox().Scroll(step.x(), step.y());
}

void LightboxView::contextMenuEvent(QContextMenuEvent* event)
{
    using enum BmCommand;
    static constexpr std::initializer_list<BmCommand> groups[] = {
        {BmCommand::ZoomIn, BmCommand::ZoomOut, ZoomFit, ActualPixels},
        {GridMenu},
        {Navigator, PictureInformation, DevelopmentSettings, Histogram, AllPalettes}};
    IBmApplication* const application = BmGetApplication();
    if (!application)
        return;
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& group : groups) {
        menu->addSeparator(); // one at the beginning is not seen
        for (const BmCommand command : group)
            menu->addAction(application->GetCommandAction(command));
    }
    menu->popup(event->globalPos());
}
