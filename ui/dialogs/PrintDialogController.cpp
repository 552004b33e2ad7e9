#include "PrintDialogController.h"

#include "BfApplication.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "ButtonRow.h"
#include "DialogForm.h"
#include "IconLabel.h"
#include "Icons.h"
#include "Look.h"
#include "MessageDialogController.h"
#include "NewFilePanel.h"
#include "PrintDialogPreviewView.h"
#include "PrintIndex.h"
#include "PrintServer.h"
#include "PrinterDialogs.h"
#include "ProgressDialogController.h"
#include "RadioGroup.h"
#include "ScreenColors.h"
#include "TextLabel.h"
#include "Texts.h"
#include "TrimmingRows.h"
#include "XpPathText.h"
#include "XpRegistry.h"

#include <QApplication>
#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QTimer>

namespace {

constexpr int menuWidth = 200;
constexpr double serverPatience = 2; // seconds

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

    m_choice = s_choice;
    m_choice.orientation = imageSize.w >= imageSize.h ? QPageLayout::Landscape : QPageLayout::Portrait;
    m_choice.pagesPerSheet = 0; // the first choice, a single page: the preview can't show several
    m_printerName = s_printerName;
    FindPrinters();
    LoadSettings();
    ShowPicture();
}

void PrintDialogController::AddPageRows()
{
    connect(m_comboPrinter, &QComboBox::activated, this,
            [this] { onSelectPrinter(m_comboPrinter->currentData().toString()); });
    connect(m_comboPaper, &QComboBox::activated, this, [this](int index) {
        m_choice.paper = m_papers[size_t(index)];
        m_choice.margins.reset();
        ShowPaper();
    });
    auto* portrait = new QRadioButton(GetText("PrintPreview/Portrait"));
    auto* landscape = new QRadioButton(GetText("PrintPreview/Landscape"));
    m_radioPaperOrientation->addButton(portrait, QPageLayout::Portrait);
    m_radioPaperOrientation->addButton(landscape, QPageLayout::Landscape);
    connect(m_radioPaperOrientation, &RadioGroup::idClicked, this, [this](int orientation) {
        m_choice.orientation = QPageLayout::Orientation(orientation);
        ShowPaper();
    });
    for (QComboBox* menu : {m_comboPrinter, m_comboPaper}) {
        menu->setMinimumWidth(menuWidth);
        menu->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    }
    auto* reason = new TextLabel(GetText("PrintPreview/NoPrinters"));
    reason->setWordWrap(true);
    auto* setup = new QPushButton(GetText("PrintPreview/PageSetup"));
    connect(setup, &QPushButton::clicked, this, &PrintDialogController::onPageSetup);

    m_form->AddGroup(GetText("PrintPreview/Page"));
    m_form->AddRow(GetText("PrintPreview/Printer"), m_comboPrinter);
    m_noPrinters =
        m_form->AddRow({}, {new IconLabel(Icons::Get("warning", Look::warning), Look::iconSize), reason});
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
    // Only a single picture can fill the page or be trimmed.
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
    s_printerName = m_printerName;
    s_choice = m_choice;
    const bool isActive = QApplication::applicationState() == Qt::ApplicationActive;
    QDialog::done(result);
    // The progress dialog may have gone just before: some desktops then leave the keyboard to nobody.
    if (isActive && parentWidget())
        parentWidget()->activateWindow();
}

void PrintDialogController::FindPrinters()
{
    std::optional<PrintServer::Printers> printers;
    std::optional<Printer> printer = Printer::MakePdf();
    BfRunSlowWork(BfGetString("PrintPreview/FindPrinters"), [&] {
        PrintServer server(serverPatience);
        printers = server.FindPrinters();
        if (!printers || printers->names.isEmpty() || m_printerName == QString())
            return;
        const bool isThere = m_printerName && printers->names.contains(*m_printerName);
        const QString first =
            printers->defaultName.isEmpty() ? printers->names.front() : printers->defaultName;
        printer = server.GetPrinter(isThere ? *m_printerName : first);
    });
    if (!printers || !printer)
        return ShowNoPrinters();
    m_comboPrinter->clear();
    for (const QString& name : printers->names)
        m_comboPrinter->addItem(name, name);
    m_comboPrinter->addItem(GetText("PrintPreview/PdfFile"), QString());
    m_form->setRowVisible(m_noPrinters, false);
    if (printer->name != m_printerName)
        m_choice.margins.reset(); // they were chosen for another printer
    ShowPrinter(*printer);
}

