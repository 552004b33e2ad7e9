#include "XpTiffTagWriter.h"

#include "XpTiffTags.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int64_t headerSize = 8;
constexpr int64_t entrySize = 12;
// A maker note keeps its place only if it ends before this position, as all tags of JPEG pictures do. One
// that lay behind the pixels of a TIFF file gets another place.
constexpr int64_t furthestKept = 65536;

} // namespace

template <class T>
void XpTiffTagWriter::Put(int64_t position, T number)
{
    for (size_t i = 0; i < sizeof(T); ++i)
        m_bytes[size_t(position) + i] =
            static_cast<unsigned char>(number >> 8 * (m_isBigEndian ? sizeof(T) - 1 - i : i));
}

void XpTiffTagWriter::PutValues(int64_t position, const XpTiffTagData& data)
{
    const auto start = m_bytes.begin() + position;
    const auto end = std::copy_n(data.GetRawData(), data.GetRawDataSize(), start);
    const uint32_t grain = data.GetGrain();
    if (grain < 2 || m_isBigEndian == (std::endian::native == std::endian::big))
        return;
    for (auto piece = start; end - piece >= ptrdiff_t(grain); piece += grain)
        std::reverse(piece, piece + grain);
}

int64_t XpTiffTagWriter::Take(int64_t size)
{
    size += size % 2;
    int64_t& next = !m_kept || m_before + size <= m_kept->GetPlace() ? m_before : m_behind;
    const int64_t position = next;
    next += size;
    m_bytes.resize(std::max(m_bytes.size(), size_t(next)));
    return position;
}

std::vector<unsigned char> XpTiffTagWriter::Write(const XpTiffTagDataIFD& root)
{
    const XpTiffTagIFD* const ifd0 = root.GetIFD(0);
    const XpTiffTagData* const note = ifd0 ? ifd0->FindTag(tagMakerNote, true) : nullptr;
    const int64_t noteEnd = note ? note->GetPlace() + note->GetRawDataSize() : 0;
    m_kept = note && note->GetPlace() >= headerSize && noteEnd <= furthestKept ? note : nullptr;
    m_before = headerSize;
    m_behind = noteEnd + noteEnd % 2;
    m_bytes.assign(size_t(m_kept ? m_behind : headerSize), 0);

    std::fill_n(m_bytes.begin(), 2, m_isBigEndian ? 'M' : 'I');
    Put<uint16_t>(2, 42);
    int64_t link = 4;
    for (int32_t i = 0; i < root.GetIFDCount(); ++i) {
        XpTiffTagIFD& ifd = *root.GetIFD(i);
        const int64_t at = WriteIFD(ifd, 0);
        Put(link, uint32_t(at));
        link = at + 2 + entrySize * ifd.GetTagCount();
    }
    return std::move(m_bytes);
}

int64_t XpTiffTagWriter::WriteIFD(XpTiffTagIFD& ifd, int64_t base)
{
    ifd.Sort();
    const std::string_view header = !ifd.isMakerNote ? "" : ifd.hasCamHeader ? "QUOR CAM " : "QUOR DSC ";
    const int64_t noteHeader = ifd.isMakerNote ? 12 : 0;
    const int64_t start = Take(noteHeader + 6 + entrySize * ifd.GetTagCount());
    std::ranges::copy(header, m_bytes.begin() + start);
    if (ifd.isMakerNote) {
        m_bytes[size_t(start) + 10] = ifd.makerNoteHeaderByte;
        if (ifd.makerNoteHeaderByte >= 2)
            base = start;
    }

    int64_t entry = start + noteHeader;
    Put(entry, uint16_t(ifd.GetTagCount()));
    entry += 2;
    std::vector<std::pair<XpTiffTagIFD*, int64_t>> children; // with the places where their offsets belong
    for (int32_t i = 0; i < ifd.GetTagCount(); ++i, entry += entrySize) {
        const XpTiffTagData& data = *ifd.GetTagAt(i);
        const int64_t field = entry + 8;
        Put(entry, data.GetTag());
        if (data.GetType() != XpTiffTagIFDs) {
            const int64_t size = data.GetRawDataSize();
            const int64_t position = size <= 4 ? field : &data == m_kept ? data.GetPlace() : Take(size);
            Put(entry + 2, uint16_t(data.GetType()));
            Put(entry + 4, data.GetCount());
            if (size > 4)
                Put(field, uint32_t(position - base));
            PutValues(position, data);
            continue;
        }
        const auto& pointer = static_cast<const XpTiffTagDataIFD&>(data);
        const int32_t count = pointer.GetIFDCount();
        if (data.GetTag() == tagMakerNote) {
            // An unreadable maker note has left its entry without a directory.
            const XpTiffTagIFD* note = pointer.GetIFD(0);
            Put<uint16_t>(entry + 2, XpTiffTagUndefined);
            Put(entry + 4, note ? uint32_t(note->GetSerializedSize(true)) : 0);
        } else {
            Put<uint16_t>(entry + 2,
                          XpTiffTagDataIFD::IsPointerTag(data.GetTag()) ? XpTiffTagLong : XpTiffTagPointer);
            Put(entry + 4, uint32_t(count));
        }
        const int64_t offsets = count > 1 ? Take(int64_t{4} * count) : field;
        if (count > 1)
            Put(field, uint32_t(offsets - base));
        for (int32_t k = 0; k < count; ++k)
            children.emplace_back(pointer.GetIFD(k), offsets + int64_t{4} * k);
    }
    for (const auto& [child, offset] : children)
        Put(offset, uint32_t(WriteIFD(*child, base) - base));
    return start;
}
