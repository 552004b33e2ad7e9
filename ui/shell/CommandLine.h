#pragma once

#include <QStringList>

#include <vector>

// The files and folders that the program is started with, as absolute paths. Desktops name them by URLs too,
// and names may hold bytes that are no UTF-8, which QApplication::arguments would lose.
QStringList GetPaths(int argumentCount, const char* const* arguments);

// Returns the arguments for Qt, and a null pointer at their end. They prefer X11 unless the user chooses a
// platform ("-platform" or QT_QPA_PLATFORM): on Wayland, Qt learns neither the places of windows, nor Ctrl
// during a drag, nor that the user logs out. A variable won't do: started programs would inherit it.
//
// Files whose names begin with "-" get "./" before them: "luvara *" may name "-platformpluginpath", and Qt
// would run programs from the folder that comes next.
std::vector<char*> PreferX11(int argumentCount, char** arguments);
