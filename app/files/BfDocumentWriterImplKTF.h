#pragma once

#include "BfDocumentWriterImpl.h"
#include "IVmSaveCallback.h"

// Writes the document's raw file anew, with its versions.
class BfDocumentWriterImplKTF : public BfDocumentWriterImpl, private quor_velmic::IVmSaveCallback
{
public:
    using BfDocumentWriterImpl::BfDocumentWriterImpl;

protected:
    XpResult Write() override;

private:
    // Called by the engine, on its threads, too.
    bool OnProgressSaving(double fraction) override;
};
