#pragma once

#include "XpChosenFile.h"
#include "XpColorSpace.h"
#include "XpImageIo.h"
#include "XpJpegSegments.h"
#include "XpSharedPtr.h"
#include "XpString.h"

#include <map>
#include <stop_token>

class BfDocSummary;
class BfDocument;
class BfPixmap;

namespace quor_velmic {
class IVmImage;
}

// The versions to show when raw files are opened next, by the files' paths. An entry is used once, if there
// is such a version: by the reader when a file is opened for the first time, else by
// BfDocumentController::ShowRequestedVersion. Only the thread that opens documents uses this.
extern std::map<XpString, xpint32> gRequestedVersionByPath;

// Fills a document from its file: one class for each kind of file. A reader reads one document at a time.
class BfDocumentReader : public XpImageIoProgressCallback
{
public:
    // Returns when the document is filled and open, or when the user has read why it isn't. The document is
    // closed meanwhile, and no lock is held while the user answers questions. What its summary kept from an
    // earlier opening comes back.
    XpResult Read(const XpSharedPtr<BfDocument>& document);
    // For whoever closes the document meanwhile: reading ends within a moment, with XpErrCancelled, and the
    // user is told nothing. Any thread.
    void Stop() { m_stop.request_stop(); }

    // Whether the file of an opened picture holds another one by now. A file that can't be read counts as
    // replaced when it has gone, or is on another memory card. Reads the whole file, on any thread.
    static bool IsReplaced(const BfDocSummary& file);

    int OnProgress(int percent) override;

protected:
    // All that a document takes from its file.
    struct File
    {
        XpChosenFile origin;
        XpSharedPtr<quor_velmic::IVmImage> image;
        XpSharedPtr<BfPixmap> pixmap; // for the display; the base class makes it
        XpSharedPtr<XpTiffTagManager> tags;
        XpForeignSegments foreign;
        uint64_t fingerprint = 0; // of the samples in the file
        XpColorSpace colorSpace = XpColorSpaceUnknown;
        int orientation = 0;
        bool isIncomplete = false;
    };

    // Reads the file, and asks the user where necessary. Leaves the document alone. Called on any thread.
    virtual XpResult DoRead(XpImageIoProgressCallback* progress, File& file) = 0;
    // Gives the document what only this kind of file has. Called with the document's write lock held.
    virtual void Fill(const File& file) = 0;

    // Has the engine read the file. A picture of which a part is missing opens with what is there, and the
    // user is told.
    XpResult OpenEngineImage(XpImageIoProgressCallback* progress, File& file) const;
    // For JPEG and TIFF files: the colours are those of the profile, or else of the tags. A picture with
    // a profile that is none of Luvara's colour spaces is converted to the one that the user chooses.
    void ReadTagsAndProfile(XpImageIo& codec, XpAbstractFile& source, File& file) const;

    const XpSharedPtr<BfDocument>& GetDocument() const { return m_document; }

private:
    XpResult ReadFile(File& file);
    XpResult ReadDocument();
    static XpSharedPtr<BfPixmap> MakeDisplay(const File& file); // empty when there is no memory
    void FillDocument(const File& file);
    void RestoreState();
    void ShowRequestedVersion();
    XpColorSpace AskForColorSpace(const XpString& profileName) const;

    XpSharedPtr<BfDocument> m_document;
    std::stop_source m_stop;
};
