#pragma once

#include "BfNotificationManager.h"
#include "BfSingleInstance.h"
#include "XpResult.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <functional>
#include <mutex>
#include <vector>

class BfDocSummary;
class BfDocument;
class BfDocumentReader;
class BfExportParameters;

// The files that are open in tabs, and the one of them that is live: the others wait as summaries, from which
// their documents are built anew. Everything runs on the main thread, except GetCurrentDocument, FindSummary
// and the static functions, which any thread may call.
class BfDocumentManager : public IBfNotificationObserver, public BfSingleInstance<BfDocumentManager>
{
public:
    // Gets the document of a tab that is being saved although it isn't live, to show how far its writer is.
    using SavingCallback = std::function<void(const XpSharedPtr<BfDocument>&)>;

    BfDocumentManager();
    ~BfDocumentManager() override;

    // The path with the extension that files of the kind get.
    static XpString MakeOutputPath(const XpString& path, int kind);
    // Empty for kinds that are not opened.
    static XpSharedPtr<BfDocumentReader> CreateReader(int kind);

    // How a document is written into its own file.
    static BfExportParameters GetOwnFormat(BfDocument& document);
    // The live document; empty when there is none.
    XpSharedPtr<BfDocument> GetCurrentDocument() const;

    // A new document for the path, with its reader, but not read yet. A file that is open in a tab already
    // keeps its summary. Empty, and nothing has changed, when the file is of no known kind. With
    // `makeCurrent`, the former document must be closed already.
    XpSharedPtr<BfDocument> OpenDocument(const XpString& path, bool makeCurrent);
    // Adds a tab for a file that is not read yet, or returns the one that the file has already. Asks the disk
    // only when an open file may be this one under another path.
    XpSharedPtr<BfDocSummary> AddTab(const XpSharedPtr<BfDocSummary>& summary);
    // Keeps the state of the live document in its summary; none is live afterwards. False, and nothing has
    // changed, when the document is not the live one. A document that was never read to its end leaves the
    // summary as it was.
    bool CloseDocument(const XpSharedPtr<BfDocument>& document);

    // The tab of this file, by whatever path. Asks the disk about paths that no tab has.
    XpSharedPtr<BfDocSummary> FindSummary(const XpString& path) const;
    XpSharedPtr<BfDocSummary> GetSummaryAt(unsigned index) const;
    int GetSummaryCount() const { return int(m_summaries.size()); }
    int GetModifiedCount() const;
    // The file to show when the tab closes: that of the tab before it, or after the first one; empty when
    // there is no other.
    XpString GetNeighbourPath(const XpSharedPtr<BfDocSummary>& summary) const;
    // Moves a tab to the place of another one, which then follows it.
    void PutBefore(const XpSharedPtr<BfDocSummary>& place, const XpSharedPtr<BfDocSummary>& summary);
    // Does nothing to the live document's summary.
    void RemoveSummary(const XpSharedPtr<BfDocSummary>& summary);

    // Closes a tab that is not live, and saves it first when it was changed. It stays open, with all its
    // changes, unless this returns XpOK. `saving` may be empty.
    XpResult CloseSummary(const XpSharedPtr<BfDocSummary>& summary, const SavingCallback& saving);
    // Saves a tab that is not live into its file; raw files of older formats into a new one beside it, if the
    // user agrees. Returns when the file is written. XpErrCancelled when the user didn't want it.
    XpResult SaveSummaryDocument(const XpSharedPtr<BfDocSummary>& summary, const SavingCallback& saving);

    // Asks before a raw file of an older format, as the camera has made it, is replaced by a newer form.
    static bool MayReplaceOriginal(const XpString& path);
    // Asks before a picture is saved into its own file when something there would be lost: what another
    // program has written since, or what the file holds beside the picture, such as layers.
    static bool MayReplace(const BfDocSummary& file);
    // A raw file of an older format is saved as a new file. Asks the user about this, and returns the new
    // file's path: the old one's if it has the extension of new files already. Empty when the user doesn't
    // want that, or when the target is open in another tab.
    XpString AskForConvertedPath(const XpString& path) const;

    // For the preferences of the engine: develops the live document again if it is a raw file.
    void RedevelopCurrentDocument();

    // The path of the document that was made current last, which may be closed by now; or of the new file
    // that it was saved as.
    const XpString& GetCurrentPath() const { return m_currentPath; }
    void SetCurrentPath(const XpString& path) { m_currentPath = path; }

    void Update(const XpSharedPtr<BfNotification>&) override {}

private:
    using Summaries = std::vector<XpSharedPtr<BfDocSummary>>;

    void SetSummaries(Summaries summaries);
    XpString ChooseConvertedPath(const XpString& path) const;

    Summaries m_summaries;               // in the order of the tabs
    mutable std::mutex m_summariesMutex; // held when the main thread changes them, or another one reads them
    XpString m_currentPath;
};

inline BfDocumentManager* BfGetDocumentManager() // null when there is none
{
    return BfDocumentManager::GetInstance();
}
