#pragma once

#include "BfObject.h"
#include "XpResult.h"
#include "XpSharedPtr.h"
#include "XpTypes.h"

class BfDocSummary;
class BfDocument;

// One undoable change of the open picture. A command knows its picture by the tab it was made for, and looks
// the live document up whenever it acts: so it can still be undone after the user has looked at another tab
// and come back. While another tab is live it finds no document and does nothing.
class BfCommand : public BfObject
{
public:
    // Without a document the command never acts.
    explicit BfCommand(const XpSharedPtr<BfDocument>& document);

    // One of the BF_COMMAND_ codes. Menus show the text that "Strings.xml" keeps for it.
    virtual int GetId() const = 0;

    // A command that fails has changed nothing.
    virtual XpResult Do() = 0;
    virtual XpResult Undo() = 0;
    virtual XpResult Redo() { return Do(); }

    // Takes over the change that a later command has made, so that one undo takes both back. When it can't,
    // XpErrGeneric.
    virtual XpResult Merge(const XpSharedPtr<BfCommand>& later);

    // The version that was being edited when the command was made; -1 for changes of the versions themselves.
    xpint32 GetVersionId() const { return m_versionId; }

    // Empty while another tab, or none, is live.
    XpSharedPtr<BfDocument> GetDocument() const;

protected:
    // Ends the picking of a grey point: whoever changes something else has given it up.
    void ResetPicking() const;

    xpint32 m_versionId = -1;

private:
    // Only compared; the tab may be gone.
    const BfDocSummary* m_summary = nullptr;
};

// Does the command and records it in its document's history. Nothing happens when that document isn't the
// live one any more.
void BfExecuteCommand(const XpSharedPtr<BfCommand>& command);
