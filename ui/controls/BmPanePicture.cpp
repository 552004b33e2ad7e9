#include "BmPanePicture.h"

#include "BfDisplayPixels.h"
#include "BfDocument.h"
#include "BfPixmap.h"
#include "ScreenColors.h"
#include "VmRows.h"
#include "VmShrinkKernel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

constexpr int rowsOfOneThread = 16;

// Which pixels of the picture go into each column (or row) of the screen: `length` neighbours from `first`
// on, each with its weight. The length is even.
struct Spans
{
    int length;
    std::vector<int32_t> first;
    std::vector<int16_t> weights; // `length` for each column; 0 for neighbours that it doesn't touch
};

Spans MakeSpans(int from, int count, double scale, int sourceLength, int wholeWeight)
{
    Spans spans{(int(std::ceil(1 / scale)) + 2) / 2 * 2, {}, {}};
    spans.weights.resize(size_t(count) * size_t(spans.length));
    int16_t* weights = spans.weights.data();
    for (int i = 0; i < count; ++i, weights += spans.length) {
        if (scale > 1) { // the few pixels of a rough picture flow into one another
            const double centre = std::clamp((from + i + 0.5) / scale - 0.5, 0.0, sourceLength - 1.0);
            spans.first.push_back(int(centre));
            weights[1] = int16_t(std::lround((centre - int(centre)) * wholeWeight));
            weights[0] = int16_t(wholeWeight - weights[1]);
            continue;
        }
        const double begin = std::min((from + i) / scale, sourceLength - 1.0);
        const double end = std::clamp((from + i + 1) / scale, begin + 1e-6, double(sourceLength));
        const int first = int(begin);
        spans.first.push_back(first);
        long given = 0;
        for (int place = first; place < end; ++place) {
            const double covered = (std::min(end, place + 1.0) - begin) / (end - begin);
            const long weight = std::lround(covered * wholeWeight) - given;
            weights[place - first] = int16_t(weight);
            given += weight;
        }
    }
    return spans;
}

class Painter
{
public:
    // Paints into `image`, if that is as large as the area.
    Painter(const BmPanePictureMaker::Job& job, QImage image)
        : m_job(job), m_isAveraging(job.scale < 1 || job.rough),
          m_image(image.size() == job.area.size() ? std::move(image)
                                                  : QImage(job.area.size(), QImage::Format_RGB32))
    {
        if (m_isAveraging) {
            m_columns = MakeSpans(job.area.left(), job.area.width(), job.scale, job.picture.Width(),
                                  VmWholeColumnWeight);
            m_rows = MakeSpans(job.area.top(), job.area.height(), job.scale, job.picture.Height(),
                               VmWholeRowWeight);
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
            // A rough picture takes the colours of the screen while it still has few pixels.
            const QImage picture = ConvertForScreen(m_job.rough);
            PaintRows({picture.constBits(), picture.bytesPerLine(), nullptr}, 0, m_image.height() - 1);
            return m_image;
        }
        // The engine can't add finished tiles while the pixels are locked, so only some rows are read at a
        // time.
        constexpr int rowsBetweenTiles = 256;
        const int rowsAtOnce = m_job.document->IsGrowing() ? rowsBetweenTiles : m_image.height();
        for (int y = 0; y < m_image.height(); y += rowsAtOnce) {
            const BfDisplayLock lock(*m_job.document);
            const XpPixmapNSImageRGBA8* pixmap = m_job.pixmap->GetXpPixmap();
            if (!pixmap || !pixmap->buffer || m_job.picture.right > pixmap->width ||
                m_job.picture.bottom > pixmap->height)
                return {};
            const XpDisplayImage& image = *pixmap->GetPrivateHandle();
            const ScreenColors colors(image.GetProfile());
            PaintRows({image.pixels, image.rowBytes, &colors}, y,
                      std::min(y + rowsAtOnce, m_image.height()) - 1);
        }
        return m_image;
    }

private:
    struct Source
    {
        const uchar* pixels;
        ptrdiff_t rowBytes;
        const ScreenColors* colors; // null when the pixels have the colours of the screen already
    };

    int GetSource(int place, int sourceLength) const
    {
        return std::clamp(int(place / m_job.scale), 0, sourceLength - 1);
    }

    struct Rows
    {
        const uchar* pixels;
        ptrdiff_t rowBytes;
    };

