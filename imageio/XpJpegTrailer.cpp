#include "XpJpegTrailer.h"

#include "XpAbstractFile.h"
#include "XpImageIo.h"

#include <algorithm>
#include <array>

namespace {

constexpr int firstInUse = 0xC0; // the lowest marker that has content

// Looks at single bytes of a file.
class ByteReader
{
public:
    explicit ByteReader(XpAbstractFile* file) : m_file(file) {}

    // -1 behind the end.
    int Get(int64_t position)
    {
        if (position < m_start || position >= m_start + m_count) {
            m_start = position;
            m_count = 0;
            if (m_file->Seek(position) == XpOK)
                (void)m_file->Read(m_bytes.data(), m_bytes.size(), &m_count); // the last block is shorter
        }
        return m_count > 0 ? m_bytes[size_t(position - m_start)] : -1;
    }

private:
    XpAbstractFile* const m_file;
    int64_t m_start = 0;
    int64_t m_count = 0;
    std::array<unsigned char, 65536> m_bytes;
};

// The position behind the picture that begins here; -1 when the file ends before.
int64_t FindEnd(ByteReader& bytes, int64_t position)
{
    for (int byte = 0; byte >= 0; byte = bytes.Get(++position)) {
        const int marker = byte == 0xFF ? bytes.Get(position + 1) : 0;
        if (marker == XpJpeg::endOfImage)
            return position + 2;
        if (marker >= firstInUse && marker != 0xFF && !XpJpeg::IsBare(marker))
            position += std::max(bytes.Get(position + 2) << 8 | bytes.Get(position + 3), 2) + 1;
    }
    return -1;
}

// Skips the bytes that may fill up the space between two pictures.
int64_t SkipFilling(ByteReader& bytes, int64_t position)
{
    while (bytes.Get(position) == 0 ||
           (bytes.Get(position) == 0xFF && bytes.Get(position + 1) != XpJpeg::startOfImage))
        ++position;
    return position;
}

int64_t FindTrailer(XpAbstractFile* file)
{
    const int64_t size = file->GetSize();
    ByteReader bytes(file);
    for (int64_t end = FindEnd(bytes, 0); end >= 0;) {
        const int64_t next = SkipFilling(bytes, end);
        if (next >= size)
            break;
        if (bytes.Get(next) != 0xFF)
            return end;
        end = FindEnd(bytes, next);
    }
    return size;
}

} // namespace

XpResult AppendJpegTrailer(XpAbstractFile* source, XpAbstractFile* target,
                           XpImageIoProgressCallback* progress)
{
    constexpr int64_t portion = 1 << 20; // films may be larger than the memory
    const int64_t size = source->GetSize();
    int64_t position = FindTrailer(source);
    XpResult result = source->HasReadError() ? XpErrFileRead : source->Seek(position);
    if (result == XpOK)
        result = target->Seek(0, XpSeekFromEnd);
    std::vector<char> bytes(size_t(std::min(portion, size - position)));
    while (result == XpOK && position < size) {
        const int64_t count = std::min(portion, size - position);
        result = source->ReadExact(bytes.data(), count);
        if (result == XpOK)
            result = target->Write(bytes.data(), count);
        position += count;
        if (progress && progress->OnProgress(99) != 0)
            return XpErrCancelled;
    }
    return result;
}

void ForgetFilm(XpForeignSegments* segments)
{
    for (XpForeignSegment& segment : *segments)
        for (const std::string_view promise :
             {"MotionPhoto=\"1", "MotionPhoto>1", "MicroVideo=\"1", "MicroVideo>1"}) {
            const auto found =
                std::search(segment.bytes.begin(), segment.bytes.end(), promise.begin(), promise.end());
            if (found != segment.bytes.end())
                found[ptrdiff_t(promise.size()) - 1] = '0';
        }
}
