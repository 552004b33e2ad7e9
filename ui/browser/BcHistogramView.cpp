#include "BcHistogramView.h"

#include "BcLbDocument.h"
#include "BcLbViewImage.h"
#include "BfConfiguration.h"
#include "BfPixmap.h"
#include "Overlay.h"
#include "ScreenColors.h"

#include <QPainter>

#include <cmath>

namespace {

constexpr QSize viewSize{130, 120};

} // namespace

BcHistogramView::BcHistogramView(QWidget* pane) : QWidget(pane)
{
    setFixedSize(viewSize);
    UpdateSize();
    hide();
}

void BcHistogramView::RecalculateLayout()
{
    move(overlayMargin, parentWidget()->height() - overlayMargin - height());
}

void BcHistogramView::Refresh()
{
    const XpSharedPtr<BcLbDocument> document = BcLbViewImage::GetDocument();
    setVisible(BfGetConfiguration()->GetShowHistogram() && document && document->GetHistogramPixmap());
    update();
}

QRect BcHistogramView::GetPlot() const
{
    return rect().adjusted(overlayFrame, overlayFrame, -overlayFrame, -overlayFrame);
}

void BcHistogramView::UpdateSize()
{
    const QSize pixels = (QSizeF(GetPlot().size()) * devicePixelRatioF()).toSize();
    // If memory is short, there is no histogram.
    (void)m_pViewHistogram->CreateImageForLightbox(pixels.width(), pixels.height());
    update();
}

void BcHistogramView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    PaintOverlayFrame(painter, rect());
    const XpSharedPtr<BfPixmap> image = m_pViewHistogram->GetImage();
    if (!image || !image->GetXpPixmap())
        return;
    painter.drawImage(GetPlot(), ConvertForScreen(image->GetXpPixmap()->GetPrivateHandle()));
    if (image->GetWidth() != std::lround(GetPlot().width() * devicePixelRatioF()))
        m_resize.Request(); // the window has come to another screen
}
