#include "Texts.h"

#include "BcProperties.h"
#include "BfStringsManager.h"

#include <algorithm>
#include <string_view>

namespace {

// Names of old files may hold bytes that are no UTF-8. Each becomes the second half of a character that has
// no first half, as nothing else has it, and so the file is found again.
constexpr char16_t strayByte = 0xDC00;

bool IsStrayByte(const QString& text, qsizetype at)
{
    return text[at] >= QChar(strayByte + 0x80) && text[at] <= QChar(strayByte + 0xFF) &&
           (at == 0 || !text[at - 1].isHighSurrogate());
}

QString DecodeWithStrayBytes(std::string_view text)
{
    constexpr size_t longestCharacter = 4;
    QString result;
    while (!text.empty()) {
        QString character(QChar::ReplacementCharacter);
        size_t length = 0;
        while (character.contains(QChar::ReplacementCharacter) &&
               length < std::min(longestCharacter, text.size()))
            character = QString::fromUtf8(text.data(), qsizetype(++length));
        if (character.contains(QChar::ReplacementCharacter)) {
            character = QChar(strayByte + uchar(text.front()));
            length = 1;
        }
        result += character;
        text.remove_prefix(length);
    }
    return result;
}

} // namespace

QString ToQString(const XpString& text)
{
    const QString result = QString::fromUtf8(text.GetString(), text.GetLength());
    return result.contains(QChar::ReplacementCharacter) ? DecodeWithStrayBytes(text.GetView()) : result;
}

XpString ToXpString(const QString& text)
{
    QByteArray result;
    qsizetype done = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!IsStrayByte(text, i))
            continue;
        result += text.mid(done, i - done).toUtf8() + char(text[i].unicode() - strayByte);
        done = i + 1;
    }
    result += text.mid(done).toUtf8();
    return {result.constData()};
}

QString GetText(const char* key)
{
    return GetMenuText(key).remove('&');
}

QString GetMenuText(const char* key)
{
    return ToQString(BfGetString(key));
}

QString GetText(const char* section, int key)
{
    return ToQString(BfGetString(section, QByteArray::number(key).constData()));
}

QString GetPictureCount(int count)
{
    return ToQString(count == 1 ? BfGetString("FilterBar/TotalOfOneFile")
                                : BfFormatString("FilterBar/TotalOfFiles", count));
}

QStringList GetExposureTexts(const BcProperties& properties)
{
    QStringList texts;
    for (const auto& [name, prefix] : {std::pair("Shutter Speed", ""), std::pair("Aperture", ""),
                                       std::pair("Exposure bias", ""), std::pair("ISO speed rating", "ISO")})
        if (const auto found = properties.find(name); found != properties.end() && !found->second.IsEmpty())
            texts << prefix + ToQString(found->second);
    return texts;
}

bool IsTextOf(const char* key, const XpString& message)
{
    const std::string text(BfGetString(key));
    const size_t first = text.find('%'); // "%s" or "%d"
    if (first == std::string::npos)
        return message == text.c_str();
    return message.GetView().starts_with(text.substr(0, first)) &&
           message.GetView().ends_with(text.substr(text.rfind('%') + 2));
}
