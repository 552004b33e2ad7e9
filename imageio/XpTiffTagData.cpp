#include "XpTiffTagData.h"

#include <algorithm>

uint32_t XpTiffTagData::SizeOf(uint32_t type)
{
    static constexpr uint8_t sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    if (type == XpTiffTagIFDs)
        return 4;
    return type < std::size(sizes) ? sizes[type] : 0;
}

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
    const bool isFraction = m_type == XpTiffTagRational || m_type == XpTiffTagSRational;
    return isFraction ? 4 : GetSize();
}

XpString XpTiffTagData::ToString(uint32_t index) const
{
    XpString text;
    if (index > m_count)
        return text;
    const auto value = [&]<class T>(T) { return reinterpret_cast<const T*>(m_values.data())[index]; };
    switch (m_type) {
    case XpTiffTagAscii: {
        const std::string_view characters(reinterpret_cast<const char*>(m_values.data()));
        text = XpString(characters.substr(0, 255));
        break;
    }
    case XpTiffTagUndefined:
        text = reinterpret_cast<const char*>(m_values.data());
        break;
    case XpTiffTagByte:
        text.Format("%d", value(uint8_t{}));
        break;
    case XpTiffTagSByte:
        text.Format("%d", value(int8_t{}));
        break;
    case XpTiffTagShort:
        text.Format("%d", value(uint16_t{}));
        break;
    case XpTiffTagSShort:
        text.Format("%d", value(int16_t{}));
        break;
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
    default:
        text.Format("%d", value(int32_t{}));
        break;
    }
    return text;
}

std::unique_ptr<XpTiffTagData> XpTiffTagData::Clone() const
{
    return std::unique_ptr<XpTiffTagData>(new XpTiffTagData(*this));
}
