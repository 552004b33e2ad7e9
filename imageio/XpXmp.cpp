#include "XpXmp.h"

#include "XpJpegSegments.h"
#include "XpTiffTags.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <expat.h>
#include <memory>
#include <set>
#include <string>
#include <string_view>

namespace {

constexpr int64_t largestXmp = 16 << 20;

constexpr std::string_view spaces = " \t\r\n";

// Names as the parser tells them: the namespace, a "|", and the name.
constexpr std::string_view orientationName = "http://ns.adobe.com/tiff/1.0/|Orientation";
constexpr std::string_view rdf = "http://www.w3.org/1999/02/22-rdf-syntax-ns#|";
constexpr std::string_view xml = "http://www.w3.org/XML/1998/namespace|"; // of xml:lang
constexpr std::string_view valueName = "http://www.w3.org/1999/02/22-rdf-syntax-ns#|value";
constexpr std::string_view listName = "http://www.w3.org/1999/02/22-rdf-syntax-ns#|RDF"; // of descriptions
constexpr std::string_view moreName = "http://ns.adobe.com/xmp/note/|HasExtendedXMP";

// Parses XMP, and tells derived classes where its elements and attributes stand.
class XmpReader
{
public:
    explicit XmpReader(std::string_view xmp)
        : m_xmp(xmp.substr(std::min(xmp.find('<'), xmp.size()))), m_start(xmp.size() - m_xmp.size())
    {
    }
    virtual ~XmpReader() = default;

    // Returns false when the XMP has a fault; what stands before that has been reported all the same.
    // Anything behind the XMP is no fault: zeros often follow.
    bool Read()
    {
        m_parser.reset(XML_ParserCreateNS("bytes", '|'));
        XML_SetUnknownEncodingHandler(m_parser.get(), TakeBytesForLetters, nullptr);
        XML_SetUserData(m_parser.get(), this);
        // Stops at declarations of entities, which XMP doesn't have: without them, all that the parser
        // reports stands in the text itself.
        XML_SetStartDoctypeDeclHandler(
            m_parser.get(), [](void* self, const char*, const char*, const char*, int) {
                (void)XML_StopParser(static_cast<XmpReader*>(self)->m_parser.get(), false);
            });
        XML_SetElementHandler(
            m_parser.get(),
            [](void* self, const char* name, const char** attributes) {
                auto& reader = *static_cast<XmpReader*>(self);
                ++reader.m_depth;
                reader.Begin(name, reader.FindAttributes(attributes));
            },
            [](void* self, const char*) {
                auto& reader = *static_cast<XmpReader*>(self);
                reader.End();
                reader.m_isWhole = --reader.m_depth == 0;
            });
        XML_SetCharacterDataHandler(m_parser.get(), [](void* self, const char*, int length) {
            auto& reader = *static_cast<XmpReader*>(self);
            reader.Text(reader.GetPosition(), size_t(length));
        });
        (void)XML_Parse(m_parser.get(), m_xmp.data(), int(m_xmp.size()), true);
        return m_isWhole;
    }

protected:
    struct Attribute
    {
        std::string_view name;
        size_t start; // with the space before its name
        size_t value;
        size_t length; // of the value
    };

    virtual void Begin(std::string_view name, const std::vector<Attribute>& attributes) = 0;
    virtual void End() = 0;
    virtual void Text(size_t, size_t) {}

    int GetDepth() const { return m_depth; } // of the element, from 1 on
    // Where the tag or text that is being reported begins and ends in the given XMP.
    size_t GetPosition() const { return m_start + size_t(XML_GetCurrentByteIndex(m_parser.get())); }
    size_t GetEnd() const { return GetPosition() + size_t(XML_GetCurrentByteCount(m_parser.get())); }

private:
    struct FreeParser
    {
        void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
    };

    // Lets the parser take all bytes that aren't ASCII for letters, because captions are not always valid
    // UTF-8, and control characters as well, because people paste them. Only the length of such text matters
    // here. Zeros stay a fault: they follow the text, or show that it is UTF-16, in which single bytes mean
    // nothing.
    static int TakeBytesForLetters(void*, const char*, XML_Encoding* bytes)
    {
        constexpr int anyLetter = 0xE9;
        for (int i = 0; i < 256; ++i) {
            const bool isControl = i > 0 && i < ' ' && spaces.find(char(i)) == spaces.npos;
            bytes->map[i] = isControl || i >= 128 ? anyLetter : i;
        }
        return XML_STATUS_OK;
    }

    // Finds the attributes of the current tag: the parser reports their names, except for declarations of
    // namespaces, but not where they stand.
    std::vector<Attribute> FindAttributes(const char** names) const
    {
        std::vector<Attribute> attributes;
        for (size_t at = GetPosition() - m_start; *names;) {
            at = m_xmp.find_first_of(spaces, at);
            const size_t open = m_xmp.find_first_of("\"'", at);
            const size_t close = m_xmp.find(m_xmp[open], open + 1);
            const size_t name = m_xmp.find_first_not_of(spaces, at);
            if (m_xmp.substr(name, m_xmp.find_first_of(" \t\r\n=:", name) - name) != "xmlns") {
                attributes.push_back({*names, m_start + at, m_start + open + 1, close - open - 1});
                names += 2;
            }
            at = close + 1;
        }
        return attributes;
    }

