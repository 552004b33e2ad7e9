#pragma once

class QByteArray;
class QWidget;

// Shows the window before all others. Desktops want leave for that: the token that they give to the program
// which the user starts.
void BringToFront(QWidget& window, const QByteArray& activationToken);
