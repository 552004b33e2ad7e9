#include "BmPanePicture.h"

#include "BfDocument.h"
#include "BfPixmap.h"
#include "ScreenColors.h"
#include "VmRows.h"
#include "XpSingleLock.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

// Tiles that the engine has finished wait while the pixels are read, so they are read in pieces.
constexpr int rowsAtOnce = 256;
constexpr int rowsOfOneThread = 16;
constexpr size_t samplesAtOnce = 4096; // their sums stay in the cache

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
        : m_job(job), m_isAveraging(job.scale < 1 || job.rough),
          m_image(job.area.size(), QImage::Format_RGBX8888)
    {
        if (m_isAveraging) {
            m_columns =
                MakeSpans(job.area.left(), job.area.width(), job.scale, job.picture.Width(), columnWeight);
            m_rows = MakeSpans(job.area.top(), job.area.height(), job.scale, job.picture.Height(), rowWeight);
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
        if (m_job.rough) {
            PaintRows(*m_job.rough, 0, m_image.height() - 1);
            return ConvertForScreen(m_image, m_job.rough->GetProfile());
        }
        XpDisplayProfile profile = XpDisplayProfile::Srgb;
        for (int y = 0; y < m_image.height(); y += rowsAtOnce) {
            const XpSingleLock lock(m_job.document->GetRenderResultLock());
            const XpPixmapNSImageRGBA8* pixels = m_job.pixmap->GetXpPixmap();
            if (!pixels || !pixels->buffer || m_job.picture.right > pixels->width ||
                m_job.picture.bottom > pixels->height)
                return {};
            const XpDisplayImage& image = *pixels->GetPrivateHandle();
            profile = image.GetProfile();
            PaintRows(image, y, std::min(y + rowsAtOnce, m_image.height()) - 1);
        }
        return ConvertForScreen(m_image, profile);
    }

private:
    int GetSource(int place, int sourceLength) const
    {
        return std::clamp(int(place / m_job.scale), 0, sourceLength - 1);
    }

    const uchar* GetRow(const XpDisplayImage& image, int row) const
    {
        return image.pixels + ptrdiff_t{image.rowBytes} * (m_job.picture.top + row) +
               ptrdiff_t{4} * m_job.picture.left;
    }

    void PaintRows(const XpDisplayImage& image, int first, int last) const
    {
        quor_velmic::VmForRows(first, last, rowsOfOneThread, [&](int top, int bottom) {
            std::vector<uint16_t> sum(m_isAveraging ? size_t(m_job.picture.Width()) * 4 : 0);
            for (int row = top; row <= bottom; ++row) {
                uchar* const target = m_target + m_image.bytesPerLine() * row;
                if (m_isAveraging)
                    AverageRow(image, m_rows[static_cast<size_t>(row)], sum.data(), target);
                else
                    CopyRow(image, row, target);
            }
        });
    }

    void CopyRow(const XpDisplayImage& image, int row, uchar* target) const
    {
        const uchar* const source = GetRow(image, GetSource(m_job.area.top() + row, m_job.picture.Height()));
        if (m_job.scale == 1) {
            std::memcpy(target, source + ptrdiff_t{4} * m_sources.front(), m_sources.size() * 4);
            return;
        }
        for (size_t x = 0; x < m_sources.size(); ++x)
            std::memcpy(target + 4 * x, source + ptrdiff_t{4} * m_sources[x], 4);
    }

    // `sum` has room for the rows that go into one of the screen.
    void AverageRow(const XpDisplayImage& image, const Span& rows, uint16_t* sum, uchar* target) const
    {
        const size_t begin = size_t(m_columns.front().first) * 4;
        const size_t end = (size_t(m_columns.back().first) + m_columns.back().weights.size()) * 4;
        for (size_t from = begin; from < end; from += samplesAtOnce) {
            const size_t to = std::min(from + samplesAtOnce, end);
            std::fill(sum + from, sum + to, uint16_t(0));
            for (size_t i = 0; i < rows.weights.size(); ++i) {
                const uchar* const source = GetRow(image, rows.first + int(i));
                const uint16_t weight = rows.weights[i];
                for (size_t k = from; k < to; ++k)
                    sum[k] = uint16_t(sum[k] + weight * source[k]);
            }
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
    const bool m_isAveraging;
    QImage m_image;
    uchar* const m_target = m_image.bits(); // once: it would look for other users of the image each time
    std::vector<Span> m_columns;            // when averaging
    std::vector<Span> m_rows;
    std::vector<int> m_sources; // otherwise: the pixel behind each column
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
