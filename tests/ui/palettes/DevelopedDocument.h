#pragma once

#include "BfCommand.h"
#include "BfCommandHistory.h"
#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "BfViewDevelopment.h"
#include "VmRenderRequest.h"

// A raw picture that is open in the edit layout, without pixels, and the model of the palettes. Nothing is
// notified: the model knows what it is told here and what it does itself.
struct DevelopedDocument
{
    DevelopedDocument()
    {
        (void)strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml");
        for (int id = 0; id < 3; ++id)
            versions.Insert(BfVersionData(), true);
        versions.SetEditedId(1);
        BfDocument::SetCurrent(document);
        model->Update(std::make_shared<BfNotificationInternal>(document, BF_NOTIFY_DOCUMENT_LOADED, nullptr,
                                                               false, true));
    }
    ~DevelopedDocument()
    {
        ReleaseViewPeer(model);
        BfDocument::SetCurrent({});
    }

    quor_velmic::VmUserParameter& GetSettings()
    {
        return *document->GetImage(0)->GetDevelopmentParameters().GetUserParameter();
    }
    // Changes the document as if it had been opened so.
    template <class Change>
    void Prepare(Change change)
    {
        change(GetSettings());
        model->RefreshParameters(document);
    }
    // The number of steps that the user could undo, since the last call. A gesture that was not ended is -1.
    int TakeSteps()
    {
        const XpSharedPtr<BfCommand> last = history.PeekUndo();
        const int count = last && last->GetId() == BF_COMMAND_UNFINISHED ? -1 : history.GetUndoCount();
        history.Clear();
        return count;
    }

    BfStringsManager strings;
    BfOperationSettings operationSettings;
    BfConfiguration configuration;
    BfDocumentController controller;
    const XpSharedPtr<BfDocument> document =
        BfDocument::Create(std::make_shared<BfDocSummary>("/nowhere/picture.PNX"));
    BfCommandHistory& history = *document->GetCommandHistory();
    BfVersionStack& versions = *document->GetVersionStack();
    BfViewDevelopment* const model = new BfViewDevelopment;
};
