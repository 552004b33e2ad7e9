#include "CommandLine.h"

#include "Texts.h"

#include <QByteArray>
#include <QDir>
#include <QFileInfo>

QStringList GetPaths(int argumentCount, const char* const* arguments)
{
    static constexpr char scheme[] = "file://";
    QStringList paths;
    for (int i = 1; i < argumentCount; ++i) {
        QByteArray name = arguments[i];
        if (name.startsWith(scheme)) // a host may follow
            name = QByteArray::fromPercentEncoding(name.mid(name.indexOf('/', sizeof scheme - 1)));
        const QString path = ToQString(XpString(name.constData()));
        paths << QDir::cleanPath(QFileInfo(path).absoluteFilePath()); // without "." for the present folder
    }
    return paths;
}
