#pragma once

#include "BfDocument.h"

// Keeps everyone who reads the document out for the length of a scope.
class [[nodiscard]] DocumentWriteLock
{
public:
    explicit DocumentWriteLock(const XpSharedPtr<BfDocument>& document) : m_document(*document)
    {
        m_document.LockWrite();
    }
    ~DocumentWriteLock() { m_document.UnlockWrite(); }
    DocumentWriteLock(const DocumentWriteLock&) = delete;
    DocumentWriteLock& operator=(const DocumentWriteLock&) = delete;

private:
    BfDocument& m_document;
};
