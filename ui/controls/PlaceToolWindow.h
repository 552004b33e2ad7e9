#pragma once

class QWidget;

// Gives a tool window its first place, at the upper right of the pictures, where it covers neither bars nor
// palettes. Later it comes back where the user has left it. To be called before it is shown.
void PlaceToolWindow(QWidget& tool);
