#include "BmPanePicture.h"

#include "BfDocument.h"
#include "BfPixmap.h"
#include "ScreenColors.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

// Tiles that the engine has finished wait while the pixels are read, so they are read in pieces.
constexpr int rowsAtOnce = 16;

// The pixels of the picture that go into one row or column of the screen.
struct Span
{
    int first;
    std::vector<uint16_t> weights;
};

// The weights of a row add up to 256, so that the sums of samples fit 16 bits, of which the machine adds
// eight at a time. Those of a column keep what is behind the point.
constexpr int rowWeight = 1 << 8;
constexpr int columnWeight = 1 << 12;

std::vector<Span> MakeSpans(int from, int count, double scale, int sourceLength, int wholeWeight)
{
    std::vector<Span> spans(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const double begin = std::min((from + i) / scale, sourceLength - 1.0);
        const double end = std::clamp((from + i + 1) / scale, begin + 1e-6, double(sourceLength));
        Span& span = spans[static_cast<size_t>(i)];
        span.first = int(begin);
        long given = 0;
        for (int place = span.first; place < end; ++place) {
            const double covered = (std::min(end, place + 1.0) - begin) / (end - begin);
            const long weight = std::lround(covered * wholeWeight) - given;
            span.weights.push_back(uint16_t(weight));
            given += weight;
        }
    }
    return spans;
}

class Painter
{
public:
    explicit Painter(const BmPanePictureMaker::Job& job)
        : m_job(job), m_image(job.area.size(), QImage::Format_RGBX8888)
    {
        if (job.scale < 1) {
            m_columns =
                MakeSpans(job.area.left(), job.area.width(), job.scale, job.picture.Width(), columnWeight);
            m_rows = MakeSpans(job.area.top(), job.area.height(), job.scale, job.picture.Height(), rowWeight);
            m_sum.resize(size_t(job.picture.Width()) * 4);
        } else {
            for (int x = 0; x < job.area.width(); ++x)
                m_sources.push_back(GetSource(job.area.left() + x, job.picture.Width()));
        }
    }

    // Empty when the pixmap was turned or replaced meanwhile: then there will be a new job.
    QImage Paint()
    {
        if (m_image.isNull())
            return {};
        XpDisplayProfile profile = XpDisplayProfile::Srgb;
        for (int y = 0; y < m_image.height(); y += rowsAtOnce) {
            const XpSingleLock lock(m_job.document->GetRenderResultLock());
            const XpPixmapNSImageRGBA8* pixels = m_job.pixmap->GetXpPixmap();
            if (!pixels || !pixels->buffer || m_job.picture.right > pixels->width ||
                m_job.picture.bottom > pixels->height)
                return {};
            profile = pixels->GetPrivateHandle()->GetProfile();
            for (int row = y; row < std::min(y + rowsAtOnce, m_image.height()); ++row)
                PaintRow(*pixels, row);
        }
        return ConvertForScreen(m_image, profile);
    }

private:
    int GetSource(int place, int sourceLength) const
    {
        return std::clamp(int(place / m_job.scale), 0, sourceLength - 1);
    }

    const uchar* GetRow(const XpPixmapNSImageRGBA8& pixels, int row) const
    {
        return pixels.Row(m_job.picture.top + row) + ptrdiff_t{4} * m_job.picture.left;
    }

    void PaintRow(const XpPixmapNSImageRGBA8& pixels, int row)
    {
        uchar* const target = m_image.scanLine(row);
        if (m_job.scale < 1) {
            ReduceRow(pixels, m_rows[static_cast<size_t>(row)], target);
            return;
        }
        const uchar* const source = GetRow(pixels, GetSource(m_job.area.top() + row, m_job.picture.Height()));
        if (m_job.scale == 1) {
            std::memcpy(target, source + ptrdiff_t{4} * m_sources.front(), m_sources.size() * 4);
            return;
        }
        for (size_t x = 0; x < m_sources.size(); ++x)
            std::memcpy(target + 4 * x, source + ptrdiff_t{4} * m_sources[x], 4);
    }

    void ReduceRow(const XpPixmapNSImageRGBA8& pixels, const Span& rows, uchar* target)
    {
        const size_t begin = size_t(m_columns.front().first) * 4;
        const size_t end = (size_t(m_columns.back().first) + m_columns.back().weights.size()) * 4;
        std::fill(m_sum.begin() + ptrdiff_t(begin), m_sum.begin() + ptrdiff_t(end), uint16_t(0));
        uint16_t* const sum = m_sum.data();
        for (size_t i = 0; i < rows.weights.size(); ++i) {
            const uchar* const source = GetRow(pixels, rows.first + int(i));
            const uint16_t weight = rows.weights[i];
            for (size_t k = begin; k < end; ++k)
                sum[k] = uint16_t(sum[k] + weight * source[k]);
        }
        for (const Span& column : m_columns) {
            constexpr uint32_t half = rowWeight * columnWeight / 2;
            uint32_t color[4] = {half, half, half, half};
            const uint16_t* part = sum + size_t(column.first) * 4;
            for (const uint16_t weight : column.weights) {
                for (int c = 0; c < 4; ++c)
                    color[c] += uint32_t{weight} * part[c];
                part += 4;
            }
            for (const uint32_t value : color)
                *target++ = uchar(value / (rowWeight * columnWeight));
        }
    }

    const BmPanePictureMaker::Job& m_job;
    QImage m_image;
    std::vector<Span> m_columns; // below 100 %
    std::vector<Span> m_rows;
    std::vector<uint16_t> m_sum; // of the rows that go into one of the screen
    std::vector<int> m_sources;  // from 100 % on: the pixel behind each column
};

} // namespace

BmPanePictureMaker::BmPanePictureMaker(std::function<void()> finished)
    : m_finished(std::move(finished)), m_thread(&BmPanePictureMaker::Run, this)
{
}

BmPanePictureMaker::~BmPanePictureMaker()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

void BmPanePictureMaker::Make(Job job)
{
    Make([job = std::move(job)] { return BmPanePicture{Painter(job).Paint(), job.place}; });
}

void BmPanePictureMaker::Make(std::function<BmPanePicture()> paint)
{
    {
        const std::lock_guard lock(m_mutex);
        m_job.swap(paint); // the former one goes without the lock
    }
    m_changed.notify_all();
}

void BmPanePictureMaker::Clear()
{
    std::function<BmPanePicture()> former; // goes without the lock
    const std::lock_guard lock(m_mutex);
    m_job.swap(former);
    m_picture = {};
    ++m_clearCount;
}

BmPanePicture BmPanePictureMaker::Get() const
{
    const std::lock_guard lock(m_mutex);
    return m_picture;
}

void BmPanePictureMaker::Run()
{
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_changed.wait(lock, [this] { return m_isEnding || m_job; });
        if (m_isEnding)
            return;
        std::function<BmPanePicture()> paint = std::exchange(m_job, nullptr);
        const int clearCount = m_clearCount;
        lock.unlock();
        const BmPanePicture picture = paint();
        paint = nullptr;
        lock.lock();
        if (picture.image.isNull() || clearCount != m_clearCount)
            continue;
        m_picture = picture;
        lock.unlock();
        m_finished();
        lock.lock();
    }
}
