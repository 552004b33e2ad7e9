#include "XpString.h"

#include "XpLocale.h"

#include <algorithm>
#include <cstdarg>
#include <cstddef>
#include <cstdio>
#include <limits>
#include <new>
#include <string>

namespace {

char LowerAscii(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c;
}

std::string FormatPlain(const char* format, va_list arguments)
{
    const XpPlainNumberScope plainNumbers;
    va_list again;
    va_copy(again, arguments);
    char buffer[256];
    const int length = std::vsnprintf(buffer, sizeof buffer, format, arguments);
    std::string text;
    if (length >= 0 && size_t(length) < sizeof buffer) {
        text.assign(buffer, length);
    } else if (length > 0) {
        text.resize(length);
        std::vsnprintf(text.data(), text.size() + 1, format, again);
    }
    va_end(again);
    return text;
}

// Formats one value by its own piece of the format, such as "%+.2f".
template <class T>
XpString FormatOne(const std::string& piece, T value)
{
    XpString text;
    text.Format(piece.c_str(), value);
    return text;
}

} // namespace

template <class C>
constinit typename XpStringT<C>::Buffer XpStringT<C>::s_empty{};

template <class C>
typename XpStringT<C>::Buffer* XpStringT<C>::MakeBuffer(View a, View b, size_t capacity)
{
    if (capacity > size_t(std::numeric_limits<xpint32>::max()))
        throw std::bad_alloc();
    Buffer* buffer = new (::operator new(sizeof(Buffer) + capacity * sizeof(C))) Buffer;
    buffer->references.store(1, std::memory_order_relaxed);
    buffer->length = xpint32(a.size() + b.size());
    buffer->capacity = xpint32(capacity);
    C* end = std::copy(b.begin(), b.end(), std::copy(a.begin(), a.end(), buffer->text));
    *end = C();
    return buffer;
}

template <class C>
void XpStringT<C>::FreeBuffer(Buffer* buffer)
{
    ::operator delete(buffer);
}

template <class C>
XpStringT<C> XpStringT<C>::Join(View a, View b)
{
    XpStringT joined;
    if (!a.empty() || !b.empty())
        joined.m_buffer = MakeBuffer(a, b, a.size() + b.size());
    return joined;
}

template <class C>
void XpStringT<C>::AppendView(View text)
{
    if (text.empty())
        return;
    const size_t length = m_buffer->length + text.size();
    const bool alone = m_buffer->references.load(std::memory_order_acquire) == 1;
    if (alone && length <= size_t(m_buffer->capacity)) {
        *std::copy(text.begin(), text.end(), m_buffer->text + m_buffer->length) = C();
        m_buffer->length = xpint32(length);
        return;
    }
    // The text may lie in the old buffer, which goes last.
    XpStringT grown;
    grown.m_buffer = MakeBuffer(GetView(), text, std::max(length, 2 * size_t(m_buffer->length)));
    std::swap(m_buffer, grown.m_buffer);
}

template <class C>
int XpStringT<C>::CompareNoCase(const C* text) const
{
    const C* a = c_str();
    while (*a && LowerAscii(*a) == LowerAscii(*text)) {
        ++a;
        ++text;
    }
    return int((unsigned char)(LowerAscii(*a))) - int((unsigned char)(LowerAscii(*text)));
}

template <class C>
xpint32 XpStringT<C>::Find(C character, xpint32 start) const
{
    if (character == C())
        return GetLength();
    const size_t position = GetView().find(character, start);
    return position == View::npos ? -1 : xpint32(position);
}

template <class C>
xpint32 XpStringT<C>::Find(const C* text, xpint32 start) const
{
    const size_t position = GetView().find(text, start);
    return position == View::npos ? -1 : xpint32(position);
}

template <class C>
xpint32 XpStringT<C>::ReverseFind(C character) const
{
    const size_t position = GetView().rfind(character);
    return position == View::npos ? -1 : xpint32(position);
}

template <class C>
XpStringT<C> XpStringT<C>::Left(xpint32 count) const
{
    return count < GetLength() ? XpStringT(GetView().substr(0, std::max(count, 0))) : *this;
}

