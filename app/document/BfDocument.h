#pragma once

#include "BfCommandProcessor.h"
#include "BfDocSummary.h"
#include "BfImage.h"
#include "BfImageInformation.h"
#include "BfNotification.h"
#include "VmHandle.h"
#include "XpColorSpace.h"
#include "XpCriticalSection.h"
#include "XpRwLock.h"
#include "XpSingleLock.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <stop_token>
#include <vector>

class BfDocumentReader; // only the names: this folder doesn't know the classes
class BfDocumentWriter;

class BfDisplayDevelopment;
class BfVersionThumbnail;

namespace quor_velmic {
class IVmImage;
class VmUserParameter;
} // namespace quor_velmic

// An open picture while it is worked on: its two panes, its file's information, and the engine's work for it.
// While it is the current document it develops itself for the display: results arrive on the pixmaps of pane
// 0, and notifications tell the views.
//
// Locks, outermost first:
// - the operation lock, recursive: held around each whole check-and-change;
// - the state lock. Only a thread that holds it for writing may take it again, and only for writing;
// - the lock with which rendering starts and stops, inside the document;
// - the leaves: the render-result lock, which guards the display's pixels, and the locks inside images and
//   versions. Whoever holds one neither starts nor stops rendering.
// The engine's threads take only the leaves.
class BfDocument : public BfDocumentObject
{
public:
    // The only way to make a document. If its last reference ends on a thread of the engine, another thread
    // deletes the document, because its destructor waits for the engine.
    static XpSharedPtr<BfDocument> Create(const XpSharedPtr<BfDocSummary>& summary);
    // Waits until that other thread has deleted its documents. To be called when the engine has ended.
    static void FinishDeletions();

    // The document in the window; empty when there is none. Any thread may ask.
    static XpSharedPtr<BfDocument> GetCurrent();
    static void SetCurrent(XpSharedPtr<BfDocument> document);

    BfDocument* AsDocument() override { return this; }

    XpCriticalSection* GetOperationLock() { return &m_operationLock; }
    // XpReadLock holds it for reading, XpSingleLock for writing.
    XpRwLock* GetStateLock() { return &m_stateLock; }
    // Held for reading by threads that copy tiles to the display: tiles never overlap. All others take a
    // BfDisplayLock.
    XpRwLock* GetRenderResultLock() { return &m_renderResultLock; }

    // False until the file has been read (BfDocumentManager::OpenDocument sees to that), when that has
    // failed, and after the document was closed.
    bool IsOpen() const { return m_isOpen; }
    void SetOpen(bool isOpen) { m_isOpen = isOpen; }

    // 0 is the picture, 1 the copy in the compare view.
    BfImage* GetImage(int index) { return &m_images[index]; }
    BfImageInformation* GetImageInformation() { return &m_imageInformation; }
    BfCommandProcessor* GetCommandProcessor() { return &m_commandProcessor; }

    XpSharedPtr<BfDocSummary> GetSummary() const { return m_summary; }
    int GetFileKind() const { return m_summary->m_fileKind; }
    const XpString& GetFilePath() const { return m_summary->m_filePath; }
    const XpString& GetSourcePath() const { return m_summary->m_sourcePath; }
    const XpString& GetName() const { return m_summary->m_name; }
    BfImageSelection* GetSelection() { return &m_summary->m_selection; }
    BfCommandHistory* GetCommandHistory() { return &m_summary->m_commandHistory; }
    BfViewSettings* GetViewSettings() { return &m_summary->m_viewSettings; }
    BfVersionStack* GetVersionStack() { return &m_summary->m_versionStack; }
    // Whether the file is of an older raw format, which a save converts.
    bool IsLegacyRaw() const;

    // Only for the main thread.
    XpSharedPtr<BfDocumentReader> GetReader() const { return m_reader; }
    void SetReader(const XpSharedPtr<BfDocumentReader>& reader) { m_reader = reader; }
    XpSharedPtr<BfDocumentWriter> GetWriter() const { return m_writer; }
    void SetWriter(const XpSharedPtr<BfDocumentWriter>& writer) { m_writer = writer; }

    // The file as the engine has opened it. Empty until a reader attaches it, and again once the document is
    // closed. Whoever uses it for longer than a call keeps the pointer.
    XpSharedPtr<quor_velmic::IVmImage> GetEngineImage() const;
    // Replaces the engine's image, or takes it away when empty, and ends the engine's work on the former one.
    // Pane 0 takes the settings of the file's current version, also when the same image is attached again.
    void SetEngineImage(const XpSharedPtr<quor_velmic::IVmImage>& image);
    bool SupportsFeature(int colorMode) const;

    // Development for the display

