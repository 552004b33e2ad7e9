#include "Texts.h"

#include "BfStringsManager.h"

QString ToQString(const XpString& text)
{
    return QString::fromUtf8(text.GetString(), text.GetLength());
}

XpString ToXpString(const QString& text)
{
    return {text.toUtf8().constData()};
}

QString GetText(const char* key)
{
    return ToQString(BfGetString(key));
}

QString GetText(const char* section, int key)
{
    return ToQString(BfGetString(section, QByteArray::number(key).constData()));
}
