#pragma once

#include "XpChosenFile.h"
#include "XpSharedPtr.h"

#include <vector>

class BfDocument;
class BfExportParameters;
class QWidget;

// Writes the picture into the folder for exports, in the format that a registered application takes, and
// opens the new file with it. Shows the progress, and tells the user of failures.
void SendToApplication(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                       QWidget* window);
// Pictures as their files hold them. Asks before that leaves out what was changed in the edit layout. What
// can't be sent holds up no others; when the user stops, nothing is opened.
void SendToApplication(const std::vector<XpChosenFile>& pictures, const BfExportParameters& application,
                       QWidget* window);
