#pragma once

class QWidget;

// The window above which a new dialog opens; null when there is none. It is neither a menu
// nor the progress of a job: these would take the dialog along as they close.
QWidget* FindDialogParent();

// A modal dialog is open, or the disk is asked for something: nothing else may begin in the middle of it.
bool IsWindowBusy();