    // Some rows of the picture from the column `left` on. With warnings they are copied to `marked`.
    Rows GetRows(const Source& source, int first, int count, int left, int right,
                 std::vector<uchar>& marked) const
    {
        const XpPoint place{m_job.picture.left + left, m_job.picture.top + first};
        const Rows rows{source.pixels + source.rowBytes * place.y + ptrdiff_t{4} * place.x, source.rowBytes};
        if (!m_job.warnings)
            return rows;
        const XpRect copied(place, XpSize{right - left, count});
        XpRect warned;
        warned.IntersectRect(copied, m_job.warned);
        const ptrdiff_t rowBytes = ptrdiff_t{4} * (right - left);
        marked.resize(size_t(rowBytes) * size_t(count));
        for (int y = 0; y < count; ++y) {
            uchar* const row = marked.data() + rowBytes * y;
            std::memcpy(row, rows.pixels + rows.rowBytes * y, size_t(rowBytes));
            if (place.y + y >= warned.top && place.y + y < warned.bottom)
                MarkWarnings(row + ptrdiff_t{4} * (warned.left - copied.left), warned.Width(),
                             m_job.warnings);
        }
        return {marked.data(), rowBytes};
    }

    void PaintRows(const Source& source, int first, int last) const
    {
        quor_velmic::VmForRows(first, last, rowsOfOneThread, [&](int top, int bottom) {
            // With room for neighbours behind the last column, which have no weight.
            std::vector<int16_t> sums(m_isAveraging ? size_t(m_job.picture.Width() + m_columns.length) * 4
                                                    : 0);
            std::vector<uchar> unconverted(size_t(m_image.width()) * 4);
            std::vector<uchar> marked;
            for (int row = top; row <= bottom; ++row) {
                uchar* const target = m_target + m_image.bytesPerLine() * row;
                uchar* const pixels = source.colors ? unconverted.data() : target;
                if (m_isAveraging)
                    AverageRow(source, row, marked, sums.data(), pixels);
                else
                    CopyRow(source, row, marked, pixels);
                if (source.colors)
                    source.colors->ConvertRow(pixels, reinterpret_cast<QRgb*>(target), m_image.width());
            }
        });
    }

    void CopyRow(const Source& source, int row, std::vector<uchar>& marked, uchar* target) const
    {
        const int first = m_sources.front();
        const uchar* const from = GetRows(source, GetSource(m_job.area.top() + row, m_job.picture.Height()),
                                          1, first, m_sources.back() + 1, marked)
                                      .pixels;
        if (m_job.scale == 1) {
            std::memcpy(target, from, m_sources.size() * 4);
            return;
        }
        for (size_t x = 0; x < m_sources.size(); ++x)
            std::memcpy(target + 4 * x, from + ptrdiff_t{4} * (m_sources[x] - first), 4);
    }

    void AverageRow(const Source& source, int row, std::vector<uchar>& marked, int16_t* sums,
                    uchar* target) const
    {
        const int firstRow = m_rows.first[size_t(row)];
        const int rowCount = std::min(m_rows.length, m_job.picture.Height() - firstRow);
        const int left = m_columns.first.front();
        const int right = std::min(m_columns.first.back() + m_columns.length, m_job.picture.Width());
        const auto addUpRows = VM_KERNEL(VmAddUpRows);
        const auto addUpColumns = VM_KERNEL(VmAddUpColumns);
        const Rows rows = GetRows(source, firstRow, rowCount, left, right, marked);
        addUpRows(rows.pixels, rows.rowBytes, &m_rows.weights[size_t(row) * size_t(m_rows.length)], rowCount,
                  4 * (right - left), sums + ptrdiff_t{4} * left);
        addUpColumns(sums,
                     {m_columns.first.data(), m_columns.weights.data(), m_columns.length, m_image.width()},
                     target);
    }

    const BmPanePictureMaker::Job& m_job;
    const bool m_isAveraging;
    QImage m_image;
    uchar* const m_target = m_image.bits(); // only once, because bits() looks for other users of the image
    Spans m_columns{};                      // these two when averaging
    Spans m_rows{};
    std::vector<int> m_sources; // when not averaging: the picture's column for each column of m_image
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
    Make([this, job = std::move(job)] {
        // Two images take turns: one is shown while the other is painted.
        QImage image = std::exchange(m_formerImage, Get().image);
        return BmPanePicture{Painter(job, std::move(image)).Paint(), job.place};
    });
}

void BmPanePictureMaker::Make(std::function<BmPanePicture()> paint)
{
    {
        const std::lock_guard lock(m_mutex);
        m_job.swap(paint); // the former one is freed without the lock
    }
    m_changed.notify_all();
}

void BmPanePictureMaker::Clear()
{
    std::function<BmPanePicture()> job = [this] {
        m_formerImage = {};
        return BmPanePicture();
    };
    {
        const std::lock_guard lock(m_mutex);
        m_job.swap(job); // the former one is freed without the lock
        m_picture = {};
        ++m_clearCount;
    }
    m_changed.notify_all();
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