template <class C>
XpStringT<C> XpStringT<C>::Right(xpint32 count) const
{
    return count < GetLength() ? XpStringT(GetView().substr(GetLength() - std::max(count, 0))) : *this;
}

template <class C>
XpStringT<C> XpStringT<C>::Mid(xpint32 start, xpint32 count) const
{
    start = std::clamp(start, 0, GetLength());
    return XpStringT(GetView().substr(start, std::max(count, 0)));
}

template <class C>
xpint32 XpStringT<C>::Replace(const C* find, const C* replacement)
{
    const View searched = ViewOf(find);
    const View inserted = ViewOf(replacement);
    if (searched.empty())
        return 0;
    const View text = GetView();
    std::basic_string<C> result;
    xpint32 count = 0;
    size_t from = 0;
    for (size_t at; (at = text.find(searched, from)) != View::npos; from = at + searched.size()) {
        result.append(text, from, at - from).append(inserted);
        ++count;
    }
    if (count > 0)
        *this = XpStringT(View(result.append(text, from)));
    return count;
}

template <>
void XpStringT<xpachar>::Format(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    *this = XpStringT(View(FormatPlain(format, arguments)));
    va_end(arguments);
}

template <>
void XpStringT<xpachar>::AppendFormat(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    AppendView(FormatPlain(format, arguments));
    va_end(arguments);
}

template <>
void XpStringT<xpachar>::FormatLocalized(const char* format, ...)
{
    // Only the points of numbers change, not those of other texts: each value is formatted alone.
    const XpString separator = XpGetLocale().decimalSeparator;
    XpStringT result;
    va_list arguments;
    va_start(arguments, format);
    const View text = format;
    for (size_t at = 0; at < text.size();) {
        const size_t percent = std::min(text.find('%', at), text.size());
        result.AppendView(text.substr(at, percent - at));
        const size_t conversion = text.find_first_of("cdiuxXfFeEgGs%", percent + 1);
        if (conversion == View::npos)
            break;
        std::string piece(text.substr(percent, conversion + 1 - percent));
        if (const size_t star = piece.find('*'); star != std::string::npos)
            piece.replace(star, 1, std::to_string(va_arg(arguments, int)));
        const bool isLong = piece.find_first_of("lzj") != std::string::npos;
        switch (text[conversion]) {
        case '%':
            result += "%";
            break;
        case 's':
            result += FormatOne(piece, va_arg(arguments, const char*));
            break;
        case 'f':
        case 'F':
        case 'e':
        case 'E':
        case 'g':
        case 'G': {
            XpString number = FormatOne(piece, va_arg(arguments, double));
            number.Replace(".", separator);
            result += number;
            break;
        }
        default:
            result += isLong ? FormatOne(piece, va_arg(arguments, int64_t))
                             : FormatOne(piece, va_arg(arguments, int));
        }
        at = conversion + 1;
    }
    va_end(arguments);
    *this = result;
}

template <>
XpStringT<xpachar> XpStringT<wchar_t>::ToMultiByte() const
{
    std::string text;
    for (const wchar_t wide : GetView()) {
        char32_t c = char32_t(wide);
        if (c > 0x10ffff || (c >= 0xd800 && c < 0xe000))
            c = 0xfffd;
        if (c < 0x80) {
            text += char(c);
        } else if (c < 0x800) {
            text += {char(0xc0 | c >> 6), char(0x80 | (c & 0x3f))};
        } else if (c < 0x10000) {
            text += {char(0xe0 | c >> 12), char(0x80 | (c >> 6 & 0x3f)), char(0x80 | (c & 0x3f))};
        } else {
            text += {char(0xf0 | c >> 18), char(0x80 | (c >> 12 & 0x3f)), char(0x80 | (c >> 6 & 0x3f)),
                     char(0x80 | (c & 0x3f))};
        }
    }
    return XpStringT<char>(std::string_view(text));
}

template class XpStringT<xpachar>;
template class XpStringT<wchar_t>;
