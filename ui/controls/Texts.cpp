#include "Texts.h"

#include "BcProperties.h"
#include "BfStringsManager.h"

#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <string_view>

namespace {

// Names of old files may hold bytes that are no UTF-8. In a QString, each becomes the second half of a
// surrogate pair without the first, which nothing else has. So ToXpString finds the byte again, and the file
// is found.
constexpr char16_t strayByte = 0xDC00;

constexpr int longestWord = 40; // that surely fits into a line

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

// Up to and with the full stop, question or exclamation mark. Names stand in quotes: what is in these ends no
// sentence.
qsizetype GetFirstSentenceLength(const QString& message)
{
    bool isInName = false;
    for (qsizetype i = 0; i < message.size(); ++i) {
        if (message[i] == u'“' || message[i] == u'”')
            isInName = message[i] == u'“';
        const bool isEnd = QStringView(u".?!").contains(message[i]);
        if (isEnd && !isInName && (i + 1 == message.size() || message[i + 1].isSpace()))
            return i + 1;
    }
    return message.size();
}

// Adds spaces without width to long words, so that lines can break there: names of files may have 255 letters
// without a blank.
QString MakeBreakable(const QString& text)
{
    QString breakable;
    int wordLength = 0;
    for (const QChar letter : text) {
        wordLength = letter.isSpace() || letter == u'”' ? 0 : wordLength + 1;
        if (wordLength > longestWord && !letter.isLowSurrogate() && !letter.isMark())
            breakable += QChar(0x200B);
        breakable += letter;
    }
    return breakable;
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

QUrl ToFileUrl(const XpString& path)
{
    constexpr char plainMarks[] = "/!$&'()*+,;=:@[]"; // not encoded, as in QUrl: a URL may be pasted as text
    return QUrl::fromEncoded("file://" + QByteArray(path).toPercentEncoding(plainMarks));
}

QString GetPathOfFileUrl(const QByteArray& url)
{
    const QByteArray path = url.mid(url.indexOf('/', qstrlen("file://"))); // a host may stand before it
    return ToQString(QByteArray::fromPercentEncoding(path).constData());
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

std::pair<QString, QString> SplitMessage(const QString& message)
{
    const qsizetype end = GetFirstSentenceLength(message);
    QString heading = message.first(end);
    if (heading.endsWith(u'.'))
        heading.chop(1);
    return {MakeBreakable(heading), MakeBreakable(message.sliced(end).trimmed())};
}

bool IsTextOf(const char* key, const XpString& message)
{
    static const QRegularExpression placeholder(QStringLiteral("%[sd]"));
    const QStringList parts = GetText(key).split(placeholder);
    const QString text = ToQString(message);
    if (parts.size() == 1)
        return text == parts.front();
    if (!text.startsWith(parts.front()))
        return false;
    qsizetype at = parts.front().size();
    for (const QString& part : parts.sliced(1, parts.size() - 2)) { // between two names
        at = text.indexOf(part, at);
        if (at < 0)
            return false;
        at += part.size();
    }
    return text.sliced(at).endsWith(parts.back());
}
