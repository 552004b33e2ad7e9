#pragma once

#include "BfDocumentWriterImpl.h"

// Writes a JPEG file of the document.
class BfDocumentWriterImplJPEG : public BfDocumentWriterImpl
{
public:
    BfDocumentWriterImplJPEG(BfDocumentWriter* owner, bool updateDocument, const Picture& picture,
                             int quality)
        : BfDocumentWriterImpl(owner, updateDocument, picture), m_quality(quality)
    {
    }

protected:
    XpResult Write() override;

private:
    const int m_quality;
};
