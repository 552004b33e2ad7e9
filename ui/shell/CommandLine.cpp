#include "CommandLine.h"

#include "Texts.h"

#include <QByteArray>
#include <QDir>

#include <filesystem>

QStringList GetPaths(int argumentCount, const char* const* arguments)
{
    static constexpr char scheme[] = "file://";
    std::error_code error;
    const QByteArray here = std::filesystem::current_path(error).c_str();
    QStringList paths;
    for (int i = 1; i < argumentCount; ++i) {
        QByteArray name = arguments[i];
        if (name.startsWith(scheme)) // a host may follow
            name = QByteArray::fromPercentEncoding(name.mid(name.indexOf('/', sizeof scheme - 1)));
        if (!name.startsWith('/'))
            name.prepend(here + '/');
        paths << QDir::cleanPath(ToQString(XpString(name.constData()))); // without "." for the present folder
    }
    return paths;
}

std::vector<char*> PreferX11(int argumentCount, char** arguments)
{
    static char option[] = "-platform"; // of several, the last one counts
    static char platforms[] = "xcb;wayland";
    std::vector<char*> all(arguments, arguments + argumentCount);
    if (!qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        all.insert(all.begin() + 1, {option, platforms});
    all.push_back(nullptr);
    return all;
}
