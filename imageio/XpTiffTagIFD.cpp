#include "XpTiffTagIFD.h"

#include "XpTiffTags.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <type_traits>

namespace {

constexpr uint16_t tagMakerNoteSubIfd = 45096;
constexpr uint16_t pointerTags[] = {330,   34665,  34853,  40965, tagMakerNoteSubIfd,
                                    50740, 0x7240, 0x7241, 0xD001};

template <class T, class List>
T* At(const List& list, int32_t index)
{
    return index >= 0 && size_t(index) < list.size() ? list[size_t(index)].get() : nullptr;
}

// A negative number keeps its bits, and so becomes a large one.
template <class T>
T GetValue(const XpTiffTagData* data, uint32_t index)
{
    const int64_t value = data ? data->GetInteger(index) : 0;
    const bool fits =
        value <= std::numeric_limits<T>::max() && value >= std::numeric_limits<std::make_signed_t<T>>::min();
    return fits ? static_cast<T>(value) : T{0};
}

std::unique_ptr<XpTiffTagData> MakeTag(uint16_t tag, XpTiffTagType type, uint32_t count, const void* values,
                                       size_t bytes)
{
    auto data = std::make_unique<XpTiffTagData>(tag, type, count);
    if (bytes)
        std::memcpy(data->GetRawData(), values, bytes);
    return data;
}

} // namespace

XpTiffTagIFD::XpTiffTagIFD(const XpTiffTagIFD& other)
    : hasRelativeOffsets(other.hasRelativeOffsets), isMakerNote(other.isMakerNote),
      hasCamHeader(other.hasCamHeader), makerNoteHeaderByte(other.makerNoteHeaderByte),
      isCutOff(other.isCutOff), offset(other.offset)
{
    for (const auto& data : other.m_tags)
        m_tags.push_back(data->Clone());
}

XpTiffTagData* XpTiffTagIFD::GetTagAt(int32_t index) const
{
    return At<XpTiffTagData>(m_tags, index);
}

void XpTiffTagIFD::RemoveTagAt(int32_t index)
{
    if (GetTagAt(index))
        m_tags.erase(m_tags.begin() + index);
}

void XpTiffTagIFD::RemoveTag(uint16_t tag)
{
    std::erase_if(m_tags, [&](const auto& data) { return data->GetTag() == tag; });
}

void XpTiffTagIFD::AddTag(std::unique_ptr<XpTiffTagData> data)
{
    const auto same = std::ranges::find(m_tags, data->GetTag(), [](const auto& d) { return d->GetTag(); });
    if (same != m_tags.end())
        *same = std::move(data);
    else
        m_tags.push_back(std::move(data));
}

XpTiffTagData* XpTiffTagIFD::FindTag(uint16_t tag, bool recursive) const
{
    for (const auto& data : m_tags) {
        if (data->GetTag() == tag)
            return data.get();
        const bool isPrivate = data->GetTag() == tagMakerNote || data->GetTag() == tagMakerNoteSubIfd;
        if (!recursive || isPrivate || data->GetType() != XpTiffTagIFDs)
            continue;
        const auto& pointer = static_cast<const XpTiffTagDataIFD&>(*data);
        for (int32_t i = 0; i < pointer.GetIFDCount(); ++i) {
            if (XpTiffTagData* found = pointer.GetIFD(i)->FindTag(tag, true))
                return found;
        }
    }
    return nullptr;
}

uint32_t XpTiffTagIFD::GetLong(uint16_t tag, bool recursive, uint32_t index) const
{
    return GetValue<uint32_t>(FindTag(tag, recursive), index);
}

uint16_t XpTiffTagIFD::GetShort(uint16_t tag, bool recursive, uint32_t index) const
{
    return GetValue<uint16_t>(FindTag(tag, recursive), index);
}

uint8_t XpTiffTagIFD::GetByte(uint16_t tag, bool recursive, uint32_t index) const
{
    return GetValue<uint8_t>(FindTag(tag, recursive), index);
}

