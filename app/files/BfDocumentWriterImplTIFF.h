#pragma once

#include "BfDocumentWriterImpl.h"

// Writes a TIFF file of the document.
class BfDocumentWriterImplTIFF : public BfDocumentWriterImpl
{
public:
    using BfDocumentWriterImpl::BfDocumentWriterImpl;

protected:
    XpResult Write() override;
};
