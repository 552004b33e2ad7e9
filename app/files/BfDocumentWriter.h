#pragma once

#include "BfTransactionObject.h"
#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <functional>
#include <memory>
#include <optional>

class BfDocument;
class BfDocumentWriterImpl;

// The result of a save that was cancelled in time. The user has been asked nothing and told nothing.
constexpr XpResult BfSaveCancelled{0xc200};

// Whether a save has failed because of the file that the picture comes from.
constexpr bool BfIsFaultOfSource(XpResult result)
{
    return result == XpErrFileNotFound || result == XpErrImageReplaced || result == XpErrFileRead;
}

// Saves or exports a document, once, on a thread of its own. The target keeps its old content until the new
// one is complete on the disk, and for good when the save fails (but see XpReplaceFile) or is cancelled. A
// cancel that comes too late changes nothing: the save has succeeded.
//
// A save that succeeds ends with BF_NOTIFY_FILE_SAVED. Any other ends with BF_NOTIFY_SAVE_FINISHED, after an
// error prompt unless it was cancelled. Code that relies on the result, such as the one that forgets the
// document's edits, asks Wait or GetResult.
class BfDocumentWriter : public BfTransactionObject
{
public:
    // `type`: 1 a raw file, 2 JPEG, 3 TIFF. `colorSpace`: of the written picture. `jpegQuality`: 1 to 100.
    // `tiffBits`: 8 or 16. `angle`: turns the picture by degrees. `rectangle`, which may be null, is in
    // pixels of the picture as displayed: the part to write when `trim` is set, else its size is that of the
    // written picture. Raw files take none of these. `updateDocument`: the written file is the document's
    // own, so that its tags become the document's.
    BfDocumentWriter(int type, bool updateDocument, XpColorSpace colorSpace, int jpegQuality, int tiffBits,
                     const XpRect* rectangle, double angle, bool trim);
    // Returns when the save has ended. Not to be called with a lock of the document held.
    ~BfDocumentWriter() override;

    // Starts the save and returns. XpErrFileOpenFailed for an unknown type or without a document, XpErrSync
    // when there is no thread to be had: then nothing happens. Document and writer keep each other alive, so
    // the document has to be given another writer, or none, some time later.
    XpResult Store(const XpSharedPtr<BfDocument>& document, const XpString& path);
    // The target; empty before Store.
    XpString GetPath() const;

    // Sets the function that returns a picture's stars for the new file, even if its own file hasn't got them
    // yet. By default they are read from that file. To be called before the first save.
    using StarReader = std::function<std::optional<uint32_t>(const XpString& path)>;
    static void SetStarReader(const StarReader& reader);

private:
    std::unique_ptr<BfDocumentWriterImpl> m_impl;
};