uint8_t XpTiffTagIFD::GetUndefined(uint16_t tag, bool recursive, uint32_t index) const
{
    const XpTiffTagData* data = FindTag(tag, recursive);
    const bool isHere = data && data->GetType() == XpTiffTagUndefined && index < data->GetCount();
    return isHere ? data->GetRawData()[index] : uint8_t{0};
}

XpString XpTiffTagIFD::GetAscii(uint16_t tag, bool recursive) const
{
    const XpTiffTagData* data = FindTag(tag, recursive);
    if (!data || (data->GetType() != XpTiffTagAscii && data->GetType() != XpTiffTagUtf8))
        return {};
    return XpString(reinterpret_cast<const char*>(data->GetRawData())).FromNative();
}

void XpTiffTagIFD::SetAscii(uint16_t tag, const char* text, int32_t length)
{
    const size_t size = std::strlen(text);
    const size_t count = length < 0 ? size + 1 : size_t(length);
    AddTag(MakeTag(tag, XpTiffTagAscii, uint32_t(count), text, std::min(size, count)));
}

void XpTiffTagIFD::SetShort(uint16_t tag, uint16_t value)
{
    AddTag(MakeTag(tag, XpTiffTagShort, 1, &value, sizeof value));
}

void XpTiffTagIFD::SetLong(uint16_t tag, uint32_t value)
{
    AddTag(MakeTag(tag, XpTiffTagLong, 1, &value, sizeof value));
}

void XpTiffTagIFD::SetRational(uint16_t tag, uint32_t numerator, uint32_t denominator)
{
    const XpTiffRational value{numerator, denominator};
    AddTag(MakeTag(tag, XpTiffTagRational, 1, &value, sizeof value));
}

void XpTiffTagIFD::SetUndefined(uint16_t tag, const void* bytes, int32_t length)
{
    AddTag(MakeTag(tag, XpTiffTagUndefined, uint32_t(length), bytes, size_t(length)));
}

void XpTiffTagIFD::Sort()
{
    std::ranges::sort(m_tags, {}, [](const auto& data) { return data->GetTag(); });
    for (const auto& data : m_tags) {
        if (data->GetType() == XpTiffTagIFDs)
            static_cast<XpTiffTagDataIFD&>(*data).UpdateCount();
    }
}

int64_t XpTiffTagIFD::GetSerializedSize(bool recursive) const
{
    int64_t size = 2 + int64_t{12} * GetTagCount() + 4 + (isMakerNote ? 12 : 0);
    for (const auto& data : m_tags) {
        int64_t valueSize = data->GetRawDataSize();
        if (data->GetType() == XpTiffTagIFDs) {
            const auto& pointer = static_cast<const XpTiffTagDataIFD&>(*data);
            valueSize = int64_t{4} * pointer.GetIFDCount();
            for (int32_t i = 0; recursive && i < pointer.GetIFDCount(); ++i)
                size += pointer.GetIFD(i)->GetSerializedSize(true);
        }
        if (valueSize > 4)
            size += valueSize + valueSize % 2;
    }
    return size;
}

XpTiffTagDataIFD::XpTiffTagDataIFD(const XpTiffTagDataIFD& other) : XpTiffTagData(other)
{
    for (const auto& ifd : other.m_ifds)
        m_ifds.push_back(ifd->Clone());
}

bool XpTiffTagDataIFD::IsPointerTag(uint16_t tag)
{
    return std::ranges::find(pointerTags, tag) != std::end(pointerTags);
}

XpTiffTagIFD* XpTiffTagDataIFD::GetIFD(int32_t index) const
{
    return At<XpTiffTagIFD>(m_ifds, index);
}

XpTiffTagIFD* XpTiffTagDataIFD::AddIFD(std::unique_ptr<XpTiffTagIFD> ifd)
{
    return m_ifds.emplace_back(std::move(ifd)).get();
}

void XpTiffTagDataIFD::RemoveIFD(int32_t index)
{
    if (GetIFD(index))
        m_ifds.erase(m_ifds.begin() + index);
}

std::unique_ptr<XpTiffTagData> XpTiffTagDataIFD::Clone() const
{
    return std::unique_ptr<XpTiffTagData>(new XpTiffTagDataIFD(*this));
}
