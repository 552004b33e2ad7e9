#pragma once

class QWidget;

// The window above which a new dialog opens; null when there is none. It is neither a menu
// nor the progress of a job: these would take the dialog along as they close.
QWidget* FindDialogParent();
