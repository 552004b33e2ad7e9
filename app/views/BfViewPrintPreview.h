#pragma once

#include "BcPostProblemMessage.h"
#include "BcThumbnailItem.h"
#include "BfPrintPicture.h"
#include "BfView.h"

#include <functional>
#include <thread>

class BcLbDocument;

// Makes the pictures of the print dialog: a small one for its preview, and on a thread of its own the whole
// ones for the paper. A single picture comes turned, and cut to the part that is printed.
//
// The thread hands each page to the owner with BF_NOTIFY_PRINT_NEW_PAGE, which carries its BfPrintPicture,
// and goes on when the owner has answered; false ends the print. BF_NOTIFY_PRINT_ABORTED tells that the user
// has stopped it, and BF_NOTIFY_PRINT_FINISHED its end in any case. The progress dialog follows what is
// posted.
//
// All methods but PostProgress and Update belong to the main thread.
class BfViewPrintPreview : public BfView
{
public:
    BfViewPrintPreview();

    // What is printed: the open document, or a file. Of several files the first one, for the preview.
    void Initialize(const XpSharedPtr<BfDocument>& document);
    void SetDocumentFile(const XpChosenFile& path);
    // Null unless a file is printed.
    BcLbDocument* GetFileDocument() const { return m_file.get(); }
    XpString GetPrintJobTitle() const;

    // The size of the whole picture, also when only a part is printed.
    const XpSize& GetImageSize() const { return m_imageSize; }
    // The part to print, in pixels of the picture after it was turned by degrees. All of it at first.
    void SetPrintArea(const XpRect& area, double angle);
    // Empty when there is none.
    const BfPrintPicture& GetPreview() const { return m_preview; }

    // These return at once.
    void StartPrint();
    // A page for each picture, as it is. What can't be read is left out, and the user is told at the end.
    void StartPluralPrint(const BcThumbnailItems& items);
    // For whoever prints without a view model: moves the progress dialog, which ends at 100 %.
    static void PostProgress(int percent);

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    using Stop = std::stop_token;

    void SetPicture(const BfPrintPicture& preview, const XpSize& imageSize);
    // `print` returns which pictures were left out.
    void Start(std::function<BcProblems(const Stop&)> print);
    BcProblems PrintItems(const BcThumbnailItems& items, const Stop& stop) const;
    bool PrintPage(const BfPrintPicture& picture) const;

    std::unique_ptr<BcLbDocument> m_file;
    XpChosenFile m_chosenFile;
    XpSize m_imageSize;
    XpRect m_area;
    double m_angle = 0;
    BfPrintPicture m_previewSource; // all of it, not turned
    BfPrintPicture m_preview;

    std::stop_source m_stop; // guarded by the view lock
    std::jthread m_thread;   // ends before anything that it uses is destroyed
};
