#pragma once

#include "BfDocumentWriterImpl.h"

// Writes a TIFF file of the document.
class BfDocumentWriterImplTIFF : public BfDocumentWriterImpl
{
public:
    BfDocumentWriterImplTIFF(BfDocumentWriter* owner, bool updateDocument, const Picture& picture,
                             int bitsPerSample)
        : BfDocumentWriterImpl(owner, updateDocument, picture), m_bitsPerSample(bitsPerSample)
    {
    }

protected:
    XpResult Write() override;

private:
    const int m_bitsPerSample;
};
