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

class BfDocumentReader; // names only: this floor never looks inside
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
// - the state lock. A thread that holds it, no matter how, never takes it for reading;
// - the lock with which rendering starts and stops, inside the document;
// - the leaves: the render-result lock, which guards the display's pixels, and the locks inside images and
//   versions. Who holds one neither starts nor stops rendering.
// The engine's threads take only the leaves.
class BfDocument : public BfDocumentObject
{
public:
    // The only way to make one: when the engine happens to hold the last reference, another thread deletes
    // the document, because it waits for the engine before it goes.
    static XpSharedPtr<BfDocument> Create(const XpSharedPtr<BfDocSummary>& summary);
    // Waits for that other thread. At the end, when the engine holds nothing any more.
    static void FinishDeletions();

    // The document in the window; empty when there is none. Any thread may ask.
    static XpSharedPtr<BfDocument> GetCurrent();
    static void SetCurrent(XpSharedPtr<BfDocument> document);

    BfDocument* AsDocument() override { return this; }

    XpCriticalSection* GetOperationLock() { return &m_operationLock; }
    // XpReadLock holds it for reading, XpSingleLock for writing.
    XpRwLock* GetStateLock() { return &m_stateLock; }
    // For whoever writes the display's pixels where nobody else does. All others take a BfDisplayLock.
    XpRwLock* GetRenderResultLock() { return &m_renderResultLock; }

    // Open from the start; closed when it could not be read, or by the user.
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

    // The main thread's.
    XpSharedPtr<BfDocumentReader> GetReader() const { return m_reader; }
    void SetReader(const XpSharedPtr<BfDocumentReader>& reader) { m_reader = reader; }
    XpSharedPtr<BfDocumentWriter> GetWriter() const { return m_writer; }
    void SetWriter(const XpSharedPtr<BfDocumentWriter>& writer) { m_writer = writer; }

    // The opened file; empty until a reader attaches it. Whoever uses it for longer than a call keeps the
    // pointer.
    XpSharedPtr<quor_velmic::IVmImage> GetEngineImage() const;
    // Ends the engine's work on the image before. Pane 0 takes the settings of the file's current version,
    // also when the same image is attached again. Empty takes the image away.
    void SetEngineImage(const XpSharedPtr<quor_velmic::IVmImage>& image);
    bool SupportsFeature(int colorMode) const;

    // Development for the display

    // Develops pane 0 with its present settings: a rough picture first, and then the full one from its
    // middle. What was being developed for the display is given up.
    void StartRendering();
    // Makes sure of that for the picture as it is now, without beginning anew what is under way or done:
    // whoever changes the picture has called StopRendering before.
    void ContinueRendering();
    // When it returns, no further result arrives. Developments for output go on. True when a development was
    // cut short and its end has been announced.
    bool StopRendering();
    // Starts again what StopRendering has cut short, if nobody has done so.
    void ResumeRendering();
    // Ends all of the engine's work for this document, also that for output and for the versions' thumbnails.
    void ReleaseRenderBuffers();
    // Waits for the full picture, if one is being developed.
    void WaitForFullRendering();
    bool IsRendering() const { return m_isRendering; }
    // Whether finished parts of it appear on the display one by one meanwhile.
    bool IsGrowing() const { return m_isRendering && !m_isGathering; }
    // Whether anything has been developed for the display since the file was read.
    bool HasRenderedImage() const { return m_hasRendered; }
    // Whether the display was last filled with the rough picture, on which the full one then grows.
    bool IsRoughPictureShown() const { return m_isRoughShown; }

    // Develops small pictures of the versions in the background. The edited one gets its picture with the
    // display.
    void StartVersionThumbnails();

    // The display's picture at the size of the camera's previews, upright as in the file; empty on failure.
    XpSharedPtr<XpPixmapNSImageRGBA8> MakeVersionPreview();

    // Development for output. These return when the whole picture is there, on any thread. An incomplete
    // picture is never returned: the answer is empty when the engine refused or failed, when there was no
    // memory, and when StopOutput was called meanwhile.

    // `mode` is VmRenderModeFull for the picture inside its frame, VmRenderModeRough for an eighth of its
    // size (raw files only). It is turned by `orientation` quarter turns and then by `angle` degrees.
    // `document` may be empty: it only learns of the progress, and can stop it. A caller who gives a `stop`
    // of his own stops it with that alone. The image must live until this returns. An empty `part` stands for
    // the whole picture.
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
    // `fill` spreads it over the parts of the display that are not finished, before somebody reads them.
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
    XpRwLock m_renderResultLock; // tiles never overlap, so they share it

    mutable std::mutex m_lock; // a leaf; guards the next three
    XpSharedPtr<quor_velmic::IVmImage> m_engineImage;
    std::stop_source m_outputStop;       // of the developments for output that are under way
    std::function<void()> m_fillDisplay; // empty when no rough picture waits

    std::mutex m_renderingLock; // held while the engine's work starts and ends; guards the next two
    std::unique_ptr<BfDisplayDevelopment> m_display;
    std::vector<std::unique_ptr<BfVersionThumbnail>> m_versionThumbnails;
};

// Holds the display's pixels alone, for a short time: for whoever reads, turns or replaces them. What the
// development has not finished shows its rough picture then.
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

// The VmImageType with which the engine opens a bfFileKind, and that of an opened image's format version. 0
// for what it doesn't know.
uint32_t EngineImageTypeFromFileKind(int kind);
uint32_t EngineImageTypeFromFormatVersion(int version);