    // Develops pane 0 with its present settings: for raw files a rough picture first, and then the full one,
    // from the middle of what is visible. What was being developed for the display is given up.
    void StartRendering();
    // Calls StartRendering, unless the picture as it is now is developed already, or being developed. Whoever
    // changes the picture has called StopRendering before.
    void ContinueRendering();
    // Gives up the development for the display: no further result arrives when this returns. Developments for
    // output go on. Returns whether a development was cut short, by this call or an earlier one; its progress
    // was then reported as 100 %.
    bool StopRendering();
    // Starts again what StopRendering has cut short, if nobody has done so.
    void ResumeRendering();
    // Ends the engine's work for the display and for the versions' thumbnails, and asks that for output to
    // stop.
    void ReleaseRenderBuffers();
    // Waits for the full picture, if one is being developed.
    void WaitForFullRendering();
    bool IsRendering() const { return m_isRendering; } // also after StopRendering has cut it short
    // Whether tiles appear on the display one by one while the picture is being developed.
    bool IsGrowing() const { return m_isRendering && !m_isGathering; }
    // Whether anything has been developed for the display since the file was read.
    bool HasRenderedImage() const { return m_hasRendered; }
    // Whether the latest rough picture was put on the display, for the full one to grow on.
    bool IsRoughPictureShown() const { return m_isRoughShown; }

    // Develops small pictures of the versions in the background. The edited one gets its picture with the
    // display.
    void StartVersionThumbnails();

    // The display's picture at the size of the camera's previews, turned as in the file; empty on failure.
    XpSharedPtr<XpPixmapNSImageRGBA8> MakeVersionPreview();

    // Development for output. Any thread may call these; they return when the whole picture is there. An
    // incomplete picture is never returned: the result is empty when the engine refused or failed, when there
    // was no memory, and when StopOutput was called meanwhile.

    // `mode` is VmRenderModeFull for the picture in full size, VmRenderModeRough for an eighth of its
    // size (raw files only). It is turned by `orientation` quarter turns and then by `angle` degrees.
    // `document` may be empty: it only learns of the progress, and its StopOutput ends the work. With a
    // `stop`, only that ends it. The image must live until this returns. An empty `part` stands for the whole
    // picture.
    static XpSharedPtr<XpPixmapBase>
    DevelopForOutput(const XpSharedPtr<BfDocument>& document, quor_velmic::IVmImage* image, int outputType,
                     XpColorSpace colorSpace, double angle, const quor_velmic::VmUserParameter* parameters,
                     int mode, int orientation, const std::stop_token& stop = {}, const XpRect& part = {});
    // With the document's own image and settings.
    static XpSharedPtr<XpPixmapBase> DevelopDocumentForOutput(const XpSharedPtr<BfDocument>& document,
                                                              int outputType, XpColorSpace colorSpace,
                                                              double angle, int orientation);
    static XpSharedPtr<XpPixmapBase> DevelopImageForOutput(const XpSharedPtr<BfDocument>& document,
                                                           quor_velmic::IVmImage* image, int outputType,
                                                           XpColorSpace colorSpace,
                                                           const quor_velmic::VmUserParameter* parameters,
                                                           const XpRect& part, const std::stop_token& stop);
    // For whoever cancels a save: ends the document's developments for output that are under way.
    void StopOutput();

private:
    friend class BfDisplayDevelopment;
    friend class BfDisplayLock;

    explicit BfDocument(const XpSharedPtr<BfDocSummary>& summary);
    ~BfDocument() override;
    static void Delete(BfDocument* document);

    static void PostProgress(int percent);
    // `fill` copies the rough picture to all parts of the display that have no tile yet. It is called when
    // somebody is about to read them.
    void SetRoughPicture(std::function<void()> fill);
    bool IsRoughPictureWaiting() const;
    void FillDisplay();  // with the render-result lock held for writing
    void StartDisplay(); // these three with the rendering lock held
    bool EndDisplay();
    void StartOutdatedThumbnails();
    std::stop_token GetOutputStop() const;

    std::atomic<bool> m_isOpen = true;
    std::atomic<bool> m_isRendering = false;
    std::atomic<bool> m_isGathering = false;
    std::atomic<bool> m_hasRendered = false;
    std::atomic<bool> m_isRoughShown = false;

    const XpSharedPtr<BfDocSummary> m_summary;
    BfImage m_images[2];
    BfImageInformation m_imageInformation;
    BfCommandProcessor m_commandProcessor;
    XpSharedPtr<BfDocumentReader> m_reader;
    XpSharedPtr<BfDocumentWriter> m_writer;

    XpCriticalSection m_operationLock;
    XpRwLock m_stateLock;
    XpRwLock m_renderResultLock; // shared by threads that copy tiles

    mutable std::mutex m_lock; // a leaf; guards the next three
    XpSharedPtr<quor_velmic::IVmImage> m_engineImage;
    std::stop_source m_outputStop;       // of the developments for output that are under way
    std::function<void()> m_fillDisplay; // empty when no rough picture waits

    std::mutex m_renderingLock; // held while the engine's work starts and ends; guards the next two
    std::unique_ptr<BfDisplayDevelopment> m_display;
    std::vector<std::unique_ptr<BfVersionThumbnail>> m_versionThumbnails;
};

// Held for a short time to read, turn or replace the display's pixels, which no other thread touches then.
// Parts that aren't developed yet show the rough picture, if there is one: JPEG and TIFF files have none.
class [[nodiscard]] BfDisplayLock
{
public:
    explicit BfDisplayLock(BfDocument& document) : m_lock(document.GetRenderResultLock())
    {
        document.FillDisplay();
    }

private:
    const XpSingleLock m_lock;
};

// The VmImageType for a bfFileKind, and that for the format version of an opened image; 0 for unknown ones.
uint32_t EngineImageTypeFromFileKind(int kind);
uint32_t EngineImageTypeFromFormatVersion(int version);
