#include "PrintDialogController.h"

#include "BfApplication.h"
#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "DialogForm.h"
#include "Look.h"
#include "MessageDialogController.h"
#include "NewFilePanel.h"
#include "PrintDialogPreviewView.h"
#include "PrintIndex.h"
#include "PrintJob.h"
#include "ProgressDialogController.h"
#include "RadioGroup.h"
#include "ScreenColors.h"
#include "Texts.h"
#include "TrimmingRows.h"
#include "XpPathText.h"
#include "XpRegistry.h"

#include <QComboBox>
#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinterInfo>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QTimer>

namespace {

constexpr int menuWidth = 200;
constexpr double pdfMargin = 10; // mm

// For files, which no printer limits.
constexpr QPageSize::PageSizeId pdfPapers[] = {QPageSize::A2,    QPageSize::A3,     QPageSize::A4,
                                               QPageSize::A5,    QPageSize::A6,     QPageSize::Letter,
                                               QPageSize::Legal, QPageSize::Tabloid};

QString DescribePaper(const QPageSize& paper)
{
    const QSize size = paper.size(QPageSize::Millimeter).toSize();
    return ToQString(
        BfFormatString("PrintPreview/PaperSize", ToXpString(paper.name()), size.width(), size.height()));
}

} // namespace

PrintDialogController::PrintDialogController(QWidget* parent)
    : QDialog(parent), m_viewPreview(new PrintDialogPreviewView), m_form(new DialogForm),
      m_comboPrinter(new QComboBox), m_comboPaper(new QComboBox),
      m_radioPaperOrientation(new RadioGroup(this)), m_radioPrintType(new RadioGroup(this))
{
    setWindowTitle(GetText("PrintPreview/Title"));
    auto* buttons = new ButtonRow(this);
    connect(buttons->Add(GetText("PrintPreview/Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    connect(buttons->Add(GetText("PrintPreview/DefaultButton")), &QPushButton::clicked, this,
            &PrintDialogController::onPrint);
    auto* page = new QHBoxLayout;
    page->setSpacing(Look::dialogMargin + 4);
    page->addWidget(m_viewPreview, 1);
    page->addLayout(m_form);
    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    layout->addLayout(page, 1);
    layout->addLayout(buttons);
}

PrintDialogController::~PrintDialogController() = default;

void PrintDialogController::_initialize(const XpSharedPtr<BfDocument>& document)
{
    m_view->Initialize(document);
    initDialog(document->GetSourcePath(), m_view->GetImageSize(),
               [document](TrimmingAndInclinationView& view) { view.initWithDocument(document); });
}

void PrintDialogController::setDocFileName(const XpChosenFile& path)
{
    m_view->SetDocumentFile(path);
    initDialog(path, m_view->GetImageSize(), [this](TrimmingAndInclinationView& view) {
        view.initWithLbDocument(*m_view->GetFileDocument());
    });
}

void PrintDialogController::PluralPrint(const BcThumbnailItems& items)
{
    if (items.size() == 1)
        return setDocFileName(items.front()->GetFile());
    m_pluralItems = items;
    m_view->SetDocumentFile(items.front()->GetPath());
    initDialog(items.front()->GetPath(), m_view->GetImageSize());
}

bool PrintDialogController::_initializeWithList(const BcThumbnailItems& items)
{
    if (items.empty())
        return false;
    m_index = std::make_unique<PrintIndex>(items);
    initDialog(items.front()->GetPath(), {});
    ShowIndex();
    return true;
}

void PrintDialogController::initDialog(const XpString& path, const XpSize& imageSize,
                                       std::function<void(TrimmingAndInclinationView&)> bindTrimming)
{
    m_path = path;
    AddPageRows();
    AddPictureRows(imageSize, std::move(bindTrimming));

    onSelectPrinter();
    if (s_paper)
        m_printer.setPageLayout(*s_paper);
    m_printer.setPageOrientation(imageSize.w >= imageSize.h ? QPageLayout::Landscape : QPageLayout::Portrait);
    ShowPaper();
    LoadSettings();
    ShowPicture();
}

void PrintDialogController::AddPageRows()
{
    m_comboPrinter->addItems(QPrinterInfo::availablePrinterNames());
    m_comboPrinter->addItem(GetText("PrintPreview/PdfFile"));
    m_comboPrinter->setCurrentText(s_paper ? s_printer : QPrinterInfo::defaultPrinterName());
    connect(m_comboPrinter, &QComboBox::activated, this, &PrintDialogController::onSelectPrinter);
    connect(m_comboPaper, &QComboBox::activated, this, [this] {
        m_printer.setPageSize(m_comboPaper->currentData().value<QPageSize>());
        ShowPaper();
    });
    auto* portrait = new QRadioButton(GetText("PrintPreview/Portrait"));
    auto* landscape = new QRadioButton(GetText("PrintPreview/Landscape"));
    m_radioPaperOrientation->addButton(portrait, QPageLayout::Portrait);
    m_radioPaperOrientation->addButton(landscape, QPageLayout::Landscape);
    connect(m_radioPaperOrientation, &RadioGroup::idClicked, this, [this](int orientation) {
        m_printer.setPageOrientation(QPageLayout::Orientation(orientation));
        ShowPaper();
    });
    for (QComboBox* menu : {m_comboPrinter, m_comboPaper}) {
        menu->setMinimumWidth(menuWidth);
        menu->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    }
    auto* setup = new QPushButton(GetText("PrintPreview/PageSetup"));
    connect(setup, &QPushButton::clicked, this, &PrintDialogController::onPageSetup);

    m_form->AddGroup(GetText("PrintPreview/Page"));
    m_form->AddRow(GetText("PrintPreview/Printer"), m_comboPrinter);
    m_form->AddRow(GetText("PrintPreview/Size"), m_comboPaper);
    m_form->AddRow(GetText("PrintPreview/Direction"), {portrait, landscape});
    m_form->AddRow({}, {setup});
}

void PrintDialogController::AddPictureRows(const XpSize& imageSize,
                                           std::function<void(TrimmingAndInclinationView&)> bindTrimming)
{
    auto* fit = new QRadioButton(GetText("PrintPreview/Fit"));
    auto* fill = new QRadioButton(GetText("PrintPreview/Fill"));
    m_radioPrintType->addButton(fit, true);
    m_radioPrintType->addButton(fill, false);
    connect(m_radioPrintType, &RadioGroup::idClicked, this, &PrintDialogController::ShowPicture);

    m_form->AddGroup(GetText("PrintPreview/PrintArea"));
    m_form->AddRow(GetText("PrintPreview/PrintType"), {fit, fill});
    // Several pictures are printed as they are.
    fit->setEnabled(IsOnePicture());
    fill->setEnabled(IsOnePicture());
    auto* trimming =
        new TrimmingRows(m_form, IsOnePicture() ? imageSize : XpSize(), std::move(bindTrimming), this);
    connect(trimming, &TrimmingRows::Changed, this,
            [this, trimming] { m_view->SetPrintArea(trimming->GetRect(), trimming->GetAngle()); });
}

void PrintDialogController::LoadSettings()
{
    const auto settings = BfOpenRegistryKeyForRead("Print");
    const auto getInt = [&](const char* name) { return settings ? settings->GetInt(name, 0) : 0; };
    const bool isWhole = settings && settings->GetBool("PrintType", false);
    m_radioPrintType->Show(isWhole || !IsOnePicture());
    const QSize size(getInt("NormalPosition_Width"), getInt("NormalPosition_Height"));
    if (!size.isEmpty()) // the layout sees to it that it isn't too small
        resize(size.boundedTo(screen()->availableSize()));
}

void PrintDialogController::StoreSettings() const
{
    const auto settings = BfOpenRegistryKeyForWrite("Print");
    if (!settings)
        return;
    if (IsOnePicture())
        (void)settings->SetBool("PrintType", m_radioPrintType->checkedId());
    (void)settings->SetInt("NormalPosition_Width", width());
    (void)settings->SetInt("NormalPosition_Height", height());
}

void PrintDialogController::done(int result)
{
    StoreSettings();
    s_printer = m_comboPrinter->currentText();
    s_paper = m_printer.pageLayout();
    QDialog::done(result);
}

bool PrintDialogController::IsPdf() const
{
    return m_comboPrinter->currentIndex() == m_comboPrinter->count() - 1;
}

void PrintDialogController::onSelectPrinter()
{
    const QPageLayout::Orientation orientation = m_printer.pageLayout().orientation();
    if (IsPdf()) {
        m_printer.setOutputFormat(QPrinter::PdfFormat);
        m_printer.setPageMargins(QMarginsF(pdfMargin, pdfMargin, pdfMargin, pdfMargin),
                                 QPageLayout::Millimeter);
    } else {
        m_printer.setOutputFormat(QPrinter::NativeFormat);
        m_printer.setPrinterName(m_comboPrinter->currentText());
    }
    m_printer.setPageOrientation(orientation);
    ShowPaper();
}

void PrintDialogController::onPageSetup()
{
    if (QPageSetupDialog(&m_printer, this).exec() == Accepted)
        ShowPaper();
}

void PrintDialogController::ShowPaper()
{
    const QPageLayout layout = m_printer.pageLayout();
    QList<QPageSize> papers = IsPdf() ? QList<QPageSize>(std::begin(pdfPapers), std::end(pdfPapers))
                                      : QPrinterInfo(m_printer).supportedPageSizes();
    if (!papers.contains(layout.pageSize()))
        papers.prepend(layout.pageSize());
    m_comboPaper->clear();
    for (const QPageSize& paper : papers)
        m_comboPaper->addItem(DescribePaper(paper), QVariant::fromValue(paper));
    m_comboPaper->setCurrentIndex(int(papers.indexOf(layout.pageSize())));
    m_radioPaperOrientation->Show(layout.orientation());
    m_viewPreview->setCurrentPrintInfo(layout);
}

void PrintDialogController::ShowPicture()
{
    const BfPrintPicture& picture = m_view->GetPreview();
    if (!picture)
        return;
    const QImage image = ConvertForScreen(picture->GetPrivateHandle());
    const bool isWhole = m_radioPrintType->checkedId();
    m_viewPreview->ShowPage([image, isWhole](QPainter& painter, const QRect& target) {
        PaintPicturePage(painter, target, image, isWhole);
    });
}

// The first page, when its files are read.
void PrintDialogController::ShowIndex()
{
    m_indexLoader.Start([this](const std::stop_token&) {
        std::vector<PrintIndex::Entry> entries = m_index->LoadPage(0);
        for (PrintIndex::Entry& entry : entries)
            entry.thumbnail = ConvertForScreen(entry.thumbnail, XpDisplayProfile::Srgb);
        CallOnMainThread(this, [this, entries] {
            m_viewPreview->ShowPage([this, entries](QPainter& painter, const QRect& target) {
                m_index->PaintPage(painter, target, entries);
            });
        });
    });
}

QString PrintDialogController::GetJobTitle() const
{
    if (!m_index)
        return ToQString(m_view->GetPrintJobTitle());
    return GetText("Strings/ApplicationName") + u'_' +
           ToQString(XpDateTime::GetCurrentTime().GetLocaleString());
}

std::optional<XpString> PrintDialogController::ChooseTarget()
{
    m_printer.setFromTo(0, 0); // all pages
    if (IsPdf()) {
        QString name = GetJobTitle();
        // Of the date and the time: memory cards and other systems take neither.
        name.replace(u'/', u'-').replace(u':', u'-');
        // Dates have dots, too, and no extension behind them.
        const XpString title = m_index ? ToXpString(name) : XpGetFileTitle(ToXpString(name));
        const XpString proposal = XpGetDirectory(m_path) + title + ".pdf";
        const XpString path = RunNewFilePanel(
            GetText("PrintPreview/Title"), proposal,
            GetText("Strings/FileFilter/Pdf/Name") + QStringLiteral(" (*.pdf)"), ".pdf", this);
        return path.IsEmpty() ? std::nullopt : std::optional(path);
    }
    // Several pictures go to the chosen printer at once.
    if (!m_pluralItems.empty())
        return XpString();
    QPrintDialog dialog(&m_printer, this);
    dialog.setOption(QAbstractPrintDialog::PrintToFile, false);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, m_index != nullptr);
    dialog.setMinMax(1, m_index ? m_index->GetPageCount() : 1);
    return dialog.exec() == Accepted ? std::optional(XpString()) : std::nullopt;
}

void PrintDialogController::onPrint()
{
    const std::optional<XpString> pdfPath = ChooseTarget();
    if (!pdfPath)
        return;
    Print(*pdfPath);
    if (m_result == XpOK || (m_result == XpErrCancelled && !m_pluralItems.empty()))
        return accept();
    if (m_result == XpErrCancelled || m_result == XpErrNoObject)
        return; // the user knows why nothing was printed
    const XpString message = pdfPath->IsEmpty() ? BfGetString("Errors/Print/Failed")
                                                : BfGetErrorString(m_result, XpGetFileName(*pdfPath));
    MessageDialogController(ToQString(message), BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
}

void PrintDialogController::Print(const XpString& pdfPath)
{
    PrintJob job(m_printer, pdfPath, GetJobTitle());
    const int pictureCount = int(m_pluralItems.size());
    ProgressDialogController progress(pictureCount ? ProgressJob::PrintSeveral : ProgressJob::Print,
                                      std::max(pictureCount, 1), this);
    m_job = &job;
    m_progress = &progress;
    m_isWhole = m_radioPrintType->checkedId();
    std::jthread indexThread; // ends before what it uses goes
    // The progress dialog hears nothing before it runs.
    QTimer::singleShot(0, &progress, [&] {
        if (m_index)
            indexThread = std::jthread([this] { PrintIndexPages(); });
        else if (pictureCount)
            m_view->StartPluralPrint(m_pluralItems);
        else
            m_view->StartPrint();
    });
    progress.exec();
}

// The pages are painted where they are made: the main thread only shows how far they are.
bool PrintDialogController::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    if (const auto* picture = (*notification)->GetValueOf<BfPrintPicture>()) {
        const QImage image = WrapImage((*picture)->GetPrivateHandle());
        return AddPage([&](QPainter& painter, const QRect& target) {
            PaintPicturePage(painter, target, image, m_isWhole);
        });
    }
    if ((*notification)->GetCode() == BF_NOTIFY_PRINT_FINISHED)
        FinishPrint();
    return true;
}

bool PrintDialogController::AddPage(const PagePainter& paint)
{
    return !m_progress->_isAborted() && m_job->AddPage(paint);
}

void PrintDialogController::FinishPrint()
{
    if (!m_progress->_isAborted()) {
        m_result = m_job->Finish();
        return;
    }
    m_job->Stop();
    m_result = XpErrCancelled;
}

void PrintDialogController::PrintIndexPages()
{
    const int first = std::max(m_printer.fromPage(), 1);
    const int last = m_printer.toPage() ? m_printer.toPage() : m_index->GetPageCount();
    BcProblems problems;
    for (int page = first; page <= last; ++page) {
        const std::vector<PrintIndex::Entry> entries = m_index->LoadPage(page - 1);
        for (const PrintIndex::Entry& entry : entries)
            if (entry.thumbnail.isNull())
                problems[BcFindReadingProblem(entry.item->GetFile())].push_back(entry.item->GetPath());
        const bool isGoing = AddPage(
            [&](QPainter& painter, const QRect& target) { m_index->PaintPage(painter, target, entries); });
        if (!isGoing)
            break;
        BfViewPrintPreview::PostProgress(99 * (page - first + 1) / (last - first + 1));
    }
    FinishPrint();
    BfViewPrintPreview::PostProgress(100);
    if (m_result != XpErrCancelled)
        BcPostProblemMessage(problems);
}
