#pragma once

#include <QStringList>

// The files and folders that the program is started with, as absolute paths. Desktops name them by URLs too,
// and names may hold bytes that are no UTF-8, which QApplication::arguments would lose.
QStringList GetPaths(int argumentCount, const char* const* arguments);
