#pragma once

#include "XpTypes.h"

#include <atomic>
#include <concepts>
#include <cstring>
#include <cwchar>
#include <string_view>
#include <utility>

// The text type of the whole program, in UTF-8; lengths and positions count bytes. Copies are cheap: they
// share one buffer until one of them is changed. Strings that share a buffer may live on different threads;
// one string object may be read by several threads, but not while it's changed.
//
// A null C string counts as the empty text, but can't be compared or searched for. The wide form holds the
// descriptions of colour profiles.
template <class C>
class XpStringT
{
public:
    using View = std::basic_string_view<C>;

    XpStringT() = default;
    XpStringT(const C* text) : XpStringT(ViewOf(text)) {}
    explicit XpStringT(View text) : m_buffer(text.empty() ? &s_empty : MakeBuffer(text, {}, text.size())) {}
    XpStringT(const XpStringT& other) : m_buffer(other.m_buffer) { AddReference(m_buffer); }
    XpStringT(XpStringT&& other) noexcept : m_buffer(std::exchange(other.m_buffer, &s_empty)) {}
    XpStringT& operator=(XpStringT other) noexcept
    {
        std::swap(m_buffer, other.m_buffer);
        return *this;
    }
    ~XpStringT() { Release(m_buffer); }

    void Assign(const XpStringT& other) { *this = other; }
    // The text may be a part of this string.
    void Assign(const C* text) { *this = XpStringT(text); }
    XpStringT& Set(const C* text)
    {
        Assign(text);
        return *this;
    }

    operator const C*() const { return m_buffer->text; }
    const C* c_str() const { return m_buffer->text; }
    const C* GetString() const { return m_buffer->text; }
    const C* GetBuffer() const { return m_buffer->text; }
    View GetView() const { return {m_buffer->text, size_t(m_buffer->length)}; }

    // Write only to a string that shares its buffer with no other, such as one just made from a C string.
    C& operator[](std::integral auto index) { return m_buffer->text[index]; }
    const C& operator[](std::integral auto index) const { return m_buffer->text[index]; }

    xpint32 GetLength() const { return m_buffer->length; }
    bool IsEmpty() const { return m_buffer->length == 0; }

    // These return a negative number, 0 or a positive one. CompareNoCase ignores the case of ASCII letters
    // only, whatever the locale.
    int Compare(const C* text) const { return CompareTexts(c_str(), text); }
    int CompareNoCase(const C* text) const;

    friend bool operator==(const XpStringT& a, const XpStringT& b)
    {
        return a.m_buffer == b.m_buffer || a.Compare(b.c_str()) == 0;
    }
    friend bool operator==(const XpStringT& a, const C* b) { return a.Compare(b) == 0; }
    friend bool operator<(const XpStringT& a, const XpStringT& b) { return a.Compare(b.c_str()) < 0; }

    // Positions from the start of the string, -1 when nothing is found.
    xpint32 Find(C character, xpint32 start = 0) const;
    xpint32 Find(const C* text, xpint32 start = 0) const;
    xpint32 ReverseFind(C character) const;

    XpStringT Left(xpint32 count) const;
    XpStringT Right(xpint32 count) const;
    XpStringT Mid(xpint32 start, xpint32 count) const;

    friend XpStringT operator+(const XpStringT& a, const XpStringT& b)
    {
        return Join(a.GetView(), b.GetView());
    }
    friend XpStringT operator+(const XpStringT& a, const C* b) { return Join(a.GetView(), ViewOf(b)); }
    friend XpStringT operator+(const C* a, const XpStringT& b) { return Join(ViewOf(a), b.GetView()); }

    // The text may be a part of this string.
    void Append(const C* text) { AppendView(ViewOf(text)); }
    XpStringT& operator+=(const C* text) { return Add(text); }
    XpStringT& Add(const C* text)
    {
        Append(text);
        return *this;
    }

    // Replaces every occurrence, from the left, and returns their number.
    xpint32 Replace(const C* find, const C* replacement);

    // As printf, with a decimal point in every locale: for keys, files and plain numbers. The arguments
    // may be parts of this string.
    void Format(const char* format, ...);
    void AppendFormat(const char* format, ...);
    // With the user's decimal separator: for numbers that are shown. Takes the conversions c, d, i, u,
    // x, X, f, F, e, E, g, G and s.
    void FormatLocalized(const char* format, ...);

    // For texts that go to the system or come from outside. They count as UTF-8 too, so nothing is converted.
    XpStringT ToNative() const { return *this; }
    XpStringT FromNative() const { return *this; }

    // The UTF-8 form of a wide text; characters that have none become replacement marks.
    XpStringT<char> ToMultiByte() const;

private:
    struct Buffer
    {
        std::atomic<xpint32> references;
        xpint32 length;
        xpint32 capacity; // without the terminator
        C text[1];        // and as many more as the capacity
    };

    // The text of every empty string. It is not counted, so threads don't compete for it, and never
    // freed, so it outlives every static object.
    static Buffer s_empty;

    static View ViewOf(const C* text) { return text ? View(text) : View(); }
    static int CompareTexts(const char* a, const char* b) { return std::strcmp(a, b); }
    static int CompareTexts(const wchar_t* a, const wchar_t* b) { return std::wcscmp(a, b); }
    static XpStringT Join(View a, View b);

    static Buffer* MakeBuffer(View a, View b, size_t capacity);
    static void FreeBuffer(Buffer* buffer);
    static void AddReference(Buffer* buffer)
    {
        if (buffer != &s_empty)
            buffer->references.fetch_add(1, std::memory_order_relaxed);
    }
    static void Release(Buffer* buffer)
    {
        if (buffer != &s_empty && buffer->references.fetch_sub(1, std::memory_order_acq_rel) == 1)
            FreeBuffer(buffer);
    }

    void AppendView(View text);

    Buffer* m_buffer = &s_empty;
};

// Declared apart, so that the compiler checks formats against their arguments.
template <>
[[gnu::format(printf, 2, 3)]] void XpStringT<xpachar>::Format(const char* format, ...);
template <>
[[gnu::format(printf, 2, 3)]] void XpStringT<xpachar>::AppendFormat(const char* format, ...);
template <>
[[gnu::format(printf, 2, 3)]] void XpStringT<xpachar>::FormatLocalized(const char* format, ...);
template <>
XpStringT<xpachar> XpStringT<wchar_t>::ToMultiByte() const;

extern template class XpStringT<xpachar>;
extern template class XpStringT<wchar_t>;
using XpString = XpStringT<xpachar>;
