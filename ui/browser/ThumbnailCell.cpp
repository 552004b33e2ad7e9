#include "ThumbnailCell.h"

#include "BcPreviewCache.h"
#include "BfThumbnailLayout.h"
#include "Icons.h"
#include "PaintPixmapButton.h"
#include "Texts.h"
#include "ThumbnailPictures.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int captionIndent = 10;
constexpr int linesAboveButtons = 5; // in the grid; one in the strip
constexpr int buttonPitch = 15;
constexpr int labelsBehindStars = 75;
constexpr QSize brokenPicture{204, 152};

// Leaves out the line of an unknown camera or lens, but not that of an unknown date or exposure.
QStringList MakeCaption(const BcThumbnailItem& item)
{
    QStringList caption{ToQString(item.GetFileName())};
    if (BfGetThumbnailLayout().isStrip)
        return caption;
    if (item.m_bBroken)
        return caption << GetText("Strings/Unreadable");
    caption << ToQString(item.GetDateTaken().GetLocaleString());
    const XpSharedPtr<const BcProperties> properties = item.GetProperties();
    for (const char* const name : {"Model Name", "Lens Name"})
        if (const auto found = properties->find(name); found != properties->end() && !found->second.IsEmpty())
            caption << ToQString(found->second);
    return caption << GetExposureTexts(*properties).join(' ');
}

// Around the thumbnail's place, at a distance.
void PaintFrame(QPainter& painter, const QRect& place, int gap, int width)
{
    const QRect inner = place.adjusted(-gap, -gap, gap, gap);
    const QRect outer = inner.adjusted(-width, -width, width, width);
    for (const QRect& side : QRegion(outer) - inner)
        painter.fillRect(side, Look::selectionFrame);
}

void PaintBrokenPicture(QPainter& painter, const QRect& place)
{
    QRect picture(QPoint(), brokenPicture.scaled(place.size(), Qt::KeepAspectRatio));
    picture.moveCenter(place.center());
    painter.drawPixmap(picture.topLeft(),
                       Icons::Draw("BrokenFileImage", picture.size(), painter.device()->devicePixelRatioF()));
}

} // namespace

QString ThumbnailCell::Shorten(const QString& text, double length, double place)
{
    const QList<uint> characters = text.toUcs4();
    const auto count = characters.size();
    const auto fitting = qsizetype(place / (length / double(count)));
    const auto start = std::max<qsizetype>(0, (fitting - 5) / 2);
    const auto end = std::min(count, start + count - fitting + 5);
    const auto part = [&](qsizetype from, qsizetype to) {
        return QString::fromUcs4(reinterpret_cast<const char32_t*>(characters.data()) + from, to - from);
    };
    return part(0, start) + "..." + part(end, count);
}

bool ThumbnailCell::Update(const XpPoint& origin, ThumbnailPictures& pictures, qreal pixelRatio)
{
    m_item->SetCellOrigin(origin);
    Content content{.origin = origin,
                    .imageRect = m_item->GetImageRect(),
                    .caption = MakeCaption(*m_item),
                    .marks = m_item->GetMarks(),
                    .isSelected = m_item->m_bSelected,
                    .isCurrent = m_item->m_bCurrent,
                    .isBroken = m_item->m_bBroken};
    const bool isCaptionNew = content.caption != m_content.caption;
    const bool isChanged = isCaptionNew || !(content == m_content);
    m_content = std::move(content);
    if (isCaptionNew)
        PrepareCaption();
    if (isChanged)
        PlaceButtons();
    return UpdatePicture(pictures, pixelRatio) || isChanged;
}

void ThumbnailCell::PlaceButtons() const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const xpint32 x = m_content.origin.x + captionIndent + layout.starOffset;
    const xpint32 y = m_content.origin.y + layout.imageHeight + layout.captionGap +
                      layout.captionHeight * (layout.isStrip ? 1 : linesAboveButtons);
    for (xpint32 i = 0; CBcPixmapButton & button : m_item->m_rateButtons)
        button.SetPosition({x + buttonPitch * i++, y});
    for (xpint32 i = 0; CBcPixmapButton & button : m_item->m_labelButtons)
        button.SetPosition({x + labelsBehindStars + layout.labelOffset + buttonPitch * i++, y});
}

void ThumbnailCell::PrepareCaption()
{
    const QFont font = Look::GetCaptionFont();
    const double place = BfGetThumbnailLayout().captionWidth;
    m_caption.clear();
    for (const QString& line : m_content.caption) {
        QStaticText& text = m_caption.emplace_back(line);
        text.setTextFormat(Qt::PlainText);
        text.prepare({}, font);
        if (text.size().width() <= place)
            continue;
        text.setText(Shorten(line, text.size().width(), place));
        text.prepare({}, font);
    }
}

// Until the new picture is made, the one before stays.
bool ThumbnailCell::UpdatePicture(ThumbnailPictures& pictures, qreal pixelRatio)
{
    QImage picture;
    if (const XpSharedPtr<const BcPreview> preview = m_item->GetPreview()) {
        const QSizeF size(m_content.imageRect.Width(), m_content.imageRect.Height());
        picture = pictures.Get(preview, (size * pixelRatio).toSize());
        if (picture.isNull())
            picture = m_picture;
    }
    std::swap(picture, m_picture);
    return picture.cacheKey() != m_picture.cacheKey();
}

void ThumbnailCell::Paint(QPainter& painter) const
{
    const BfThumbnailLayout& layout = BfGetThumbnailLayout();
    const auto& [x, y] = m_content.origin;
    const QRect place(x, y, layout.imageWidth, layout.imageHeight);
    if (m_content.isBroken)
        PaintBrokenPicture(painter, place);
    else if (m_picture.isNull())
        painter.fillRect(place, Look::raised);
    else
        PaintPicture(painter);

    if (m_content.isCurrent)
        PaintFrame(painter, place, layout.currentGap, layout.currentPen);
    else if (m_content.isSelected)
        PaintFrame(painter, place, layout.selectedGap, layout.selectedPen);

    const int lineMiddle = (layout.captionHeight - painter.fontMetrics().height()) / 2;
    QPoint line(x + captionIndent, y + layout.imageHeight + layout.captionGap + lineMiddle);
    painter.setPen(Look::text);
    for (const QStaticText& text : m_caption) {
        painter.drawStaticText(line, text);
        painter.setPen(Look::quietTextOnCanvas);
        line.ry() += layout.captionHeight;
    }
    const auto paintButton = [&](const CBcPixmapButton& button, bool isOn) {
        const XpRect rect = button.GetRect();
        PaintPixmapButton(painter, button, {rect.left, rect.top}, isOn);
    };
    for (int i = 0; const CBcPixmapButton& star : m_item->m_rateButtons)
        paintButton(star, m_content.marks.HasStar(i++));
    for (int i = 0; const CBcPixmapButton& label : m_item->m_labelButtons)
        paintButton(label, m_content.marks.HasLabel(i++));
}

// Paints the picture pixel by pixel, also on a screen with a scale such as 150 %.
void ThumbnailCell::PaintPicture(QPainter& painter) const
{
    const qreal ratio = painter.device()->devicePixelRatioF();
    const XpRect& rect = m_content.imageRect;
    const QRectF place(rect.left * ratio, rect.top * ratio, rect.Width() * ratio, rect.Height() * ratio);
    painter.save();
    painter.scale(1 / ratio, 1 / ratio);
    if (place.size().toSize() == m_picture.size())
        painter.drawImage(place.topLeft(), m_picture);
    else
        painter.drawImage(place, m_picture);
    painter.restore();
}
