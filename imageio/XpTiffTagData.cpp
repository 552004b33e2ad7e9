#include "XpTiffTagData.h"

#include <algorithm>
#include <bit>

namespace {

// XMP, captions (IPTC), the resources and layers of editors, colour profiles, the records of cameras.
constexpr uint16_t blocks[] = {700, 33723, 34377, 34675, 37500, 37724};

// As much as the tags of a JPEG file can hold. In a TIFF file, the name of the camera may have 60 MB, and the
// window would need minutes to show it.
constexpr size_t longestText = 65535;

} // namespace

XpTiffTagData::XpTiffTagData(uint16_t tag, XpTiffTagType type, uint32_t count) : m_tag(tag), m_type(type)
{
    SetCount(count);
}

void XpTiffTagData::SetCount(uint32_t count)
{
    m_count = count;
    m_values.assign((size_t{count} + 1) * GetSize(), 0);
}

uint32_t XpTiffTagData::GetGrain() const
{
    const bool isPointer = m_type == XpTiffTagPointer || m_type == XpTiffTagIFDs;
    if (!isPointer && std::ranges::find(blocks, m_tag) != std::end(blocks))
        return 1;
    const bool isFraction = m_type == XpTiffTagRational || m_type == XpTiffTagSRational;
    return isFraction ? 4 : GetSize();
}

int64_t XpTiffTagData::GetInteger(uint32_t index) const
{
    constexpr bool isBigEndian = std::endian::native == std::endian::big;
    return index < m_count ? XpReadTiffInteger(&m_values[size_t{index} * GetSize()], m_type, isBigEndian) : 0;
}

XpString XpTiffTagData::ToString(uint32_t index) const
{
    XpString text;
    if (index > m_count)
        return text;
    const auto value = [&]<class T>(T) { return reinterpret_cast<const T*>(m_values.data())[index]; };
    switch (m_type) {
    case XpTiffTagAscii:
    case XpTiffTagUtf8:
    case XpTiffTagUndefined: {
        const std::string_view characters(reinterpret_cast<const char*>(m_values.data()));
        text = XpString(characters.substr(0, m_type == XpTiffTagUndefined ? longestText : 255));
        break;
    }
    case XpTiffTagRational:
        text.Format("%u/%u", value(XpTiffRational{}).numerator, value(XpTiffRational{}).denominator);
        break;
    case XpTiffTagSRational:
        text.Format("%d/%d", value(XpTiffSRational{}).numerator, value(XpTiffSRational{}).denominator);
        break;
    case XpTiffTagFloat:
        text.Format("%f", double{value(float{})});
        break;
    case XpTiffTagDouble:
        text.Format("%f", value(double{}));
        break;
    case XpTiffTagLong:
    case XpTiffTagPointer:
    case XpTiffTagIFDs:
        text.Format("%d", value(int32_t{}));
        break;
    default:
        text.Format("%lld", static_cast<long long>(GetInteger(index)));
        break;
    }
    return text;
}

std::unique_ptr<XpTiffTagData> XpTiffTagData::Clone() const
{
    return std::unique_ptr<XpTiffTagData>(new XpTiffTagData(*this));
}
