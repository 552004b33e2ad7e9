#include "BfApplication.h"

#include "BcFolderViewController.h"
#include "BcLabelInfo.h"
#include "BcLbViewController.h"
#include "BcPreviewCache.h"
#include "BfConfiguration.h"
#include "BfDocument.h"
#include "BfDocumentController.h"
#include "BfDocumentManager.h"
#include "BfDocumentWriter.h"
#include "BfLensTable.h"
#include "BfOperationSettings.h"
#include "BfPriorityThreadGroupManager.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "VmEngine.h"
#include "XpPathText.h"
#include "XpRegistry.h"
#include "XpStandardFolders.h"
#include "XpTempFile.h"

#include <optional>

namespace {

std::unique_ptr<BfApplication> application;

struct Engine
{
    Engine() { quor_velmic::InitializeEngine(); }
    ~Engine()
    {
        quor_velmic::TerminateEngine();
        BfDocument::FinishDeletions();
    }
};

} // namespace

// Each part may use those above it, until its destructor ends.
struct BfApplication::Parts
{
    struct Browser
    {
        BcPreviewCache previews;
        BcLbViewController lightbox;
        BcFolderViewController folders;
    };

    BfNotificationManager notificationManager;
    Engine engine; // posts until it has ended
    BfOperationSettings operationSettings;
    BfStringsManager strings;
    BfLensTable lensTable;
    BfConfiguration configuration;
    std::unique_ptr<XpRegistry> registry;
    BfPriorityThreadGroupManager threadGroups;
    BfDocumentManager documentManager;
    BfDocumentController documentController;
    std::optional<Browser> browser; // made later: the application must be the first observer

    XpResult stringsResult = XpOK;
};

BfApplication::BfApplication() : m_parts(std::make_unique<Parts>())
{
    m_parts->stringsResult = m_parts->strings.LoadFromFile(XpGetResourcePath("Strings.xml"));
    (void)m_parts->lensTable.LoadFromFile(XpGetResourcePath("LensTable.xml")); // else lenses have no names
    (void)OpenRegistry("4.0");
    XpTempFile::SetKeptFileObserver([](const XpString& target, const XpString& kept) {
        BfPostEvent({}, BF_NOTIFY_SHOW_MESSAGE,
                    BfMakeData(BfFormatString("Errors/File/KeptBeside", XpGetFileName(target), kept)));
    });
    BfDocumentWriter::SetStarReader(
        [](const XpString& path) { return BcLabelInfo::GetInstance().ReadStars(path); });
    // The first observers are the last to be asked.
    m_parts->notificationManager.AddObserver(this);
    m_parts->notificationManager.AddObserver(&m_parts->documentManager);
    m_parts->notificationManager.AddObserver(&m_parts->documentController);
    m_parts->browser.emplace();
}

BfApplication::~BfApplication()
{
    m_parts->notificationManager.Stop();
    // While the manager can still tell these calls that the program ends: later, they would show messages.
    BfRunWaitingCalls();
}

void BfApplication::ReportProblemsOfStart() const
{
    if (m_parts->stringsResult != XpOK) // there is no table to look the text up in
        BfPostNotification(
            BfMakePrompt<BfNotificationError>(nullptr, bfNotificationCode(0), "Can't load Strings.xml"));
}

XpResult BfApplication::LoadConfiguration(const XpString& path)
{
    const XpResult result = m_parts->configuration.LoadFromFile(path);
    m_parts->configuration.LoadParameterPool();
    // The lightbox shows what the user had chosen.
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_UPDATE);
    return result;
}

XpResult BfApplication::SaveConfiguration(const XpString& path)
{
    return m_parts->configuration.SaveToFile(path);
}

void BfApplication::ChangeViewMode(int viewMode)
{
    const int previous = BfGetViewMode();
    if (const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent()) {
        if (previous == BF_VIEW_MODE_EDIT)
            document->StopRendering();
        else if (viewMode == BF_VIEW_MODE_EDIT)
            document->ResumeRendering();
    }
    m_parts->operationSettings.SetViewMode(viewMode);
    if (viewMode != BF_VIEW_MODE_EDIT)
        BcFolderViewController::SetDefaultMode(viewMode);
    BfPostLightboxEvent(BF_NOTIFY_VIEW_MODE_CHANGED);
}

XpResult BfApplication::OpenRegistry(const XpString& root)
{
    m_parts->registry = XpRegistry::Open(root, 0, XpRegistryRead | XpRegistryWrite);
    return m_parts->registry ? XpOK : XpErrGeneric;
}

XpRegistry* BfApplication::GetRegistry() const
{
    return m_parts->registry.get();
}

BfPriorityThreadGroupManager* BfApplication::GetPriorityThreadGroupManager() const
{
    return &m_parts->threadGroups;
}

void BfApplication::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (notification->IsCancelled())
        return;
    const bfNotificationType type = notification->GetNotificationType();
    const bool isForBrowser = type == BF_TYPE_LIGHTBOX || type == BF_TYPE_THUMBNAIL;
    if (type == BF_TYPE_INTERNAL || (!isForBrowser && !notification->IsHandled()))
        PostNotification(notification);
    notification->SetHandled(true);
}

void BfCreateApplication()
{
    application = std::make_unique<BfApplication>();
}

void BfDestroyApplication()
{
    application.reset();
}

void BfChangeViewMode(int viewMode)
{
    BfGetApplication()->ChangeViewMode(viewMode);
}

std::unique_ptr<XpRegistry> BfOpenRegistryKeyForRead(const XpString& name)
{
    return XpRegistry::OpenSubKey(BfGetApplication()->GetRegistry(), name, XpRegistryRead);
}

std::unique_ptr<XpRegistry> BfOpenRegistryKeyForWrite(const XpString& name)
{
    return XpRegistry::OpenSubKey(BfGetApplication()->GetRegistry(), name, XpRegistryRead | XpRegistryWrite);
}
