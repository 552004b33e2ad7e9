#pragma once

class QByteArray;
class QWidget;

// Shows the window in front of all others. Some desktops only allow that with a token, which they give to a
// program when the user starts it.
void BringToFront(QWidget& window, const QByteArray& activationToken);
