#pragma once

#include <QObject>

// A session that ends, a terminal that closes or a user with "kill" sends a signal, which would end the
// program in the middle of everything. With this it quits instead, and asks for changes that are not saved.
// One object for the program.
class QuitSignals : public QObject
{
public:
    QuitSignals();
};
