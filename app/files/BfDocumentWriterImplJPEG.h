#pragma once

#include "BfDocumentWriterImpl.h"

// Writes a JPEG file of the document.
class BfDocumentWriterImplJPEG : public BfDocumentWriterImpl
{
public:
    using BfDocumentWriterImpl::BfDocumentWriterImpl;

protected:
    XpResult Write() override;
};
