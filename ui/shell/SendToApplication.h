#pragma once

#include "XpChosenFile.h"
#include "XpSharedPtr.h"

class BfDocument;
class BfExportParameters;
class QWidget;

// Writes the picture into the folder for exports, in the format that a registered application takes, and
// opens the new file with it. Shows the progress, and tells the user of failures.
void SendToApplication(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                       QWidget* window);
// A picture as its file holds it. Asks before that leaves out what was changed in the edit layout.
void SendToApplication(const XpChosenFile& path, const BfExportParameters& application, QWidget* window);
