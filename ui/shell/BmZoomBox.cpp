#include "BmZoomBox.h"

#include "BcLbViewController.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfStringsManager.h"
#include "BmDocumentController.h"
#include "NumberField.h"
#include "Texts.h"

#include <cmath>

namespace {

constexpr int boxWidth = 70;
constexpr int lightboxSteps[] = {25, 33, 50, 100, 200, 400};
constexpr int editSteps[] = {10, 25, 50, 100, 200, 400};

QString GetPercentText(int percent)
{
    return ToQString(BfFormatString("Menu/View/ZoomPercent", percent));
}

// The lightbox can only zoom to the next step, so this may take several.
void ZoomLightboxTo(int percent)
{
    BcLbViewController& lightbox = *BfGetLightboxViewController();
    const auto zoom = [&lightbox] {
        const XpSharedPtr<BcLbDocument> document = lightbox.GetDocument();
        return document ? document->GetLayout().zoom : 0;
    };
    for (size_t i = 0; i < std::size(lightboxSteps) && zoom() < percent; ++i)
        lightbox.ZoomIn();
    for (size_t i = 0; i < std::size(lightboxSteps) && zoom() > percent; ++i)
        lightbox.ZoomOut();
}

} // namespace

BmZoomBox::BmZoomBox(bool isForLightbox, QWidget* parent) : QComboBox(parent)
{
    if (!isForLightbox) {
        m_field = new NumberField;
        setLineEdit(m_field); // before the entries, or their list would be laid out as a menu, and cut off
    }
    setFixedWidth(boxWidth);
    setToolTip(GetText("Menu/View/Zoom"));
    setAccessibleName(toolTip());
    addItem(GetText("MenuThumbnail/View/WindowFit"), 0);
    for (const int percent : isForLightbox ? lightboxSteps : editSteps)
        addItem(GetPercentText(percent), percent);
    if (isForLightbox)
        setFocusPolicy(Qt::NoFocus); // digits that are typed in it would be stars
    connect(this, &QComboBox::activated, this, &BmZoomBox::Choose);
    if (isForLightbox)
        return;
    m_field->setAccessibleName(accessibleName());
    m_field->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    connect(m_field, &NumberField::NumberEntered, this, &BmZoomBox::ZoomTo);
}

void BmZoomBox::hidePopup()
{
    QComboBox::hidePopup();
    m_isListClosing = true; // if something was chosen, that is sent next
    QMetaObject::invokeMethod(
        this, [this] { m_isListClosing = false; }, Qt::QueuedConnection);
}

void BmZoomBox::Choose(int index)
{
    if (m_isListClosing)
        clearFocus(); // so that the arrow keys move the picture, and don't choose another zoom
    const int percent = itemData(index).toInt();
    const XpSharedPtr<BfDocument> document = BmDocumentController::current_doc();
    if (!m_field && percent)
        ZoomLightboxTo(percent);
    else if (!m_field)
        BfGetLightboxViewController()->FitToWindow();
    else if (percent)
        BfGetDocumentController()->SetZoomRatio(document, percent / 100.0);
    else
        BfGetDocumentController()->ZoomToFit(document);
    Refresh();
}

void BmZoomBox::ZoomTo(double percent)
{
    if (percent > 0)
        BfGetDocumentController()->SetZoomRatio(BmDocumentController::current_doc(),
                                                std::max(percent / 100, BfViewSettings::smallestScale));
    Refresh();
}

void BmZoomBox::Refresh()
{
    double percent = 0;
    bool isFitting = false;
    if (!m_field) {
        const XpSharedPtr<BcLbDocument> document = BfGetLightboxViewController()->GetDocument();
        if (document && document->GetImageSize().w > 0) {
            percent = document->GetLayout().zoom;
            isFitting = document->GetLayout().fit;
        }
    } else if (const XpSharedPtr<BfDocument> document = BmDocumentController::current_doc()) {
        percent = 100 * document->GetViewSettings()->GetScale();
        isFitting = document->GetViewSettings()->GetZoomMode() == BF_ZOOM_FIT;
    }
    setEnabled(percent > 0);
    QString text = isFitting ? itemText(0) : GetPercentText(int(std::lround(percent)));
    if (!isEnabled())
        text.clear();
    if (m_field)
        return m_field->ShowText(text);
    // Without a text field, a combo box only shows its entries. Any other zoom is shown as placeholder text.
    setPlaceholderText(text);
    setCurrentIndex(findText(text));
}