    const std::string_view m_xmp;
    const size_t m_start; // where m_xmp begins in the given XMP
    std::unique_ptr<XML_ParserStruct, FreeParser> m_parser;
    int m_depth = 0;
    bool m_isWhole = false;
};

// Finds the digits that tell the orientation. They are the content of an element or of an attribute, or of an
// rdf:value inside the element.
class OrientationFinder : public XmpReader
{
public:
    explicit OrientationFinder(std::string_view xmp) : XmpReader(xmp), m_xmp(xmp) {}

    std::vector<size_t> Find()
    {
        (void)Read();
        return std::move(m_places);
    }

private:
    void Begin(std::string_view name, const std::vector<Attribute>& attributes) override
    {
        const bool isOrientation = name == orientationName;
        if (isOrientation && m_orientationDepth == 0)
            m_orientationDepth = GetDepth();
        m_isValue = isOrientation || IsValue(name);
        for (const Attribute& attribute : attributes)
            if (attribute.name == orientationName || IsValue(attribute.name))
                Add(attribute.value, attribute.length);
    }

    void End() override
    {
        if (GetDepth() == m_orientationDepth)
            m_orientationDepth = 0;
        m_isValue = false;
    }

    void Text(size_t position, size_t length) override
    {
        if (m_isValue)
            Add(position, length);
    }

    bool IsValue(std::string_view name) const { return m_orientationDepth > 0 && name == valueName; }

    void Add(size_t position, size_t length)
    {
        // Not beyond the end: the parser tells each line by itself, and there may be millions of empty ones.
        const size_t digit = m_xmp.substr(0, position + length).find_first_not_of(spaces, position);
        if (digit != m_xmp.npos && m_xmp[digit] >= '1' && m_xmp[digit] <= '8')
            m_places.push_back(digit);
    }

    const std::string_view m_xmp;
    int m_orientationDepth = 0; // 0 outside of the orientation's element
    bool m_isValue = false;
    std::vector<size_t> m_places;
};

// Titles, captions, keywords and rights, which may be long.
bool IsDescription(std::string_view property)
{
    constexpr std::string_view names[] = {
        "http://purl.org/dc/",
        "http://iptc.org/std/Iptc4xmp",
        "http://ns.adobe.com/xap/1.0/rights/|",
        "http://ns.adobe.com/lightroom/1.0/|",
        "http://ns.adobe.com/photoshop/1.0/|Headline",
        "http://ns.adobe.com/photoshop/1.0/|Instructions",
        "http://ns.adobe.com/tiff/1.0/|ImageDescription",
        "http://ns.adobe.com/exif/1.0/|UserComment",
        "http://ns.acdsee.com/iptc/1.0/|",
    };
    return std::ranges::any_of(names, [&](std::string_view name) { return property.starts_with(name); });
}

// What is said about a picture: the attributes and elements of its descriptions.
struct Property
{
    std::string name;
    size_t start;
    size_t end;
    size_t longestValue; // in bytes, also of elements inside
};

class PropertyFinder : public XmpReader
{
public:
    using XmpReader::XmpReader;

    std::vector<Property> properties;

private:
    void Begin(std::string_view name, const std::vector<Attribute>& attributes) override
    {
        MeasureText();
        if (m_listDepth == 0 && name == listName)
            m_listDepth = GetDepth();
        const int depth = m_listDepth > 0 ? GetDepth() - m_listDepth : 0;
        if (depth == propertyDepth)
            properties.push_back({std::string(name), GetPosition(), GetEnd(), 0});
        for (const Attribute& attribute : attributes) {
            if (depth == propertyDepth - 1 && !attribute.name.starts_with(rdf) &&
                !attribute.name.starts_with(xml))
                properties.push_back({std::string(attribute.name), attribute.start,
                                      attribute.value + attribute.length + 1, attribute.length});
            else if (depth >= propertyDepth)
                Measure(attribute.length);
        }
        m_isInside = depth >= propertyDepth;
    }

    void End() override
    {
        MeasureText();
        if (m_isInside)
            properties.back().end = GetEnd();
        m_isInside = m_listDepth > 0 && GetDepth() - m_listDepth > propertyDepth;
    }

    void MeasureText()
    {
        if (m_isInside)
            Measure(GetPosition() - m_tagEnd);
        m_tagEnd = GetEnd();
    }

    void Measure(size_t length)
    {
        properties.back().longestValue = std::max(properties.back().longestValue, length);
    }

