#include "XpProfileText.h"

#include "XpLocale.h"

#include <cstring>
#include <string>

void XpGetUILanguageCode(char (&code)[3])
{
    const XpString language = XpGetLocale().language.Left(2);
    std::memcpy(code, language, size_t(language.GetLength()) + 1);
}

XpString XpUTF16LEToUTF8(const void* bytes, int32_t length)
{
    const auto* byte = static_cast<const unsigned char*>(bytes);
    const auto unitAt = [byte](int32_t i) { return wchar_t(byte[i] | byte[i + 1] << 8); };
    std::wstring text;
    for (int32_t i = 0; i + 1 < length && unitAt(i) != 0; i += 2) {
        wchar_t character = unitAt(i);
        if (character >= 0xD800 && character < 0xE000) { // half of a character beyond the first 65536
            const wchar_t second = i + 3 < length ? unitAt(i + 2) : L'\0';
            if (character >= 0xDC00 || second < 0xDC00 || second >= 0xE000)
                return "";
            character = 0x10000 + ((character - 0xD800) << 10) + (second - 0xDC00);
            i += 2;
        }
        text += character;
    }
    return XpStringT<wchar_t>(text.c_str()).ToMultiByte();
}