void PrintDialogController::ShowNoPrinters()
{
    m_comboPrinter->clear();
    m_comboPrinter->addItem(GetText("PrintPreview/PdfFile"), QString());
    m_form->setRowVisible(m_noPrinters, true);
    m_choice.margins.reset();
    ShowPrinter(Printer::MakePdf());
}

bool PrintDialogController::onSelectPrinter(const QString& name)
{
    std::optional<Printer> printer = Printer::MakePdf();
    bool isAnswering = true;
    if (!name.isEmpty())
        BfRunSlowWork(BfGetString("PrintPreview/FindPrinters"), [&] {
            PrintServer server(serverPatience);
            printer = server.GetPrinter(name);
            isAnswering = server.IsAnswering();
        });
    if (!printer) {
        isAnswering ? FindPrinters() : ShowNoPrinters();
        return false;
    }
    m_printerName = name;
    if (name != m_printer.name)
        m_choice.margins.reset();
    ShowPrinter(*printer);
    return true;
}

void PrintDialogController::ShowPrinter(const Printer& printer)
{
    m_printer = printer;
    m_comboPrinter->setCurrentIndex(m_comboPrinter->findData(printer.name));
    ShowPaper();
}

void PrintDialogController::onPageSetup()
{
    if (!onSelectPrinter(m_printer.name))
        return;
    RunPageSetup(m_printer, m_choice, this);
    m_comboPaper->setFocus(); // where Return prints, and doesn't open the page setup again
    ShowPaper();
}

