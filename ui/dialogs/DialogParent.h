#pragma once

class QWidget;

// Returns the window above which a new dialog opens; null when there is none. It is never a menu or a
// progress window: these would take the dialog along when they close.
QWidget* FindDialogParent();
