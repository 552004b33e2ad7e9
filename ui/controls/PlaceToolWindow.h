#pragma once

class QObject;
class QPoint;
class QRect;
class QWidget;

// False on Wayland, which tells no program where its windows are: all seem to lie at the upper left.
bool ArePlacesKnown();

// Gives a tool window its first place, at the upper right of the pictures, where it covers neither bars nor
// palettes. Later it stays where the user has left it, but is moved onto a screen if need be. To be called
// before it is shown.
void PlaceToolWindow(QWidget& tool);

// Moves a window wholly onto one screen if a part of it is on none: the user may have unplugged the one on
// which it was. A window that is too large is made smaller, or else its upper left corner is seen.
void MoveOntoScreen(QWidget& window);
// Calls MoveOntoScreen for the program's windows when a screen changes or goes, while the owner lives.
void KeepWindowsOnScreens(QObject* owner);

// Returns the place in the area nearest to the wanted one where no other tool window lies, or the wanted one
// where there is no room.
QPoint FindFreePlace(const QWidget& tool, const QPoint& wanted, const QRect& area);
