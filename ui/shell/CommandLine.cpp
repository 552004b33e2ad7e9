#include "CommandLine.h"

#include "Texts.h"

#include <QByteArray>
#include <QDir>

#include <filesystem>
#include <list>
#include <string>

QStringList GetPaths(int argumentCount, const char* const* arguments)
{
    std::error_code error;
    const QString here = ToQString(std::filesystem::current_path(error).c_str());
    QStringList paths;
    for (int i = 1; i < argumentCount; ++i) {
        const QByteArray argument = arguments[i];
        QString name = argument.startsWith("file://") ? GetPathOfFileUrl(argument) : ToQString(arguments[i]);
        if (!name.startsWith('/'))
            name.prepend(here + '/');
        paths << QDir::cleanPath(name); // without "." for the present folder
    }
    return paths;
}

std::vector<char*> PreferX11(int argumentCount, char** arguments)
{
    static char option[] = "-platform"; // of several, the last one counts
    static char platforms[] = "xcb;wayland";
    std::vector<char*> all(arguments, arguments + argumentCount);
    static std::list<std::string> files; // Qt keeps the pointers
    std::error_code error;
    for (char*& argument : all) // a broken link is a file here, too
        if (argument[0] == '-' && std::filesystem::exists(std::filesystem::symlink_status(argument, error)))
            argument = files.emplace_back(std::string("./") + argument).data();
    if (!qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        all.insert(all.begin() + 1, {option, platforms});
    all.push_back(nullptr);
    return all;
}
