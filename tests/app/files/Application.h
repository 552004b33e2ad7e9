#pragma once

#include "BfDocument.h"
#include "BfDocumentWriter.h"
#include "BfStringsManager.h"
#include "EventLog.h"

// The parts of the program that documents need: the engine, the texts and the notifications. The log stands
// for the user.
struct Application
{
    Application();
    ~Application();

    // Returns nothing when the file can't be read.
    XpSharedPtr<BfDocument> Open(const XpString& path) const;
    // Builds another document on the tab of a file.
    XpSharedPtr<BfDocument> Open(const XpSharedPtr<BfDocSummary>& summary) const;

    EventLog log;
    BfStringsManager strings;
    BfNotificationManager notifications;
};

// A writer with the options of a plain save or export: 1 raw, 2 JPEG, 3 TIFF with 8 bits.
XpSharedPtr<BfDocumentWriter> MakeWriter(int type);
// Waits until the file is written, or the save has failed.
XpResult Save(const XpSharedPtr<BfDocument>& document, const XpSharedPtr<BfDocumentWriter>& writer,
              const XpString& path);
