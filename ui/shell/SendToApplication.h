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
// Sends pictures as their files hold them. Asks first if that leaves out unsaved changes in the edit layout.
// A picture that can't be sent holds up no others; when the user stops, nothing is opened.
void SendToApplication(const std::vector<XpChosenFile>& pictures, const BfExportParameters& application,
                       QWidget* window);
