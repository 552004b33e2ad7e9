#pragma once

#include "BfFileWork.h"
#include "BfNotificationManager.h"
#include "BfPictureFile.h"
#include "BfPixmap.h"
#include "XpColorSpace.h"

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class BfDocument;
class BfDocumentWriter;
class XpThread;

// The work of a BfDocumentWriter, on its save thread. One subclass for each format writes the file.
class BfDocumentWriterImpl : public XpImageIoProgressCallback, public IBfNotificationObserver
{
public:
    // How a picture is made from the document: see the constructor of BfDocumentWriter.
    struct Picture
    {
        XpColorSpace colorSpace = XpColorSpaceSrgb;
        XpRect rectangle;
        double angle = 0;
        bool trim = false;
        int jpegQuality = 0;
        int bitsPerSample = 0; // of a TIFF file
    };

    BfDocumentWriterImpl(BfDocumentWriter* owner, bool updateDocument, const Picture& picture);

    XpResult Start(const XpSharedPtr<BfDocument>& document, const XpString& path);
    // Waits for the end of the save. Afterwards the owner may be destroyed, and this object handed to the
    // notification manager.
    void Finish();
    const XpString& GetPath() const { return m_path; }

    // Called by the codecs, on the save thread.
    int OnProgress(int percent) override;
    // Cancels the save when the user aborts it.
    void Update(const XpSharedPtr<BfNotification>& notification) override;

protected:
    // Writes the target, or leaves it as it was.
    virtual XpResult Write() = 0;
    // Develops the document and has the picture written by `store`.
    XpResult WritePicture(bfPixmapType type, const std::function<XpResult(const BfPictureFile&)>& store);

    const XpSharedPtr<BfDocument>& GetDocument() const { return m_document; }
    const Picture& GetPicture() const { return m_picture; }
    bool IsCancelled() const;
    void PostProgress(int percent) const;

private:
    static xpint32 Run(void* self);
    XpResult Save();
    // Whether the picture's file has gone and the target lies in its folder. A removed disk may have left
    // this folder behind, so nothing is saved into it.
    bool HasFolderLostOriginal() const;
    XpResult ReportEnd(XpResult result);
    XpString Explain(XpResult result) const; // to the user
    void UpdateDocument();

    const bool m_updateDocument;
    const Picture m_picture;
    XpString m_path;
    bool m_isOtherCard = false;      // another card's file, or none, is at the document's path
    std::optional<uint32_t> m_stars; // of the document's file, as last read
    XpThread* m_thread = nullptr;
    std::unique_ptr<XpUrgentWork::Run> m_work;

    std::mutex m_mutex; // guards the next two, which Update needs on other threads
    BfDocumentWriter* m_owner;
    XpSharedPtr<BfDocument> m_document;
};
