#pragma once

#include "XpSharedPtr.h"
#include "XpString.h"

class BfDocument;
class BfExportParameters;
class QWidget;

// Writes the picture into the folder for exports, in the format that a registered application takes, and
// opens the new file with it. Shows the progress, and tells the user of failures.
void SendToApplication(const XpSharedPtr<BfDocument>& document, const BfExportParameters& application,
                       QWidget* window);
// A picture that is not open.
void SendToApplication(const XpString& path, const BfExportParameters& application, QWidget* window);
