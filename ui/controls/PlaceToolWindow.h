#pragma once

class QPoint;
class QRect;
class QWidget;

// Gives a tool window its first place, at the upper right of the pictures, where it covers neither bars nor
// palettes. Later it comes back where the user has left it. To be called before it is shown.
void PlaceToolWindow(QWidget& tool);

// The place in the area next to the wanted one where no other tool window lies, or the wanted one where there
// is no room.
QPoint FindFreePlace(const QWidget& tool, const QPoint& wanted, const QRect& area);
