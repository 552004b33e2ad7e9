#include "XpXmp.h"

#include "XpJpegSegments.h"
#include "XpTiffWalker.h"

#include <algorithm>
#include <expat.h>
#include <memory>
#include <string>
#include <string_view>

namespace {

constexpr uint16_t tagOrientation = 274;
constexpr uint16_t tagXmp = 700;
constexpr int64_t largestXmp = 16 << 20;

constexpr std::string_view spaces = " \t\r\n";

// Names as the parser tells them: the namespace, and then a "|", the name, and maybe another "|" with the
// prefix.
constexpr std::string_view orientationName = "http://ns.adobe.com/tiff/1.0/|Orientation";
constexpr std::string_view valueName = "http://www.w3.org/1999/02/22-rdf-syntax-ns#|value";

bool IsName(std::string_view name, std::string_view wanted)
{
    return name.starts_with(wanted) && (name.size() == wanted.size() || name[wanted.size()] == '|');
}

// Finds the digits that tell the orientation. They are the content of an element or of an attribute, or,
// where something else is said about them, of a value inside.
class OrientationFinder
{
public:
    explicit OrientationFinder(std::string_view xmp)
        : m_xmp(xmp.substr(std::min(xmp.find('<'), xmp.size()))), m_start(xmp.size() - m_xmp.size())
    {
    }

    std::vector<size_t> Find()
    {
        // Of what isn't ASCII only the length matters, and captions are not always the UTF-8 that they should
        // be.
        m_parser.reset(XML_ParserCreateNS("ISO-8859-1", '|'));
        XML_SetReturnNSTriplet(m_parser.get(), true);
        XML_SetUserData(m_parser.get(), this);
        XML_SetElementHandler(
            m_parser.get(),
            [](void* self, const char* name, const char** attributes) {
                static_cast<OrientationFinder*>(self)->Begin(name, attributes);
            },
            [](void* self, const char*) { static_cast<OrientationFinder*>(self)->End(); });
        XML_SetCharacterDataHandler(m_parser.get(), [](void* self, const char*, int length) {
            auto& finder = *static_cast<OrientationFinder*>(self);
            if (finder.m_isValue)
                finder.Add(finder.GetPosition(), size_t(length));
        });
        // What stands before a fault counts: zeros often follow the text.
        (void)XML_Parse(m_parser.get(), m_xmp.data(), int(m_xmp.size()), true);
        return std::move(m_places);
    }

private:
    struct FreeParser
    {
        void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
    };

    void Begin(std::string_view name, const char** attributes)
    {
        ++m_depth;
        const bool isOrientation = IsName(name, orientationName);
        if (isOrientation && m_orientationDepth == 0)
            m_orientationDepth = m_depth;
        m_isValue = isOrientation || IsValue(name);
        for (; *attributes; attributes += 2)
            if (IsName(*attributes, orientationName) || IsValue(*attributes))
                AddAttribute(*attributes);
    }

    void End()
    {
        if (m_depth-- == m_orientationDepth)
            m_orientationDepth = 0;
        m_isValue = false;
    }

    bool IsValue(std::string_view name) const { return m_orientationDepth > 0 && IsName(name, valueName); }
    size_t GetPosition() const { return size_t(XML_GetCurrentByteIndex(m_parser.get())); }

    // The parser doesn't tell where in the tag it stands.
    void AddAttribute(std::string_view name)
    {
        const size_t prefix = name.rfind('|') + 1;
        const size_t local = name.find('|') + 1;
        const std::string written =
            std::string(name.substr(prefix)) + ":" + std::string(name.substr(local, prefix - 1 - local));
        const size_t end = GetPosition() + size_t(XML_GetCurrentByteCount(m_parser.get()));
        for (size_t at = m_xmp.find_first_of(spaces, GetPosition()); at < end;) {
            at = m_xmp.find_first_not_of(spaces, at);
            const size_t open = m_xmp.find_first_of("\"'", at);
            if (open >= end)
                return;
            const size_t close = m_xmp.find(m_xmp[open], open + 1);
            if (m_xmp.substr(at, m_xmp.find_first_of(" \t\r\n=", at) - at) == written)
                return Add(open + 1, close - open - 1);
            at = close + 1;
        }
    }

    void Add(size_t position, size_t length)
    {
        const size_t digit = m_xmp.find_first_not_of(spaces, position);
        if (digit < position + length && m_xmp[digit] >= '1' && m_xmp[digit] <= '8')
            m_places.push_back(m_start + digit);
    }

    const std::string_view m_xmp;
    const size_t m_start; // of the text in what was given
    std::unique_ptr<XML_ParserStruct, FreeParser> m_parser;
    int m_depth = 0;            // of elements
    int m_orientationDepth = 0; // 0 outside of one
    bool m_isValue = false;
    std::vector<size_t> m_places;
};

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
