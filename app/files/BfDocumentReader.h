#pragma once

#include "XpImageIo.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <map>

class BfDocument;
class BfNotificationProgress;

// The versions of raw files that other programs have asked for, by the files' paths. Whoever opens a file
// enters its version before; the next reading of that file shows it, if there is such a version, and removes
// the entry. Used by the thread that opens documents only.
extern std::map<XpString, xpint32> gRequestedVersionByPath;

// Fills a document from its file: one class for each kind of file. Used for one reading at a time.
class BfDocumentReader : public XpImageIoProgressCallback
{
public:
    BfDocumentReader();
    ~BfDocumentReader() override;

    // Returns when the document is filled and open, or when the user has read why it isn't. The document is
    // closed meanwhile, and no lock is held while the user answers questions. What its summary kept from an
    // earlier opening comes back.
    XpResult Read(const XpSharedPtr<BfDocument>& document);

    int OnProgress(int percent) override;

protected:
    // Reads the file and fills m_document.
    virtual XpResult DoRead(XpImageIoProgressCallback* progress) = 0;

    XpSharedPtr<BfDocument> m_document;

private:
    XpSharedPtr<BfNotificationProgress> m_progress;
};
