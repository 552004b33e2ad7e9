#pragma once

#include "BfDocument.h"

// Holds one of a document's locks for the length of a scope.
template <void (BfDocument::*lock)(), void (BfDocument::*unlock)()>
class [[nodiscard]] DocumentLock
{
public:
    explicit DocumentLock(const XpSharedPtr<BfDocument>& document) : m_document(*document)
    {
        (m_document.*lock)();
    }
    ~DocumentLock() { (m_document.*unlock)(); }
    DocumentLock(const DocumentLock&) = delete;
    DocumentLock& operator=(const DocumentLock&) = delete;

private:
    BfDocument& m_document;
};

using DocumentReadLock = DocumentLock<&BfDocument::LockRead, &BfDocument::UnlockRead>;    // keeps changes out
using DocumentWriteLock = DocumentLock<&BfDocument::LockWrite, &BfDocument::UnlockWrite>; // and readers
