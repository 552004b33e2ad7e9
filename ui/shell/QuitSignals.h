#pragma once

#include <QObject>

// Has the program quit, and ask about unsaved changes, when a signal would end it at once: from a session
// that ends, a terminal that closes, or "kill". One object for the program.
class QuitSignals : public QObject
{
public:
    QuitSignals();
};
