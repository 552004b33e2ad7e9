#pragma once

#include "BfDocumentReader.h"

// JPEG files.
class BfDocumentReaderJPEG : public BfDocumentReader
{
protected:
    XpResult DoRead(XpImageIoProgressCallback* progress, File& file) override;
    void Fill(const File& file) override;
};
