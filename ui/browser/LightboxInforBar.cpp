#include "LightboxInforBar.h"

#include "CBcThumbnailBrowser.h"
#include "Look.h"
#include "PaintPixmapButton.h"
#include "Texts.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

constexpr int textStart = 8;
constexpr int textSpacing = 12;
constexpr int buttonPitch = 20;
constexpr int labelsFromRight = 170;
constexpr int starsFromRight = 100;

// Returns what is known of the picture, in the order in which the bar shows it.
QStringList MakeTexts(const BcThumbnailItem& item)
{
    QStringList texts{ToQString(item.GetFileName()), ToQString(item.GetDateTaken().GetLocaleString())};
    texts << GetExposureTexts(*item.GetProperties());
    for (const char* const name : {"Lens Name", "Model Name"})
        texts << ToQString(item.GetProperty(name));
    texts.removeAll(QString());
    return texts;
}

// Shortens a long name so that the texts behind it have room, but not below a third of the width.
QString ShortenName(const QStringList& texts, const QFontMetrics& metrics, int width)
{
    int rest = width;
    for (const QString& text : texts.mid(1))
        rest -= metrics.horizontalAdvance(text) + textSpacing;
    return metrics.elidedText(texts.front(), Qt::ElideMiddle, std::max(rest, width / 3));
}

} // namespace

LightboxInforBar::LightboxInforBar(QWidget* parent) : QWidget(parent)
{
    setFixedHeight(Look::infoBarHeight);
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void LightboxInforBar::setCurrentThumbnailItem(XpSharedPtr<BcThumbnailItem> item)
{
    m_currentItem = std::move(item);
    update();
}

// Returns where the star or label with this index lies in the bar.
QRect LightboxInforBar::GetPlace(const CBcPixmapButton& button, int fromRight, int index) const
{
    const XpRect rect = button.GetRect();
    return {width() - fromRight + index * buttonPitch, (height() - rect.Height() + 1) / 2, rect.Width(),
            rect.Height()};
}

void LightboxInforBar::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::line);
    painter.fillRect(rect().adjusted(0, 1, 0, -1), Look::canvas);
    if (!m_currentItem || !m_currentItem->m_bListed)
        return;

    QRect place = rect().adjusted(textStart, 0, -labelsFromRight - textSpacing, 0);
    painter.setPen(Look::text);
    QStringList texts = MakeTexts(*m_currentItem);
    texts.front() = ShortenName(texts, painter.fontMetrics(), place.width());
    for (const QString& text : texts) {
        const QString shown = painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width());
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine, shown);
        place.setLeft(place.left() + painter.fontMetrics().horizontalAdvance(shown) + textSpacing);
        painter.setPen(Look::quietTextOnCanvas);
    }
    const BcMarks marks = m_currentItem->GetMarks();
    const auto paintButtons = [&](const auto& buttons, int fromRight, bool (BcMarks::*isOn)(int) const) {
        for (int i = 0; i < int(buttons.size()); ++i) {
            const CBcPixmapButton& button = buttons[size_t(i)];
            PaintPixmapButton(painter, button, GetPlace(button, fromRight, i).topLeft(), (marks.*isOn)(i));
        }
    };
    paintButtons(m_currentItem->m_labelButtons, labelsFromRight, &BcMarks::HasLabel);
    paintButtons(m_currentItem->m_rateButtons, starsFromRight, &BcMarks::HasStar);
}

void LightboxInforBar::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !m_currentItem)
        return;
    const XpSharedPtr<BcThumbnailItem> chosen =
        m_currentItem->m_bListed ? BfGetThumbnailBrowser()->ChooseCurrentItem() : nullptr;
    if (event->type() != QEvent::MouseButtonDblClick) // when the first click missed, so does the second
        m_hasMissed = !chosen;
    if (!chosen || m_hasMissed)
        return;
    m_currentItem = chosen;
    const auto findButton = [&](const auto& buttons, int fromRight) {
        for (int i = 0; const CBcPixmapButton& button : buttons)
            if (GetPlace(button, fromRight, i++).contains(event->position().toPoint()))
                return i - 1;
        return -1;
    };
    if (const int label = findButton(m_currentItem->m_labelButtons, labelsFromRight); label >= 0)
        m_currentItem->ClickLabel(label);
    if (const int star = findButton(m_currentItem->m_rateButtons, starsFromRight); star >= 0)
        m_currentItem->ClickStar(star);
    update();
}
