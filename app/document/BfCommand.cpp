#include "BfCommand.h"

#include "BfCommandProcessor.h"
#include "BfDocument.h"
#include "BfOperationSettings.h"

BfCommand::BfCommand(const XpSharedPtr<BfDocument>& document)
{
    if (!document)
        return;
    m_summary = document->GetSummary().get();
    m_versionId = document->GetVersionStack()->GetEditedId();
}

XpResult BfCommand::Merge(const XpSharedPtr<BfCommand>&)
{
    return XpErrGeneric;
}

XpSharedPtr<BfDocument> BfCommand::GetDocument() const
{
    XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
    if (document && document->GetSummary().get() == m_summary)
        return document;
    return {};
}

void BfCommand::ResetPicking() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    if (!document)
        return;
    document->GetViewSettings()->SetPickMode(BF_PICK_NONE);
    NotifyToolChanged();
}

void BfExecuteCommand(const XpSharedPtr<BfCommand>& command)
{
    if (const XpSharedPtr<BfDocument> document = command->GetDocument())
        (void)document->GetCommandProcessor()->Execute(command);
}
