#include "BfHistogramImage.h"

#include "BfDocument.h"
#include "BfPixmapCache.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr int luminance = 3;

// The greys are those of the rest of the window (ui/controls/Look.h, which this folder can't include).
using Color = std::array<double, 3>;
constexpr Color ground{0x26, 0x26, 0x26};
constexpr Color quiet{0x40, 0x40, 0x40};
constexpr Color areaColors[] = {{0x93, 0x45, 0x45}, {0x45, 0x93, 0x45}, {0x45, 0x45, 0x93}};
constexpr Color lineColors[] = {
    {0xD1, 0x77, 0x77}, {0x77, 0xD1, 0x77}, {0x77, 0x77, 0xD1}, {0xE4, 0xE4, 0xE4}};
constexpr Color lineBehind{0xA6, 0xA6, 0xA6};

struct Curve
{
    std::vector<double> tops; // of each column, in pixels from the upper edge
    Color color;
};

// The highest column reaches the upper edge. All are empty while no value occurs more than once.
std::vector<double> FindTops(const XpHistogram& histogram, int columns, int height)
{
    constexpr int values = XpHistogram::GetSize();
    std::vector<double> tops(size_t(columns), height);
    const double highest = double(histogram.GetMaxFrequency(0, values)) - 1;
    if (highest <= 0)
        return tops;
    for (int column = 0; column < columns; ++column) {
        const int first = column * values / columns;
        const int last = std::max(first + 1, (column + 1) * values / columns); // wide pictures repeat a value
        tops[size_t(column)] = height * std::max(0.0, 1 - histogram.GetMaxFrequency(first, last) / highest);
    }
    return tops;
}

// How much of a pixel lies between two heights.
double Cover(int row, double from, double to)
{
    return std::clamp(std::min(to, row + 1.0) - std::max(from, double(row)), 0.0, 1.0);
}

bool IsQuarter(int position, int length)
{
    return position == length / 4 || position == length / 2 || position == length * 3 / 4;
}

// The areas are mixed by "screen": equal ones of red, green and blue make a neutral grey.
void PaintAreas(Color& pixel, const std::vector<Curve>& areas, size_t column, int row, int height)
{
    Color mixed{};
    for (const Curve& area : areas) {
        const double cover = Cover(row, area.tops[column], height);
        for (size_t i = 0; cover > 0 && i < mixed.size(); ++i)
            mixed[i] = 255 - (255 - mixed[i]) * (255 - area.color[i] * cover) / 255;
    }
    for (size_t i = 0; i < pixel.size(); ++i)
        pixel[i] = std::max(pixel[i], mixed[i]);
}

void PaintLine(Color& pixel, const Curve& line, size_t column, int row, int height)
{
    const double top = line.tops[column];
    const double before = line.tops[column ? column - 1 : column];
    const double upper = std::min({top, before, height - 1.0});
    const double lower = std::min(std::max(top, before), height - 1.0) + 1;
    const double cover = Cover(row, upper, lower);
    for (size_t i = 0; i < pixel.size(); ++i)
        pixel[i] += (line.color[i] - pixel[i]) * cover;
}

} // namespace

XpResult BfHistogramImage::Resize(xpint32 width, xpint32 height)
{
    const std::lock_guard lock(m_lock);
    m_size = {width, height};
    m_drawing = MakeDrawing();
    return m_drawing ? XpOK : XpErrNoMemory;
}

XpSharedPtr<BfPixmap> BfHistogramImage::GetPixmapCache() const
{
    const std::lock_guard lock(m_lock);
    return m_drawing;
}

void BfHistogramImage::SetChannelVisible(int channel, bool isVisible)
{
    const std::lock_guard lock(m_lock);
    if (channel >= 0 && channel < int(m_isVisible.size()))
        m_isVisible[size_t(channel)] = isVisible;
}

void BfHistogramImage::BringChannelToFront(int channel)
{
    const std::lock_guard lock(m_lock);
    if (const auto found = std::ranges::find(m_order, channel); found != m_order.end())
        std::rotate(m_order.begin(), found, found + 1);
}

void BfHistogramImage::SetDocument(const XpSharedPtr<BfDocument>& document)
{
    XpSharedPtr<BfDocument> former = document; // freed without the lock
    const std::lock_guard lock(m_lock);
    m_document.swap(former);
}

XpResult BfHistogramImage::ComputeHistograms(const XpPixmapNSImageRGBA8* pixmap, const XpRect& area)
{
    const bool hasPixels = pixmap && pixmap->buffer;
    const BfHistograms histograms = hasPixels ? CountHistograms(*pixmap, area) : BfHistograms();
    const std::lock_guard lock(m_lock);
    m_histograms = histograms;
    return hasPixels ? XpOK : XpErrGeneric;
}

void BfHistogramImage::Draw()
{
    const std::lock_guard lock(m_lock);
    if (!m_drawing)
        return;
    if (const XpSharedPtr<BfPixmap> drawing = MakeDrawing())
        m_drawing = drawing;
}

XpSharedPtr<BfPixmap> BfHistogramImage::MakeDrawing() const
{
    const auto drawing = std::make_shared<BfPixmapCache>(BF_PIXMAP_DISPLAY);
    if (drawing->Resize(m_size.w, m_size.h) != XpOK)
        return {};

    std::vector<int> shown; // the channel in front first
    std::ranges::copy_if(m_order, std::back_inserter(shown),
                         [this](int channel) { return m_isVisible[size_t(channel)]; });
    const bool isBehindCurves = m_style == Style::BehindCurves;
    const int columns = std::max(0, m_size.w - 2); // one stays free at each side
    std::vector<Curve> areas;
    std::vector<Curve> lines; // the one in front last
    for (const int channel : shown) {
        const bool isInFront = channel == shown.front();
        if (isBehindCurves && !isInFront)
            break;
        const XpHistogram histogram =
            m_document ? m_document->GetImage(0)->GetHistogram(channel) : m_histograms[size_t(channel)];
        if (histogram.GetMaxFrequency(0, XpHistogram::GetSize()) == 0)
            continue; // no picture
        const std::vector<double> tops = FindTops(histogram, columns, m_size.h);
        if (isBehindCurves)
            areas.push_back({tops, quiet});
        else if (channel != luminance)
            areas.push_back({tops, areaColors[channel]});
        if (!isBehindCurves && (isInFront || channel == luminance))
            lines.insert(lines.begin(), {tops, isInFront ? lineColors[channel] : lineBehind});
    }

    for (int y = 0; y < m_size.h; ++y) {
        xpint8u* pixel = drawing->GetXpPixmap()->Row(y);
        for (int x = 0; x < m_size.w; ++x, pixel += 4) {
            const bool isOnGrid = isBehindCurves && (IsQuarter(x, m_size.w) || IsQuarter(y, m_size.h));
            Color color = isOnGrid ? quiet : ground;
            if (x > 0 && x <= columns) {
                PaintAreas(color, areas, size_t(x) - 1, y, m_size.h);
                for (const Curve& line : lines)
                    PaintLine(color, line, size_t(x) - 1, y, m_size.h);
            }
            for (size_t i = 0; i < color.size(); ++i)
                pixel[i] = xpint8u(color[i] + 0.5);
        }
    }
    return drawing;
}
