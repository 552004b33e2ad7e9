#pragma once

class QObject;
class QPoint;
class QRect;
class QWidget;

// False on Wayland, which tells no program where its windows are: all seem to lie at the upper left.
bool ArePlacesKnown();

// Gives a tool window its first place, at the upper right of the pictures, where it covers neither bars nor
// palettes. Later it comes back where the user has left it, if there is a screen. To be called before it is
// shown.
void PlaceToolWindow(QWidget& tool);

// Wholly, if it isn't there yet: the user may have unplugged the screen on which it was. One that is larger
// is made to fit, or else its upper left corner is seen.
void MoveOntoScreen(QWidget& window);
// Does so with all windows whenever the screens change, while the owner lives.
void KeepWindowsOnScreens(QObject* owner);

// The place in the area next to the wanted one where no other tool window lies, or the wanted one where there
// is no room.
QPoint FindFreePlace(const QWidget& tool, const QPoint& wanted, const QRect& area);
