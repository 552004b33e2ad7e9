#pragma once

#include "BcLatestJob.h"
#include "BfViewPrintPreview.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QDialog>
#include <QPrinter>

class DialogForm;
class PrintDialogPreviewView;
class PrintIndex;
class PrintJob;
class ProgressDialogController;
class QCheckBox;
class QComboBox;
class RadioGroup;
class TrimmingRows;

// Prints on paper or into a PDF file: one picture, several with a page for each, or an index of many.
//
//     PrintDialogController dialog(window);
//     dialog.PluralPrint(items);
//     dialog.exec();
class PrintDialogController : public QDialog, private IUIPlugOwner
{
    Q_OBJECT

public:
    explicit PrintDialogController(QWidget* parent = nullptr);
    ~PrintDialogController() override;

    // One of these says what is printed, before exec.
    void _initialize(const XpSharedPtr<BfDocument>& document);
    void setDocFileName(const XpString& path);
    void PluralPrint(const BcThumbnailItems& items);
    void _initializeWithList(const BcThumbnailItems& items);

    void done(int result) override;

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override; // on the print thread
    void UpdateUI() override { m_refresh.Request(); }

    void MakeControls();
    void AddPageRows();
    void AddPictureRows();
    void LoadSettings();
    void StoreSettings() const;
    void initDialog(const XpString& path, bool isLandscape);

    void onSelectPrinter();
    void onPaperSize();
    void onPaperOrientation();
    void onPageSetup();
    void onPrint();
    void ShowPaper();
    void ShowPicture();
    void ShowIndex();

    bool ChooseTarget();
    XpString GetJobTitle() const;
    void PrintPages(const ProgressDialogController& progress);
    void PrintIndexPages(const ProgressDialogController& progress);

    QPrinter m_printer{QPrinter::HighResolution};
    XpString m_path;                // of what is printed, or of the first picture
    BcThumbnailItems m_pluralItems; // empty unless there are several pages with a picture each
    std::unique_ptr<PrintIndex> m_index;
    std::unique_ptr<PrintJob> m_job; // the print thread's
    std::atomic<bool> m_isPrinted = false;

    PrintDialogPreviewView* m_viewPreview;
    DialogForm* m_form;
    QComboBox* m_comboPrinter;
    QComboBox* m_comboPaperSize;
    RadioGroup* m_radioPaperOrientation;
    RadioGroup* m_radioPrintType;
    QCheckBox* m_checkUseColorManagement;
    TrimmingRows* m_trimming = nullptr;

    QueuedRefresh m_refresh{this, [this] { ShowPicture(); }};
    ViewPeer<BfViewPrintPreview> m_view{*this};
    BcLatestJob m_indexLoader;
};
