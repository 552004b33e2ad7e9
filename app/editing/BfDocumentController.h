#pragma once

#include "BfImage.h"
#include "BfNotificationManager.h"
#include "BfSingleInstance.h"
#include "XpColorSpace.h"
#include "XpGeometry.h"
#include "XpResult.h"
#include "XpSharedPtr.h"
#include "XpString.h"

class BfDevelopmentParameters;
class BfDocument;
class BfDocumentWriter;
class BfExportParameters;
class BfPixmap;
class BfVersionData;
struct BfViewRenderPlan;

// Everything that the user does to a document goes through here: each operation is one whole check-and-change
// under the document's locks, and then tells the others by a notification. It keeps nothing itself. Any
// thread may call it, except for what opens, closes or saves, which belongs to the main thread. Without a
// document nothing happens, but ReadDocument, ShowRequestedVersion and WaitForPicture need one.
//
// Versions are named by their ids. Points and rectangles are in pixels of the full picture as displayed.
class BfDocumentController : public IBfNotificationObserver, public BfSingleInstance<BfDocumentController>
{
public:
    // Opening and closing

    // Closes the live document, opens a file, and returns its document, which is live then. Empty when the
    // file could not be read: the user has been told, and `result` holds the reason. Then no document is
    // live, unless the file is of no known kind: that is refused before anything else happens. XpErrCancelled
    // when the new document was closed meanwhile, for instance because the user has opened another file.
    XpSharedPtr<BfDocument> OpenDocument(const XpString& path, XpResult& result);
    // Fills a document that the manager has built. XpErrNoObject when it has no reader.
    XpResult ReadDocument(const XpSharedPtr<BfDocument>& document);
    void CloseDocument(const XpSharedPtr<BfDocument>& document);
    // For a picture that was open before: shows its version in gRequestedVersionByPath, if there is one. That
    // is a step of its history, or undo would change the wrong version.
    void ShowRequestedVersion(const XpSharedPtr<BfDocument>& document);

    // Saving and exporting

    // These wait for an earlier save, start the writer and return; what becomes of the file is told by
    // notifications, and the document holds its writer. 0 when the writer runs. `colorSpace` is that of the
    // written picture. A rectangle, which may be null, is the part to write when `trim` is set, else the size
    // of the written picture; `angle` turns the picture by degrees. `updateDocument`: the written file is the
    // document's own.
    XpResult StoreDocument(const XpSharedPtr<BfDocument>& document,
                           const XpSharedPtr<BfDocumentWriter>& writer, const XpString& path);
    XpResult SaveRaw(bool updateDocument, const XpSharedPtr<BfDocument>& document, const XpString& path,
                     XpColorSpace colorSpace);
    XpResult ExportJpeg(bool updateDocument, const XpSharedPtr<BfDocument>& document, const XpString& path,
                        XpColorSpace colorSpace, int qualityIndex, const XpRect* rect, double angle,
                        bool trim);
    XpResult ExportTiff(bool updateDocument, const XpSharedPtr<BfDocument>& document, const XpString& path,
                        XpColorSpace colorSpace, int bitsPerSample, const XpRect* rect, double angle,
                        bool trim);
    XpResult SaveWithParameters(const XpSharedPtr<BfDocument>& document, const XpString& path,
                                const BfExportParameters& parameters);
    // Into the folder for exports, under a free name that `outputPath` receives.
    XpResult ExportWithParameters(const XpSharedPtr<BfDocument>& document,
                                  const BfExportParameters& parameters, XpString& outputPath);

    // History

    XpResult Undo(const XpSharedPtr<BfDocument>& document);
    XpResult Redo(const XpSharedPtr<BfDocument>& document);
    // At most as many steps as there are.
    XpResult MultiUndo(const XpSharedPtr<BfDocument>& document, int count);
    XpResult MultiRedo(const XpSharedPtr<BfDocument>& document, int count);
    // After a save: there is nothing to undo any more.
    void ClearHistory(const XpSharedPtr<BfDocument>& document);

    // Development

    // Stores the settings in the document, and in the edited version when asked. Views answer the
    // notification by asking for a new development.
    void ApplyDevelopmentParameters(const XpSharedPtr<BfDocument>& document,
                                    const BfDevelopmentParameters& parameters,
                                    bfDevelopmentEffectFlags effect, bool intoEditedVersion);
    // Changes the colour mode alone, or with `parameters` all settings. Nothing happens when the mode is the
    // same.
    void ApplyColorMode(const XpSharedPtr<BfDocument>& document, int colorMode,
                        bfDevelopmentEffectFlags effect, const BfDevelopmentParameters* parameters);
    void Redevelop(const XpSharedPtr<BfDocument>& document);
    void StopRendering(const XpSharedPtr<BfDocument>& document);
    // Posts the place on the sensor that a pane shows in this rectangle, as the grey point for the white
    // balance. XpErrGeneric when the rectangle misses the picture.
    XpResult PickImageArea(const XpSharedPtr<BfDocument>& document, int imageIndex, const XpRect& rect);

    // Versions. All but SetCurrentVersion leave the compare view.

