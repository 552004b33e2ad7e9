#pragma once

#include "XpString.h"

class QString;
class QWidget;

// Lets the user choose a file to write, beginning with the proposed path. The extension (".pdf") is added to
// names without it. Empty when the user has cancelled.
XpString RunNewFilePanel(const QString& title, const XpString& proposal, const QString& filter,
                         const char* extension, QWidget* parent);

// Asks the user when there is a file already.
bool MayReplaceFile(const XpString& path);