void PrintDialogController::ShowPaper()
{
    const PrinterPage page = m_printer.GetPage(m_choice);
    m_papers = m_printer.papers;
    auto current = std::ranges::find(m_papers, page.paper.key, &PrinterPaper::key);
    if (current == m_papers.end())
        current = m_papers.insert(m_papers.begin(), page.paper);
    const auto index = int(current - m_papers.begin());
    m_comboPaper->clear();
    for (const PrinterPaper& paper : m_papers)
        m_comboPaper->addItem(DescribePaper(paper.size));
    m_comboPaper->setCurrentIndex(index);
    m_radioPaperOrientation->Show(m_choice.orientation);
    m_viewPreview->setCurrentPrintInfo(page.layout);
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

// Shows the first page in the preview, once its files have been read.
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

std::optional<PrintTarget> PrintDialogController::ChooseTarget()
{
    m_pages = {};
    if (m_printer.IsPdf())
        return ChoosePdfFile();
    if (!onSelectPrinter(m_printer.name)) // it may have gone meanwhile
        return {};
    // Several pictures are printed without a further dialog.
    if (!m_pluralItems.empty())
        return PrintTarget{{}, m_printer.name, m_printer.options};
    const std::optional<PrinterAnswers> answers = RunPrinterDialog(
        m_printer, m_choice, [this](const QString& name) { return onSelectPrinter(name); },
        m_index ? m_index->GetPageCount() : 1, this);
    ShowPaper();
    if (!answers)
        return {};
    m_pages = answers->pages;
    return PrintTarget{{}, m_printer.name, answers->options};
}

std::optional<PrintTarget> PrintDialogController::ChoosePdfFile()
{
    QString name = GetJobTitle();
    // The title may hold a date and a time, with characters that memory cards and other systems don't allow.
    name.replace(u'/', u'-').replace(u':', u'-');
    // The title of an index ends with a date, whose dots don't begin an extension.
    const XpString title = m_index ? ToXpString(name) : XpGetFileTitle(ToXpString(name));
    const XpString proposal = XpGetDirectory(m_path) + title + ".pdf";
    const XpString path =
        RunNewFilePanel(GetText("PrintPreview/Title"), proposal,
                        GetText("Strings/FileFilter/Pdf/Name") + QStringLiteral(" (*.pdf)"), ".pdf", this);
    return path.IsEmpty() ? std::nullopt : std::optional(PrintTarget{path, {}, {}});
}

void PrintDialogController::onPrint()
{
    const std::optional<PrintTarget> target = ChooseTarget();
    if (!target)
        return;
    Print(*target);
    if (m_result == XpOK || (m_result == XpErrCancelled && !m_pluralItems.empty()))
        return accept();
    if (m_result == XpErrCancelled || m_result == XpErrNoObject)
        return; // the user knows why nothing was printed
    const XpString& path = target->pdfPath;
    const XpString message =
        path.IsEmpty() ? BfGetString("Errors/Print/Failed") : BfGetErrorString(m_result, XpGetFileName(path));
    MessageDialogController(ToQString(message), BF_PROMPT_OK | BF_PROMPT_ICON_ERROR)._doModal();
}

void PrintDialogController::Print(const PrintTarget& target)
{
    PrintJob job(m_printer.GetPage(m_choice), target, GetJobTitle());
    const int pictureCount = int(m_pluralItems.size());
    ProgressDialogController progress(pictureCount ? ProgressJob::PrintSeveral : ProgressJob::Print,
                                      std::max(pictureCount, 1), this);
    m_job = &job;
    m_progress = &progress;
    m_isWhole = m_radioPrintType->checkedId();
    std::jthread indexThread; // declared last, so that it ends before what it uses is destroyed
    // Begins the work from the event loop of the progress dialog, which hears nothing before.
    QTimer::singleShot(0, &progress, [&] {
        // Not earlier: if the program had to end before, it would wait for work that hasn't begun.
        m_fileWork = BfBeginFileWork();
        if (m_index)
            indexThread = std::jthread([this] { PrintIndexPages(); });
        else if (pictureCount)
            m_view->StartPluralPrint(m_pluralItems);
        else
            m_view->StartPrint();
    });
    progress.exec();
}

// Paints each page on the thread that has made it. The main thread only shows how far the work is.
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
    const std::unique_ptr<XpUrgentWork::Run> untilItIsPrinted = std::move(m_fileWork);
    if (!m_progress->_isAborted()) {
        m_progress->ShowPrinting();
        m_result = m_job->Finish([this] { return m_progress->_isAborted(); });
        return;
    }
    m_job->Stop();
    m_result = XpErrCancelled;
}

void PrintDialogController::PrintIndexPages()
{
    std::vector<int> pages;
    for (int page = 1; page <= m_index->GetPageCount(); ++page)
        if (m_pages.isEmpty() || m_pages.contains(page))
            pages.push_back(page);
    BcProblems problems;
    const auto isThere = [](const PrintIndex::Entry& entry) { return !entry.thumbnail.isNull(); };
    for (size_t done = 0; done < pages.size() && !m_progress->_isAborted(); ++done) {
        const std::vector<PrintIndex::Entry> entries = m_index->LoadPage(pages[done] - 1);
        for (const PrintIndex::Entry& entry : entries)
            if (!isThere(entry))
                problems[BcFindReadingProblem(entry.item->GetFile(), entry.error)].push_back(
                    entry.item->GetPath());
        if (std::ranges::none_of(entries, isThere))
            continue; // an empty page is a waste of paper
        const bool isGoing = AddPage(
            [&](QPainter& painter, const QRect& target) { m_index->PaintPage(painter, target, entries); });
        if (!isGoing)
            break;
        BfViewPrintPreview::PostProgress(int(99 * (done + 1) / pages.size()));
    }
    FinishPrint();
    BfViewPrintPreview::PostProgress(100);
    if (m_result != XpErrCancelled)
        BcPostProblemMessage(problems);
}
