#include "XpTiffTagWriter.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint16_t tagMakerNote = 37500;

} // namespace

template <class T>
void XpTiffTagWriter::Put(Bytes& out, T number) const
{
    for (size_t i = 0; i < sizeof(T); ++i)
        out.push_back(static_cast<unsigned char>(number >> 8 * (m_isBigEndian ? sizeof(T) - 1 - i : i)));
}

void XpTiffTagWriter::PutValues(Bytes& out, const XpTiffTagData& data, int64_t size) const
{
    const size_t start = out.size();
    out.insert(out.end(), data.GetRawData(), data.GetRawData() + size);
    const uint32_t grain = data.GetGrain();
    if (grain < 2 || m_isBigEndian == (std::endian::native == std::endian::big))
        return;
    for (auto piece = out.begin() + ptrdiff_t(start); out.end() - piece >= ptrdiff_t(grain); piece += grain)
        std::reverse(piece, piece + grain);
}

std::vector<unsigned char> XpTiffTagWriter::Write(const XpTiffTagDataIFD& root)
{
    Bytes out(2, m_isBigEndian ? 'M' : 'I');
    Put<uint16_t>(out, 42);
    Put<uint32_t>(out, 8);
    for (int32_t i = 0; i < root.GetIFDCount(); ++i) {
        XpTiffTagIFD& ifd = *root.GetIFD(i);
        ifd.Sort();
        const auto offset = int64_t(out.size());
        const bool isLast = i == root.GetIFDCount() - 1;
        WriteIFD(out, ifd, offset, isLast ? 0 : offset + ifd.GetSerializedSize(true));
    }
    return out;
}

// `offset` is what the offsets of this block count as its start.
void XpTiffTagWriter::WriteIFD(Bytes& out, XpTiffTagIFD& ifd, int64_t offset, int64_t next)
{
    if (ifd.isMakerNote && ifd.makerNoteHeaderByte >= 2)
        offset = 0;
    const int64_t headerSize = ifd.isMakerNote ? 12 : 0;
    const int64_t valuesAt = offset + headerSize + 6 + int64_t{12} * ifd.GetTagCount();
    int64_t childAt = offset + ifd.GetSerializedSize(false);
    Bytes values;
    std::vector<std::pair<XpTiffTagIFD*, int64_t>> children;
    const auto placeChild = [&](XpTiffTagIFD* child) {
        child->Sort();
        children.emplace_back(child, childAt);
        const int64_t at = childAt;
        childAt += child->GetSerializedSize(true);
        return uint32_t(at);
    };

    if (ifd.isMakerNote) {
        const std::string_view header = ifd.hasCamHeader ? "QUOR CAM " : "QUOR DSC ";
        out.insert(out.end(), header.begin(), header.end());
        out.insert(out.end(), {0, ifd.makerNoteHeaderByte, 0});
    }
    Put<uint16_t>(out, uint16_t(ifd.GetTagCount()));
    for (int32_t i = 0; i < ifd.GetTagCount(); ++i) {
        const XpTiffTagData& data = *ifd.GetTagAt(i);
        const bool isPointer = data.GetType() == XpTiffTagIFDs;
        Put<uint16_t>(out, data.GetTag());
        if (!isPointer) {
            const int64_t size = data.GetRawDataSize();
            Put<uint16_t>(out, data.GetType());
            Put<uint32_t>(out, data.GetCount());
            if (size > 4) {
                Put<uint32_t>(out, uint32_t(valuesAt + int64_t(values.size())));
                PutValues(values, data, size + size % 2);
            } else {
                PutValues(out, data, size);
                out.insert(out.end(), size_t(4 - size), 0);
            }
            continue;
        }
        const auto& pointer = static_cast<const XpTiffTagDataIFD&>(data);
        const int32_t count = pointer.GetIFDCount();
        if (data.GetTag() == tagMakerNote) {
            // An unreadable maker note has left its entry without a directory.
            const XpTiffTagIFD* note = pointer.GetIFD(0);
            Put<uint16_t>(out, XpTiffTagUndefined);
            Put<uint32_t>(out, note ? uint32_t(note->GetSerializedSize(true)) : 0);
            if (!note) {
                Put<uint32_t>(out, 0);
                continue;
            }
        } else {
            Put<uint16_t>(out, XpTiffTagLong);
            Put<uint32_t>(out, uint32_t(count));
        }
        if (count == 1) {
            Put<uint32_t>(out, placeChild(pointer.GetIFD(0)));
            continue;
        }
        Put<uint32_t>(out, uint32_t(valuesAt + int64_t(values.size())));
        for (int32_t k = 0; k < count; ++k)
            Put<uint32_t>(values, placeChild(pointer.GetIFD(k)));
    }
    Put<uint32_t>(out, uint32_t(next));
    out.insert(out.end(), values.begin(), values.end());
    for (const auto& [child, at] : children)
        WriteIFD(out, *child, at, 0);
}