    static constexpr int propertyDepth = 2; // in the list of descriptions
    int m_listDepth = 0;
    bool m_isInside = false; // whether the parser is inside an element that is a property
    size_t m_tagEnd = 0;     // where the last tag ended
};

void Remove(std::vector<unsigned char>* xmp, std::vector<Property> properties)
{
    std::ranges::sort(properties, {}, &Property::start);
    std::vector<unsigned char> rest;
    auto next = xmp->begin();
    for (const Property& property : properties) {
        rest.insert(rest.end(), next, xmp->begin() + ptrdiff_t(property.start));
        next = xmp->begin() + ptrdiff_t(property.end);
    }
    rest.insert(rest.end(), next, xmp->end());
    *xmp = std::move(rest);
}

std::string_view AsText(std::span<const unsigned char> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace

void XpSetXmpOrientation(std::span<unsigned char> xmp, uint16_t orientation)
{
    if (orientation < 1 || orientation > 8)
        return;
    for (const size_t place : OrientationFinder(AsText(xmp)).Find())
        xmp[place] = static_cast<unsigned char>('0' + orientation);
}

XpResult XpUpdateXmpOrientation(XpAbstractFile* file, int64_t offset, int64_t header)
{
    XpTiffWalker walker(file, header);
    XpTiffWalker::Entry entry;
    if (walker.ReadHeader() != XpOK ||
        !walker.Find(walker.GetIFD0(), {tagOrientation, XpTiffTagShort}, &entry))
        return XpOK;
    const uint32_t orientation = walker.ReadInteger(entry);
    if (orientation < 1 || orientation > 8)
        return XpOK;
    const char digit = char('0' + orientation);
    std::vector<std::pair<int64_t, int64_t>> blocks; // places and lengths
    if (walker.Find(walker.GetIFD0(), tagXmp, &entry)) {
        const int64_t length = int64_t{entry.count} * XpGetTiffTypeSize(entry.type);
        if (length > 4 && length <= largestXmp)
            blocks.emplace_back(walker.At(entry.value), length);
    }
    std::vector<XpJpegSegment> segments;
    if (ReadJpegSegments(file, offset, &segments) == XpOK)
        for (const XpJpegSegment& segment : segments)
            if (segment.name.starts_with(XpJpeg::xmpName))
                blocks.emplace_back(segment.position, segment.length);

    for (const auto& [position, length] : blocks) {
        std::vector<unsigned char> xmp(static_cast<size_t>(length));
        if (!walker.ReadAt(position, xmp.data(), length))
            continue;
        for (const size_t place : OrientationFinder(AsText(xmp)).Find())
            if (const XpResult result = walker.WriteAt(position + int64_t(place), &digit, 1))
                return result;
    }
    return XpOK;
}

void XpForgetXmpPictures(std::vector<unsigned char>* xmp)
{
    constexpr size_t shortest = 1000; // bytes; a shorter value can't be a picture
    PropertyFinder finder(AsText(*xmp));
    if (!finder.Read())
        return xmp->clear(); // nobody knows what is in there
    std::erase_if(finder.properties, [](const Property& property) {
        return property.longestValue < shortest || IsDescription(property.name);
    });
    Remove(xmp, std::move(finder.properties));
}

void XpShortenXmp(std::vector<unsigned char>* xmp, size_t size)
{
    PropertyFinder finder(AsText(*xmp));
    if (xmp->size() <= size || !finder.Read())
        return;
    const auto getLength = [](const Property& property) { return property.end - property.start; };
    size_t length = xmp->size();
    for (const Property& property : finder.properties)
        length -= getLength(property);
    // Keeps as many properties as there is room for, beginning with the most wanted ones.
    std::ranges::sort(finder.properties, {}, [&](const Property& property) {
        return std::pair(!IsDescription(property.name), getLength(property));
    });
    std::erase_if(finder.properties, [&](const Property& property) {
        const bool hasRoom = length + getLength(property) <= size;
        length += hasRoom ? getLength(property) : 0;
        return hasRoom;
    });
    Remove(xmp, std::move(finder.properties));
}

void XpJoinXmp(std::vector<unsigned char>* xmp, std::span<const unsigned char> more)
{
    constexpr std::string_view listStart = "<rdf:RDF", listEnd = "</rdf:RDF>";
    const std::string_view text = AsText(more);
    const size_t start = text.find('>', std::min(text.find(listStart), text.size()));
    const size_t end = text.rfind(listEnd);
    const size_t place = AsText(*xmp).rfind(listEnd);
    if (start == text.npos || end == text.npos || end < start || place == text.npos)
        return;
    std::vector<unsigned char> joined(xmp->begin(), xmp->begin() + ptrdiff_t(place));
    joined.insert(joined.end(), more.begin() + ptrdiff_t(start + 1), more.begin() + ptrdiff_t(end));
    joined.insert(joined.end(), xmp->begin() + ptrdiff_t(place), xmp->end());
    PropertyFinder finder(AsText(joined));
    if (!finder.Read())
        return;
    // Properties that both texts have are removed from the second one, because some programs refuse XMP that
    // has one twice. That happens when a program doesn't know the second text and writes its properties anew.
    std::set<std::string> names{std::string(moreName)};
    std::erase_if(finder.properties,
                  [&](const Property& property) { return names.insert(property.name).second; });
    Remove(&joined, std::move(finder.properties));
    *xmp = std::move(joined);
}
