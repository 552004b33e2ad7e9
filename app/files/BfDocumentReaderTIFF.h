#pragma once

#include "BfDocumentReader.h"

// TIFF files.
class BfDocumentReaderTIFF : public BfDocumentReader
{
protected:
    XpResult DoRead(XpImageIoProgressCallback* progress, File& file) override;
    void Fill(const File& file) override;
};
