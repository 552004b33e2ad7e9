#include "XpPropertyList.h"

#include "XpFile.h"
#include "XpFileQueries.h"
#include "XpIniValues.h"

#include <charconv>
#include <cstdio>
#include <expat.h>
#include <optional>
#include <system_error>
#include <vector>

namespace {

constexpr size_t deepest = 200;
constexpr int mostTabs = 5; // before a line

constexpr std::string_view head = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                  "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
                                  "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
                                  "<plist version=\"1.0\">\n";

constexpr std::string_view base64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string_view Trim(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n";
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

template <class Number>
std::errc Parse(std::string_view text, Number* value, auto format)
{
    const auto [end, error] = std::from_chars(text.begin(), text.end(), *value, format);
    return error == std::errc() && end != text.end() ? std::errc::invalid_argument : error;
}

std::errc ReadInteger(std::string_view text, int64_t* value)
{
    text = Trim(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const bool isHex = text.starts_with("0x") || text.starts_with("0X");
    if (isHex)
        text.remove_prefix(2);
    return Parse(text, value, isHex ? 16 : 10);
}

std::errc ReadReal(std::string_view text, double* value)
{
    text = Trim(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    const std::errc error = Parse(text, value, std::chars_format::general);
    *value = double(float(*value));
    return error;
}

std::optional<XpDateTime> ReadDate(const std::string& text)
{
    tm parts{};
    if (std::sscanf(text.c_str(), " %4d-%2d-%2dT%2d:%2d:%2d", &parts.tm_year, &parts.tm_mon, &parts.tm_mday,
                    &parts.tm_hour, &parts.tm_min, &parts.tm_sec) != 6)
        return std::nullopt;
    parts.tm_year -= 1900;
    parts.tm_mon -= 1;
    return XpDateTime(timegm(&parts));
}

std::optional<std::string> ReadData(std::string_view text)
{
    std::string bytes;
    uint32_t bits = 0;
    int count = 0;
    for (const char c : text) {
        if (c == '=')
            break;
        const size_t value = base64.find(c);
        if (value == base64.npos) {
            if (!Trim(std::string_view(&c, 1)).empty())
                return std::nullopt;
            continue;
        }
        bits = bits << 6 | uint32_t(value);
        count += 6;
        if (count >= 8) {
            count -= 8;
            bytes += char(bits >> count);
        }
    }
    return bytes;
}

constexpr std::string_view replacementMark = "\xef\xbf\xbd";

// The byte for which a replacement mark and the two digits behind it stand; 0 when there are none.
uint8_t ReadOddByte(std::string_view text)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    if (!text.starts_with(replacementMark) || text.size() < replacementMark.size() + 2)
        return 0;
    const size_t high = digits.find(text[replacementMark.size()]);
    const size_t low = digits.find(text[replacementMark.size() + 1]);
    const size_t byte = high != digits.npos && low != digits.npos ? high * 16 + low : 0;
    return byte < 0x20 || byte >= 0x80 ? uint8_t(byte) : 0;
}

std::string WriteOddByte(char byte)
{
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02X", uint8_t(byte));
    return std::string(replacementMark) + digits;
}

XpString Unescape(std::string_view text)
{
    std::string bytes;
    while (!text.empty()) {
        const uint8_t odd = ReadOddByte(text);
        bytes += odd ? char(odd) : text.front();
        text.remove_prefix(odd ? replacementMark.size() + 2 : 1);
    }
    return XpString(std::string_view(bytes));
}

class Reader
{
public:
    Reader(XpPropertyListKeys keys, XpIniDict& root)
        : m_keys(keys), m_root(root), m_parser(XML_ParserCreate(nullptr))
    {
        XML_SetUserData(m_parser.get(), this);
        XML_SetElementHandler(
            m_parser.get(),
            [](void* self, const char* name, const char**) { static_cast<Reader*>(self)->Start(name); },
            [](void* self, const char* name) { static_cast<Reader*>(self)->End(name); });
        XML_SetCharacterDataHandler(m_parser.get(), [](void* self, const char* text, int length) {
            static_cast<Reader*>(self)->m_text.append(text, length);
        });
        XML_SetEntityDeclHandler(
            m_parser.get(), [](void* self, const char*, int, const char*, int, const char*, const char*,
                               const char*, const char*) { static_cast<Reader*>(self)->Stop(XpErrIniLoad); });
        XML_SetSkippedEntityHandler(m_parser.get(), [](void* self, const char*, int) {
            static_cast<Reader*>(self)->Stop(XpErrIniLoad);
        });
    }

    XpResult Read(XpAbstractFile& file)
    {
        // Some versions of the parser read an unfinished tag or comment from its start again with each block.
        // So blocks become longer.
        std::vector<char> block(65536);
        for (bool isLast = false; !isLast && m_result == XpOK;) {
            int64_t count = 0;
            const XpResult read = file.Read(block.data(), block.size(), &count);
            if (read != XpOK && read != XpErrFileEndOfFile) {
                m_root.RemoveAll();
                return read;
            }
            isLast = read != XpOK || count < int64_t(block.size());
            if (XML_Parse(m_parser.get(), block.data(), int(count), isLast) != XML_STATUS_OK &&
                m_result == XpOK)
                m_result = XpErrIniLoad;
            if (!isLast)
                block.resize(2 * block.size());
        }
        if (m_result == XpOK && !m_isComplete)
            m_result = XpErrIniLoad;
        if (m_result == XpErrIniLoad)
            m_root.RemoveAll();
        return m_result;
    }

private:
    struct FreeParser
    {
        void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
    };

    void Stop(XpResult result)
    {
        if (m_result == XpOK)
            m_result = result;
        XML_StopParser(m_parser.get(), false);
    }

    void Start(std::string_view name)
    {
        if (m_result != XpOK)
            return;
        m_text.clear();
        if (name == "plist" && m_depth == 0) {
            m_depth = 1;
            return;
        }
        // A value or key holds text only, and a document one value.
        if (m_isInText || m_isComplete || m_depth == 0 || m_depth > deepest)
            return Stop(XpErrIniLoad);
        ++m_depth;
        const bool isDict = name == "dict";
        if (!isDict && name != "array") {
            m_isInText = true;
            if (m_containers.empty())
                Stop(XpErrIniLoad);
        } else if (!m_containers.empty()) {
            if (XpIniElement* container = Add(isDict ? XpIniNodeDict : XpIniNodeArray))
                m_containers.push_back(container);
        } else if (isDict) {
            m_containers.push_back(&m_root);
        } else {
            Stop(XpErrIniLoad);
        }
    }

    void End(std::string_view name)
    {
        if (m_result != XpOK)
            return;
        --m_depth;
        if (!m_isInText) {
            if (m_key)
                return Stop(XpErrIniLoad); // a key without its value
            if (!m_containers.empty()) {
                m_containers.pop_back();
                m_isComplete = m_containers.empty();
            }
            return;
        }
        m_isInText = false;
        if (name == "key" && !m_key && m_containers.back()->GetIniNodeType() == XpIniNodeDict)
            m_key = Unescape(m_text);
        else if (!AddValue(name))
            Stop(XpErrIniLoad);
    }

    // The new node in the innermost container; null, and reading stops, when it can't be there.
    XpIniElement* Add(XpIniNodeType type, uint64_t initial = 0)
    {
        XpIniElement& parent = *m_containers.back();
        if (parent.GetIniNodeType() == XpIniNodeArray) {
            (void)parent.AddElement(-1, type, initial); // can't fail: the type exists
            return parent[parent.GetSize() - 1];
        }
        if (!m_key) {
            Stop(XpErrIniLoad);
            return nullptr;
        }
        const XpString key = *std::exchange(m_key, std::nullopt);
        auto& dict = static_cast<XpIniDict&>(parent);
        const auto add = [&] {
            return m_keys == XpPropertyListKeys::Plain ? dict.AddChild(key.GetView(), type, initial)
                                                       : dict.AddElement(key, type, initial);
        };
        XpResult result = add();
        if (result == XpErrIniKeyExists) { // the last value counts
            (void)(m_keys == XpPropertyListKeys::Plain ? dict.RemoveChild(key.GetView())
                                                       : dict.RemoveElement(key));
            result = add();
        }
        if (result != XpOK) {
            Stop(result);
            return nullptr;
        }
        XpIniElement* added = m_keys == XpPropertyListKeys::Plain ? dict.GetChild(key.GetView()) : dict[key];
        if (!added) // a key like "list/-1" adds to a list and names nothing
            Stop(XpErrIniNotFound);
        return added;
    }

    // A number that no node can hold is left out; in a list, its text takes its place.
    void AddUnreadable()
    {
        if (m_key)
            m_key.reset();
        else
            Add(XpIniNodeString, reinterpret_cast<uintptr_t>(m_text.c_str()));
    }

    // False when the text is no value of this sort.
    bool AddValue(std::string_view name)
    {
        if (name == "string") {
            Add(XpIniNodeString, reinterpret_cast<uintptr_t>(Unescape(m_text).c_str()));
            return true;
        }
        if (name == "true" || name == "false") {
            Add(XpIniNodeBool, name == "true");
            return true;
        }
        if (name == "integer" || name == "real")
            return AddNumber(name == "integer");
        if (name == "date") {
            const std::optional<XpDateTime> value = ReadDate(m_text);
            XpIniElement* element = value ? Add(XpIniNodeDate) : nullptr;
            return element && static_cast<XpIniDate*>(element)->SetValue(*value) == XpOK;
        }
        if (name == "data") {
            std::optional<std::string> bytes = ReadData(m_text);
            XpIniElement* element = bytes ? Add(XpIniNodeMemChunk) : nullptr;
            if (!element)
                return false;
            XpMemoryFile content(bytes->data(), int64_t(bytes->size()), false);
            return static_cast<XpIniMemChunk*>(element)->SetValue(content) == XpOK;
        }
        return false;
    }

    bool AddNumber(bool isInteger)
    {
        int64_t integer = 0;
        double real = 0;
        const std::errc error = isInteger ? ReadInteger(m_text, &integer) : ReadReal(m_text, &real);
        if (error == std::errc::result_out_of_range) {
            AddUnreadable();
            return true;
        }
        XpIniElement* element =
            error == std::errc() ? Add(isInteger ? XpIniNodeInt : XpIniNodeReal) : nullptr;
        return element && (isInteger ? element->SetValue(integer) : element->SetValue(real)) == XpOK;
    }

    const XpPropertyListKeys m_keys;
    XpIniDict& m_root;
    std::unique_ptr<XML_ParserStruct, FreeParser> m_parser;
    XpResult m_result = XpOK;
    size_t m_depth = 0;
    std::vector<XpIniElement*> m_containers; // open ones, the innermost last
    std::optional<XpString> m_key;           // read, but still without its value
    std::string m_text;
    bool m_isInText = false;
    bool m_isComplete = false;
};

// The length of the character at the start of the text; 0 when it is no UTF-8 or XML forbids it.
size_t MeasureCharacter(std::string_view text)
{
    const auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0; };
    const uint8_t first = byte(0);
    if (first < 0x80)
        return first >= 0x20 || first == '\t' || first == '\n' || first == '\r' ? 1 : 0;
    const size_t length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    uint32_t character = first & (0x7f >> length);
    for (size_t i = 1; i < length; ++i) {
        if ((byte(i) & 0xc0) != 0x80)
            return 0;
        character = character << 6 | (byte(i) & 0x3f);
    }
    constexpr uint32_t firstOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool isAllowed = first >= 0xc2 && first <= 0xf4 && character >= firstOfLength[length] &&
                           character <= 0x10ffff && (character < 0xd800 || character > 0xdfff) &&
                           character != 0xfffe && character != 0xffff;
    return isAllowed ? length : 0;
}

class Writer
{
public:
    explicit Writer(const XpIniDict& root) : m_out(head)
    {
        Write(root, 0);
        m_out += "</plist>\n";
    }

    std::string Take() { return std::move(m_out); }

private:
    void Write(const XpIniElement& element, int depth)
    {
        switch (element.GetIniNodeType()) {
        case XpIniNodeBool: {
            bool value = false;
            (void)element.GetValue(&value);
            return Line(depth, value ? "<true/>" : "<false/>");
        }
        case XpIniNodeInt: {
            int64_t value = 0;
            (void)element.GetValue(&value);
            return Line(depth, "<integer>" + std::to_string(value) + "</integer>");
        }
        case XpIniNodeReal: {
            double value = 0;
            (void)element.GetValue(&value);
            char text[64];
            const char* end = std::to_chars(text, std::end(text), double(float(value))).ptr;
            return Line(depth, "<real>" + std::string(text, end - text) + "</real>");
        }
        case XpIniNodeString:
            return Line(depth, "<string>" +
                                   Escape(static_cast<const XpIniString&>(element).GetText().GetView()) +
                                   "</string>");
        case XpIniNodeDate: {
            XpDateTime date;
            (void)element.GetValue(&date);
            const time_t time = date.ToTime_t();
            tm parts{};
            gmtime_r(&time, &parts);
            XpString text;
            text.Format("<date>%04d-%02d-%02dT%02d:%02d:%02dZ</date>", parts.tm_year + 1900, parts.tm_mon + 1,
                        parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec);
            return Line(depth, text.GetView());
        }
        case XpIniNodeMemChunk: {
            XpMemoryFile content;
            (void)element.GetValue(&content);
            Line(depth, "<data>");
            WriteData(depth, {content.GetBuffer(), size_t(content.GetSize())});
            return Line(depth, "</data>");
        }
        case XpIniNodeArray:
            Line(depth, "<array>");
            for (int i = 0; i < element.GetSize(); ++i)
                Write(*element[i], depth + 1);
            return Line(depth, "</array>");
        case XpIniNodeDict: {
            const auto& dict = static_cast<const XpIniDict&>(element);
            Line(depth, "<dict>");
            for (const XpString& key : dict.GetKeys()) {
                Line(depth + 1, "<key>" + Escape(key.GetView()) + "</key>");
                Write(*dict.GetChild(key.GetView()), depth + 1);
            }
            return Line(depth, "</dict>");
        }
        }
    }

    void Line(int depth, std::string_view text)
    {
        m_out.append(std::min(depth, mostTabs), '\t');
        m_out += text;
        m_out += '\n';
    }

    void WriteData(int depth, std::string_view bytes)
    {
        constexpr size_t bytesPerLine = 51;
        for (; !bytes.empty(); bytes.remove_prefix(std::min(bytesPerLine, bytes.size()))) {
            std::string line;
            for (size_t i = 0; i < std::min(bytesPerLine, bytes.size()); i += 3) {
                const auto byte = [&](size_t at) { return at < bytes.size() ? uint8_t(bytes[at]) : 0u; };
                const uint32_t bits = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
                line += {base64[bits >> 18], base64[bits >> 12 & 63],
                         i + 1 < bytes.size() ? base64[bits >> 6 & 63] : '=',
                         i + 2 < bytes.size() ? base64[bits & 63] : '='};
            }
            Line(depth, line);
        }
    }

    // File names may hold any bytes, also those that XML can't carry: each becomes a replacement mark, and
    // digits tell what it stands for.
    static std::string Escape(std::string_view text)
    {
        std::string escaped;
        while (!text.empty()) {
            const size_t length =
                ReadOddByte(text) ? 0 : MeasureCharacter(text); // a name may really contain such a mark
            const std::string_view character = text.substr(0, std::max<size_t>(length, 1));
            if (length == 0)
                escaped += WriteOddByte(text.front());
            else if (character == "&")
                escaped += "&amp;";
            else if (character == "<")
                escaped += "&lt;";
            else if (character == ">")
                escaped += "&gt;";
            else if (character == "\r")
                escaped += "&#13;"; // a plain one would be read as a line feed
            else
                escaped += character;
            text.remove_prefix(character.size());
        }
        return escaped;
    }

    std::string m_out;
};

} // namespace

XpResult XpReadPropertyList(XpAbstractFile& file, XpPropertyListKeys keys, XpIniDict& root)
{
    root.RemoveAll();
    return Reader(keys, root).Read(file);
}

XpResult XpReadPropertyList(const XpString& path, XpPropertyListKeys keys, XpIniDict& root)
{
    XpFile file;
    const XpResult result = XpIsPipeOrDevice(path) ? XpErrFileRead : file.Open(path, XpOpenRead);
    return result == XpOK ? XpReadPropertyList(file, keys, root) : result;
}

std::string XpWritePropertyList(const XpIniDict& root)
{
    return Writer(root).Take();
}