    // The version that a raw file names as its current one.
    void SetCurrentVersion(const XpSharedPtr<BfDocument>& document, xpint32 id);
    // Adds a copy of the source, which becomes the edited version. Without a source `addedId` stays as it is.
    void AddVersion(const XpSharedPtr<BfDocument>& document, xpint32 sourceId, xpint32& addedId);
    void RemoveAddedVersion(const XpSharedPtr<BfDocument>& document, xpint32 addedId, xpint32 currentIdBefore,
                            xpint32 editedIdBefore);
    // If it was the current or the edited version, the one before it takes its place.
    void DeleteVersion(const XpSharedPtr<BfDocument>& document, xpint32 id);
    void RestoreVersion(const XpSharedPtr<BfDocument>& document, const XpSharedPtr<BfVersionData>& version,
                        xpint32 currentIdBefore, xpint32 editedIdBefore);
    // The version that the palettes change from now on.
    void EditVersion(const XpSharedPtr<BfDocument>& document, xpint32 id);

    // View. A scale of 1 shows one pixel of the picture on one of the screen; the largest one is 4.

    void SetVisibleRect(const XpSharedPtr<BfDocument>& document, const XpRect& rect);
    void SetZoom(const XpSharedPtr<BfDocument>& document, double scale, double centreX, double centreY);
    // These zoom by one step, about a point or about the middle of what is visible.
    void ZoomInAt(const XpSharedPtr<BfDocument>& document, double centreX, double centreY);
    void ZoomOutAt(const XpSharedPtr<BfDocument>& document, double centreX, double centreY);
    void ZoomIn(const XpSharedPtr<BfDocument>& document);
    void ZoomOut(const XpSharedPtr<BfDocument>& document);
    void SetZoomRatio(const XpSharedPtr<BfDocument>& document, double scale);
    void ZoomTo100(const XpSharedPtr<BfDocument>& document);
    // Asks the window to fit the picture; it answers with FitImage.
    void ZoomToFit(const XpSharedPtr<BfDocument>& document);
    void FitImage(const XpSharedPtr<BfDocument>& document, double fitScale);

    // Quarter turns to the left from the picture as it lies in the file.
    void Rotate(const XpSharedPtr<BfDocument>& document, int orientation);
    void SetAspectMode(const XpSharedPtr<BfDocument>& document, uint32_t aspectMode);
    // Shows all of a raw picture alike, or darkens what lies outside its camera's frame.
    void ToggleWholeArea(const XpSharedPtr<BfDocument>& document);
    void SetDisplayColorSpace(const XpSharedPtr<BfDocument>& document, XpColorSpace colorSpace);
    void SetDisplayWarnings(const XpSharedPtr<BfDocument>& document, int setBits, int clearBits);
    void ToggleDisplayWarning(const XpSharedPtr<BfDocument>& document, int warning);
    void RefreshDisplay(const XpSharedPtr<BfDocument>& document);

    // Develops the picture if needed, and waits for that; to be called before the display's pixels are
    // copied. As a large picture takes long, the document isn't locked meanwhile: if others change it, the
    // picture may be unfinished when this returns.
    static void WaitForPicture(const XpSharedPtr<BfDocument>& document);

    // The compare view shows the edited picture beside a copy. XpErrGeneric when it is on, or off, already.
    // The user is told when there was no memory for the copy.
    XpResult EnterTwoPane(const XpSharedPtr<BfDocument>& document);
    XpResult LeaveTwoPane(const XpSharedPtr<BfDocument>& document);
    // Gives the edited picture the settings of the copy, which can be undone. Without `fromPane1` makes the
    // copy anew instead.
    XpResult SyncPanes(const XpSharedPtr<BfDocument>& document, bool fromPane1);

    // What a pane paints. Called from paint events, so it waits for nobody. With `fallBack` a lower
    // resolution does when the one asked for is missing.
    XpSharedPtr<BfPixmap> GetViewPixmap(const XpSharedPtr<BfDocument>& document, bfPixmapType type,
                                        int imageIndex, bfImageResolution resolution, bool fallBack);
    // Makes the pixmap ready and starts its development.
    void PrepareViewPixmap(const XpSharedPtr<BfDocument>& document, const BfViewRenderPlan& plan);

    // Settings of the whole program

    void SetTool(int tool);
    void SetColorManagement(bool useMonitorProfile, const XpString& profilePath);

    // Called when a picture is trimmed or an area is selected. Neither has an effect on the document, and
    // commands for trimming fail.
    XpResult OnTrimmingChanged(const XpSharedPtr<BfDocument>&, const XpRect&) { return XpErrGeneric; }
    void SelectArea(const XpSharedPtr<BfDocument>&, int, const XpRect&) {}
    void UnselectArea(const XpSharedPtr<BfDocument>&) {}
    void OnVisibleRectChanged(const XpSharedPtr<BfDocument>&, int) {}

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    // With the write lock held.
    static void StoreInEditedVersion(const XpSharedPtr<BfDocument>& document,
                                     const BfDevelopmentParameters& parameters);
};

inline BfDocumentController* BfGetDocumentController() // null when there is none
{
    return BfDocumentController::GetInstance();
}
