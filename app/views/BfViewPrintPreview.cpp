#include "BfViewPrintPreview.h"

#include "BcLbDocument.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "XpCropRotate.h"
#include "XpSingleLock.h"

namespace {

XpSharedPtr<BfNotification> MakeEvent(bfNotificationCode code, const XpSharedPtr<BfObject>& data = {})
{
    return std::make_shared<BfLightboxNotification>(nullptr, code, data, false, true);
}

// Loads the whole picture; null when that fails. A damaged JPEG or TIFF file may lack parts.
BfPrintPicture LoadPicture(const XpChosenFile& path, const std::stop_token& stop, BcProblems& problems)
{
    BcLbDocument file(path);
    const std::stop_callback stopFile(stop, [&file] { file.StopDevelopment(); });
    const BfPrintPicture picture = path.IsThere() ? file.CreateDevelopedPixmap(2) : nullptr;
    if (!picture)
        problems[BcFindReadingProblem(path, file.GetError())].push_back(path);
    return picture;
}

} // namespace

BfViewPrintPreview::BfViewPrintPreview()
{
    Observe();
}

void BfViewPrintPreview::Initialize(const XpSharedPtr<BfDocument>& document)
{
    SetDocument(document);
    SetPicture(MakePrintPreview(document),
               document->GetImage(0)->GetPixmapRect(BF_PIXMAP_DISPLAY, BF_RESOLUTION_FULL).Size());
}

void BfViewPrintPreview::SetDocumentFile(const XpChosenFile& path)
{
    m_chosenFile = path;
    m_file = std::make_unique<BcLbDocument>(path);
    BfPrintPicture preview;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", m_file->GetDisplayName()), [&] {
        (void)m_file->OpenEngineImage();
        preview = m_file->CreateDevelopedPixmap(1);
    });
    SetPicture(preview, m_file->GetImageSize());
}

void BfViewPrintPreview::SetPicture(const BfPrintPicture& preview, const XpSize& imageSize)
{
    m_previewSource = preview;
    m_imageSize = imageSize;
    SetPrintArea({{}, imageSize}, 0);
}

XpString BfViewPrintPreview::GetPrintJobTitle() const
{
    const XpSharedPtr<BfDocument> document = GetDocument();
    return document ? document->GetName() : m_file ? m_file->GetDisplayName() : XpString();
}

void BfViewPrintPreview::SetPrintArea(const XpRect& area, double angle)
{
    m_area = area;
    m_angle = angle;
    m_preview = CutPrintPicture(TurnPrintPicture(m_previewSource, angle), area, m_imageSize);
    UpdateUI();
}

void BfViewPrintPreview::StartPrint()
{
    Start([this](const Stop& stop) {
        const XpSharedPtr<BfDocument> document = GetDocument();
        BcProblems problems;
        BfPrintPicture picture =
            document ? MakePrintPicture(document, m_angle, stop) : LoadPicture(m_chosenFile, stop, problems);
        if (picture && !document)
            RotatePixmap(picture.get(), m_angle);
        PostProgress(50); // the other half is for printing the page
        picture = CutPrintPicture(picture, m_area, m_imageSize);
        if (picture && !stop.stop_requested())
            PrintPage(picture);
        if (!picture && problems.empty())
            problems[BC_PROBLEM_NO_MEMORY];
        return problems;
    });
}

void BfViewPrintPreview::StartPluralPrint(const BcThumbnailItems& items)
{
    Start([this, items](const Stop& stop) { return PrintItems(items, stop); });
}

void BfViewPrintPreview::Start(std::function<BcProblems(const Stop&)> print)
{
    const std::stop_source stop;
    {
        const XpSingleLock lock(&m_viewLock);
        m_stop = stop;
    }
    m_thread = {}; // the one before has ended, or does so now
    m_thread = std::jthread([this, print = std::move(print), stop = stop.get_token()] {
        BcProblems problems{{BC_PROBLEM_NO_MEMORY, {}}};
        try {
            problems = print(stop);
        } catch (const std::bad_alloc&) {
        }
        const bool isStopped = stop.stop_requested();
        if (isStopped)
            PostNotification(MakeEvent(BF_NOTIFY_PRINT_ABORTED));
        const auto finished = MakeEvent(BF_NOTIFY_PRINT_FINISHED);
        PostNotification(finished);
        PostProgress(100); // the end of a print of one page
        BfPostNotification(finished);
        if (const std::optional<XpString> message = BcDescribeProblems(problems); message && !isStopped)
            BfPostNotification(BfMakePrompt<BfNotificationWarning>(nullptr, BF_COMMAND_OPEN, *message));
    });
}

BcProblems BfViewPrintPreview::PrintItems(const BcThumbnailItems& items, const Stop& stop) const
{
    BcProblems problems;
    for (const XpSharedPtr<BcThumbnailItem>& item : items) {
        BfPostEvent({}, BF_NOTIFY_PRINT_ITEM_STARTED, BfMakeData(item->GetFileName()));
        const BfPrintPicture picture = LoadPicture(item->GetFile(), stop, problems);
        PostProgress(100);
        const bool isGoing = !stop.stop_requested() && (!picture || PrintPage(picture));
        BfPostProgress({}, BF_NOTIFY_PRINT_PROGRESS, 0);
        if (!isGoing)
            break;
    }
    return problems;
}

// False when the owner can't print any more.
bool BfViewPrintPreview::PrintPage(const BfPrintPicture& picture) const
{
    return PostNotification(MakeEvent(BF_NOTIFY_PRINT_NEW_PAGE, BfMakeData(picture)));
}

void BfViewPrintPreview::PostProgress(int percent)
{
    BfPostProgress({}, BF_NOTIFY_PRINT_RENDERING_PROGRESS, percent);
}

void BfViewPrintPreview::Update(const XpSharedPtr<BfNotification>& notification)
{
    const bfNotificationCode* const operation = notification->GetValueOf<bfNotificationCode>();
    if (notification->GetCode() != BF_NOTIFY_PROGRESS_ABORT || !operation || *operation != BF_COMMAND_PRINT)
        return;
    std::stop_source stop;
    {
        const XpSingleLock lock(&m_viewLock);
        stop = m_stop;
    }
    stop.request_stop(); // without the lock: it calls others
}
