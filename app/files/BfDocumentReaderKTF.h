#pragma once

#include "BfDocumentReader.h"

// Raw files.
class BfDocumentReaderKTF : public BfDocumentReader
{
protected:
    XpResult DoRead(XpImageIoProgressCallback* progress, File& file) override;
    void Fill(const File& file) override;
};
