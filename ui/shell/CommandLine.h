#pragma once

#include <QStringList>

#include <vector>

// The files and folders that the program is started with, as absolute paths. Desktops name them by URLs too,
// and names may hold bytes that are no UTF-8, which QApplication::arguments would lose.
QStringList GetPaths(int argumentCount, const char* const* arguments);

// What Qt is started with; ends with a null pointer. Where the desktop offers X11, that comes first, also
// beside Wayland, which hides places of windows and Ctrl during a drag, and logs out without asking about
// changes. The user may want another ("-platform" or QT_QPA_PLATFORM). Started programs would inherit a
// variable.
std::vector<char*> PreferX11(int argumentCount, char** arguments);
