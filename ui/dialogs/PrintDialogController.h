#pragma once

#include "BcLatestJob.h"
#include "BfFileWork.h"
#include "BfViewPrintPreview.h"
#include "MainThread.h"
#include "PrintJob.h"
#include "ViewPeer.h"

#include <QDialog>
#include <QPageRanges>

class DialogForm;
class PrintDialogPreviewView;
class PrintIndex;
class ProgressDialogController;
class QComboBox;
class RadioGroup;
class TrimmingAndInclinationView;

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

    // Call one of these before exec, with what is to be printed. The last one prints an index, and returns
    // false when there are no pictures.
    void _initialize(const XpSharedPtr<BfDocument>& document);
    void setDocFileName(const XpChosenFile& path);
    void PluralPrint(const BcThumbnailItems& items);
    [[nodiscard]] bool _initializeWithList(const BcThumbnailItems& items);

    void done(int result) override;

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override; // on the print thread
    void UpdateUI() override { m_refresh.Request(); }

    // Makes the controls, once it is known what will be printed.
    void initDialog(const XpString& path, const XpSize& imageSize,
                    std::function<void(TrimmingAndInclinationView&)> bindTrimming = {});
    void AddPageRows();
    void AddPictureRows(const XpSize& imageSize,
                        std::function<void(TrimmingAndInclinationView&)> bindTrimming);
    void LoadSettings();
    void StoreSettings() const;

    void FindPrinters();
    // Offers only PDF files, because the printing system doesn't answer.
    void ShowNoPrinters();
    // Changes to the printer with this name, or to the PDF file if the name is empty. Returns false when the
    // printer has gone or doesn't answer.
    bool onSelectPrinter(const QString& name);
    void ShowPrinter(const Printer& printer);
    void onPageSetup();
    void onPrint();
    void ShowPaper();
    void ShowPicture();
    void ShowIndex();

    bool IsOnePicture() const { return !m_index && m_pluralItems.empty(); }
    // These return nothing when the user has cancelled, or when the printer has gone.
    std::optional<PrintTarget> ChooseTarget();
    std::optional<PrintTarget> ChoosePdfFile();
    QString GetJobTitle() const;
    void Print(const PrintTarget& target);
    // These are called on the print thread.
    bool AddPage(const PagePainter& paint);
    void FinishPrint();
    void PrintIndexPages();

    // The choices in the last print dialog. The next one begins with most of them.
    static inline std::optional<QString> s_printerName;
    static inline PageChoice s_choice;

    Printer m_printer = Printer::MakePdf();
    PageChoice m_choice;
    std::optional<QString> m_printerName; // empty for the PDF file; no value for the default printer
    QPageRanges m_pages;                  // the chosen pages of an index; empty for all
    XpString m_path;                      // of the first picture
    BcThumbnailItems m_pluralItems;       // empty unless several pictures are printed
    std::unique_ptr<PrintIndex> m_index;

    std::vector<PrinterPaper> m_papers; // in the order of m_comboPaper

    PrintDialogPreviewView* m_viewPreview;
    DialogForm* m_form;
    QComboBox* m_comboPrinter;
    QWidget* m_noPrinters; // the row that says why no printers are listed
    QComboBox* m_comboPaper;
    RadioGroup* m_radioPaperOrientation;
    RadioGroup* m_radioPrintType;

    // Used by the print thread.
    ProgressDialogController* m_progress = nullptr;
    PrintJob* m_job = nullptr;
    std::unique_ptr<XpUrgentWork::Run> m_fileWork;
    bool m_isWhole = false;
    XpResult m_result = XpOK;

    QueuedRefresh m_refresh{this, [this] { ShowPicture(); }};
    ViewPeer<BfViewPrintPreview> m_view{*this};
    BcLatestJob m_indexLoader;
};
