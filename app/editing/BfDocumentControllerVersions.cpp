#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfOperationSettings.h"
#include "XpSingleLock.h"

namespace {

// Makes a version the edited one. Returns it when its settings must be loaded into the picture: nothing when
// it was the edited one already, or doesn't exist.
XpSharedPtr<BfVersionData> SwitchTo(BfVersionStack& versions, xpint32 editedId)
{
    if (versions.GetEditedId() == editedId)
        return {};
    versions.SetEditedId(editedId);
    return versions.Find(editedId);
}

// Changes the versions and tells the views. `change` returns the version whose settings must be loaded into
// the picture, if any. The user no longer picks a grey point: that was for the version before.
template <class Change>
void ChangeVersions(BfDocumentController& controller, const XpSharedPtr<BfDocument>& document, Change change)
{
    XpSharedPtr<BfVersionData> version;
    {
        const XpSingleLock lock(document->GetStateLock());
        version = change(*document->GetVersionStack());
    }
    if (version)
        controller.ApplyDevelopmentParameters(document, *version->GetParameters(), BF_EFFECT_PICTURE, false);
    document->GetViewSettings()->SetPickMode(BF_PICK_NONE);
    NotifyToolChanged();
    BfPostEvent(document, BF_NOTIFY_VERSION_STACK_CHANGED);
}

} // namespace

void BfDocumentController::SetCurrentVersion(const XpSharedPtr<BfDocument>& document, xpint32 id)
{
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    if (document->GetVersionStack()->GetCurrentId() == id)
        return;
    document->GetVersionStack()->SetCurrentId(id);
    BfPostEvent(document, BF_NOTIFY_VERSION_STACK_CHANGED);
}

void BfDocumentController::AddVersion(const XpSharedPtr<BfDocument>& document, xpint32 sourceId,
                                      xpint32& addedId)
{
    (void)LeaveTwoPane(document);
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const XpSharedPtr<BfVersionData> source = document->GetVersionStack()->Find(sourceId);
    if (!source)
        return;
    ChangeVersions(*this, document, [&](BfVersionStack& versions) {
        // A copy of what is shown changes nothing in the picture.
        const bool isShown = versions.GetEditedId() == sourceId;
        addedId = versions.Insert(*source, true);
        versions.SetEditedId(addedId);
        return isShown ? nullptr : source;
    });
}

void BfDocumentController::RemoveAddedVersion(const XpSharedPtr<BfDocument>& document, xpint32 addedId,
                                              xpint32 currentIdBefore, xpint32 editedIdBefore)
{
    (void)LeaveTwoPane(document);
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    if (!document->GetVersionStack()->Find(addedId))
        return;
    ChangeVersions(*this, document, [=](BfVersionStack& versions) {
        versions.Erase(addedId);
        versions.SetCurrentId(currentIdBefore);
        return SwitchTo(versions, editedIdBefore);
    });
}

void BfDocumentController::DeleteVersion(const XpSharedPtr<BfDocument>& document, xpint32 id)
{
    (void)LeaveTwoPane(document);
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    const xpint32 index = document->GetVersionStack()->IndexOf(id);
    if (index < 0)
        return;
    ChangeVersions(*this, document, [=](BfVersionStack& versions) {
        // Without one before it, the ids stay and name no version.
        const xpint32 before = index > 0 ? versions.GetIdAt(index - 1) : id;
        if (versions.GetCurrentId() == id)
            versions.SetCurrentId(before);
        XpSharedPtr<BfVersionData> version =
            versions.GetEditedId() == id ? SwitchTo(versions, before) : nullptr;
        versions.Erase(id);
        return version;
    });
}

void BfDocumentController::RestoreVersion(const XpSharedPtr<BfDocument>& document,
                                          const XpSharedPtr<BfVersionData>& version, xpint32 currentIdBefore,
                                          xpint32 editedIdBefore)
{
    (void)LeaveTwoPane(document);
    if (!document || !version)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    ChangeVersions(*this, document, [&](BfVersionStack& versions) {
        versions.Insert(*version, false);
        versions.SetCurrentId(currentIdBefore);
        return SwitchTo(versions, editedIdBefore);
    });
}

void BfDocumentController::EditVersion(const XpSharedPtr<BfDocument>& document, xpint32 id)
{
    (void)LeaveTwoPane(document);
    if (!document)
        return;
    const XpSingleLock operation(document->GetOperationLock());
    if (document->GetVersionStack()->GetEditedId() == id)
        return;
    ChangeVersions(*this, document, [&](BfVersionStack& versions) {
        if (const XpSharedPtr<BfVersionData> left = versions.Find(versions.GetEditedId()))
            left->SetParameters(document->GetImage(0)->GetDevelopmentParameters());
        return SwitchTo(versions, id);
    });
}
