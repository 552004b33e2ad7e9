#include "PrintIndex.h"

#include "BcPixmapButtonManager.h"
#include "CBcThumbnailPropertyLoader.h"
#include "Icons.h"
#include "PrintPage.h"
#include "ScreenColors.h"
#include "Texts.h"
#include "XpForAll.h"
#include "XpImageIo.h"

#include <QApplication>
#include <QFontMetricsF>

namespace {

constexpr int longSideCells = 5;
constexpr int shortSideCells = 3;
constexpr int linesPerCell = 6; // five of text and the marks

constexpr XpSize thumbnailBox{600, 600}; // two inches at 300 pixels per inch
constexpr QSize markSize{128, 128};

void LoadThumbnail(PrintIndex::Entry& entry)
{
    const XpString& path = entry.item->GetPath();
    const XpSharedPtr<XpImageIo> codec = XpImageIo::CreateByPathname(path);
    if (!codec)
        return;
    if (const auto picture = codec->LoadScaled(path, thumbnailBox, nullptr, true, true))
        entry.thumbnail = WrapImage(picture->GetPrivateHandle());
    entry.error = codec->GetLastError();
}

std::array<QImage, 2> DrawMark(const BcPixmapButtonManager& manager, int column)
{
    const auto draw = [&](unsigned state) {
        return Icons::Draw(manager.GetName(state, column), markSize, 1).toImage();
    };
    return {draw(0), draw(1)};
}

// Lines of text below each other. The parts of a line that is too long move closer together, and only then
// are they cut in the middle.
class Caption
{
public:
    Caption(QPainter& painter, const QRect& place, int lineHeight)
        : m_painter(painter), m_line(place.x(), place.y() - lineHeight, place.width(), lineHeight),
          m_font(QApplication::font())
    {
        m_font.setPixelSize(std::max(int(lineHeight * 0.9), 1));
        m_font.setHintingPreference(QFont::PreferNoHinting); // or paper would get the widths of the screen
    }

    void AddLine(const QStringList& texts)
    {
        m_line.translate(0, m_line.height());
        m_painter.setFont(m_font);
        m_painter.setPen(Qt::black);
        const QFontMetricsF metrics(m_font);
        double free = m_line.width();
        for (const QString& text : texts)
            free -= metrics.horizontalAdvance(text);
        double gap = metrics.horizontalAdvance(u'W');
        if (gap * double(texts.size() - 1) > free)
            gap = std::max(free / double(texts.size()), metrics.horizontalAdvance(u' '));
        QRectF place = m_line;
        for (const QString& text : texts) {
            m_painter.drawText(place, Qt::AlignVCenter,
                               metrics.elidedText(text, Qt::ElideMiddle, place.width()));
            place.setLeft(std::min(place.left() + metrics.horizontalAdvance(text) + gap, place.right()));
        }
    }

private:
    QPainter& m_painter;
    QRect m_line;
    QFont m_font;
};

} // namespace

PrintIndex::PrintIndex(const BcThumbnailItems& items) : m_items(items)
{
    m_stars = DrawMark(BcPixmapButtonManager(0), 0);
    const BcPixmapButtonManager labels(2);
    for (int i = 0; i < int(m_labels.size()); ++i)
        m_labels[size_t(i)] = DrawMark(labels, i + 1);
}

int PrintIndex::GetPageCount() const
{
    return int((m_items.size() + picturesPerPage - 1) / picturesPerPage);
}

std::vector<PrintIndex::Entry> PrintIndex::LoadPage(int page) const
{
    const size_t first = size_t(page) * picturesPerPage;
    const size_t count = std::min(m_items.size() - first, picturesPerPage);
    std::vector<Entry> entries(count);
    XpForAll(count, [&](size_t i) {
        const XpSharedPtr<BcThumbnailItem>& item = m_items[first + i];
        entries[i].item = item;
        if (!item->GetFile().IsThere())
            return;
        if (item->GetProperties()->empty()) // the folder is still being read
            CBcThumbnailPropertyLoader::LoadItemProperties(*item);
        LoadThumbnail(entries[i]);
    });
    return entries;
}

void PrintIndex::PaintPage(QPainter& painter, const QRect& target, std::span<const Entry> entries) const
{
    const bool isWide = target.width() >= target.height();
    const int columns = isWide ? longSideCells : shortSideCells;
    const int rows = isWide ? shortSideCells : longSideCells;
    const int gap = std::max(target.width(), target.height()) / 100;
    const QSize cell((target.width() - gap) / columns - gap, (target.height() - gap) / rows - gap);
    if (cell.isEmpty())
        return;
    for (int i = 0; i < int(entries.size()); ++i) {
        // The pixels that the division leaves over stay free above the first row.
        const QPoint corner(gap + (gap + cell.width()) * (i % columns),
                            target.height() - (gap + cell.height()) * (rows - i / columns));
        PaintCell(painter, {target.topLeft() + corner, cell}, entries[size_t(i)]);
    }
}

void PrintIndex::PaintCell(QPainter& painter, const QRect& cell, const Entry& entry) const
{
    if (entry.thumbnail.isNull())
        return;
    QRect picture = cell;
    picture.setHeight(cell.height() * 2 / 3);
    const QRect texts = cell.adjusted(0, picture.height(), 0, 0);
    QRect place({}, entry.thumbnail.size().scaled(picture.size(), Qt::KeepAspectRatio));
    place.moveCenter(picture.center());
    PaintSmoothly(painter, place, entry.thumbnail);

    const int lineHeight = texts.height() / linesPerCell;
    Caption caption(painter, texts, lineHeight);
    caption.AddLine({ToQString(entry.item->GetFileName())});
    const XpSharedPtr<const BcProperties> properties = entry.item->GetProperties();
    caption.AddLine({ToQString(entry.item->GetDateTaken().GetLocaleString())});
    for (const char* name : {"Model Name", "Lens Name"})
        if (const auto property = properties->find(name); property != properties->end())
            caption.AddLine({ToQString(property->second)});
    caption.AddLine(GetExposureTexts(*properties));
    PaintMarks(painter, {texts.left(), texts.bottom() + 1 - lineHeight, texts.width(), lineHeight},
               *entry.item);
}

// Paints the stars at the left, and the red, green and blue labels at the right.
void PrintIndex::PaintMarks(QPainter& painter, const QRect& line, const BcThumbnailItem& item) const
{
    const BcMarks marks = item.GetMarks();
    QRect place(line.topLeft(), QSize(line.height(), line.height()));
    for (int star = 0; star < 5; ++star) {
        PaintSmoothly(painter, place, m_stars[marks.HasStar(star)]);
        place.translate(place.width(), 0);
    }
    place.moveLeft(line.right() + 1 - 3 * place.width());
    for (int label = 0; label < 3; ++label) {
        PaintSmoothly(painter, place, m_labels[size_t(label)][marks.HasLabel(label)]);
        place.translate(place.width(), 0);
    }
}
