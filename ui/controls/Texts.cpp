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

bool IsTextOf(const char* key, const XpString& message)
{
    const std::string text(BfGetString(key));
    const size_t name = text.find("%s");
    if (name == std::string::npos)
        return message == text.c_str();
    return message.GetView().starts_with(text.substr(0, name)) &&
           message.GetView().ends_with(text.substr(name + 2));
}
