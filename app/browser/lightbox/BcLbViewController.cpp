#include "BcLbViewController.h"

#include "BcLbFileWatch.h"
#include "BfConfiguration.h"
#include "BfOperationSettings.h"

#include <array>

namespace {

// While an arrow key is held down, no picture is shown as long as this.
constexpr auto glance = std::chrono::milliseconds(100);
constexpr auto timeBetweenLooks = std::chrono::seconds(1);

// Releases a lock for the length of a scope.
class Unlocked
{
public:
    explicit Unlocked(std::unique_lock<std::mutex>& lock) : m_lock(lock) { m_lock.unlock(); }
    ~Unlocked() { m_lock.lock(); }
    Unlocked(const Unlocked&) = delete;
    Unlocked& operator=(const Unlocked&) = delete;

private:
    std::unique_lock<std::mutex>& m_lock;
};

template <class Value>
void Store(void (BfConfiguration::*set)(Value), Value value)
{
    if (BfConfiguration* configuration = BfGetConfiguration())
        (configuration->*set)(value);
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_UPDATE);
}

} // namespace

BcLbViewController::BcLbViewController()
    : m_watcher([this] { WatchFiles(); }), m_developer([this] { DevelopPictures(); }),
      m_dropper([this] { DropFormerPictures(); })
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->AddObserver(this);
}

BcLbViewController::~BcLbViewController()
{
    if (BfNotificationManager* manager = BfGetNotificationManager())
        manager->RemoveObserver(this);
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
        if (m_opening)
            m_opening->StopDevelopment();
    }
    m_changed.notify_all();
    m_dropper.join();
    m_watcher.join();
    if (const XpSharedPtr<BcLbDocument> document = GetDocument())
        document->StopDevelopment();
    m_developer.join();
}

void BcLbViewController::Update(const XpSharedPtr<BfNotification>& notification)
{
    if (notification->GetCode() != BF_NOTIFY_VIEW_MODE_CHANGED)
        return;
    {
        const std::lock_guard lock(m_mutex); // or the watcher, about to wait, would miss it
    }
    m_changed.notify_all();
}

void BcLbViewController::SetCurrentFile(const XpString& path)
{
    {
        const std::lock_guard lock(m_mutex);
        if (path == m_path)
            return;
        m_path = path;
        m_chosenAt = Clock::now();
    }
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_UPDATE); // before the events of the opened file
    ReloadFile();
}

void BcLbViewController::ReloadFile()
{
    {
        const std::lock_guard lock(m_mutex);
        m_isOpeningDue = true;
    }
    m_changed.notify_all();
}

void BcLbViewController::TryAgain()
{
    const XpSharedPtr<BcLbDocument> document = GetDocument();
    if (document && document->GetError() != XpOK)
        ReloadFile();
}

XpSharedPtr<BcLbDocument> BcLbViewController::GetDocument() const
{
    const std::lock_guard lock(m_mutex);
    return m_document;
}

void BcLbViewController::ExpectOwnWrite()
{
    const std::lock_guard lock(m_mutex);
    m_isOwnWriteAwaited = true;
}

void BcLbViewController::SetPaneSize(const XpSize& size)
{
    if (size.w <= 0 || size.h <= 0)
        return;
    bool isChanged = false;
    {
        const std::lock_guard lock(m_mutex);
        m_paneSize = size;
        isChanged = m_document && m_document->ChangeViewport(
                                      [&](BcLbViewport& viewport) { return viewport.SetPaneSize(size); });
    }
    if (isChanged)
        BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
}

void BcLbViewController::Scroll(int dx, int dy)
{
    ChangeViewport([&](BcLbViewport& viewport) { return viewport.Scroll(dx, dy); },
                   BF_NOTIFY_LIGHTBOX_REDRAW);
}

void BcLbViewController::ZoomIn()
{
    ChangeViewport(&BcLbViewport::ZoomIn, BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
}

void BcLbViewController::ZoomOut()
{
    ChangeViewport(&BcLbViewport::ZoomOut, BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
}

void BcLbViewController::FitToWindow()
{
    ChangeViewport(&BcLbViewport::FitToWindow, BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
}

void BcLbViewController::ActualPixels()
{
    ChangeViewport(&BcLbViewport::ActualPixels, BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
}

void BcLbViewController::ChangeViewport(const std::function<bool(BcLbViewport&)>& change,
                                        bfNotificationCode event)
{
    const XpSharedPtr<BcLbDocument> document = GetDocument();
    if (document && document->ChangeViewport(change))
        BfPostLightboxEvent(event);
}

void BcLbViewController::SetShowNavigator(bool isShown)
{
    Store(&BfConfiguration::SetShowNavigator, isShown);
}

void BcLbViewController::SetShowHistogram(bool isShown)
{
    Store(&BfConfiguration::SetShowHistogram, isShown);
}

void BcLbViewController::SetGridMode(int mode)
{
    Store(&BfConfiguration::SetGridMode, mode);
}

int BcLbViewController::GetGridSpacing()
{
    constexpr std::array spacings = {0, 20, 50, 100};
    const BfConfiguration* configuration = BfGetConfiguration();
    return configuration ? spacings[size_t(configuration->GetGridMode())] : 0;
}

bool BcLbViewController::IsGridVisible() const
{
    const XpSharedPtr<BcLbDocument> document = GetDocument();
    const BcLbLayout layout = document ? document->GetLayout() : BcLbLayout();
    return layout.imageSize.w > 0 && layout.zoom * GetGridSpacing() >= 400;
}

void BcLbViewController::SetShowParameters(bool isShown)
{
    m_isShowingParameters = isShown;
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_UPDATE);
}

bool BcLbViewController::IsParametersViewShown() const
{
    if (!m_isShowingParameters || BfGetViewMode() != BF_VIEW_MODE_LIGHTBOX || !m_imageView.HasParameters())
        return false;
    const std::lock_guard lock(m_mutex);
    return !m_path.IsEmpty() && (!m_document || m_document->GetError() == XpOK);
}

BcLbViewController::Task BcLbViewController::FindTask() const
{
    if (m_isOpeningDue)
        return Task::Open;
    if (!m_document)
        return Task::Wait;
    // Another layout needs the memory more, and may change the file.
    const bool isInView = BfGetViewMode() == BF_VIEW_MODE_LIGHTBOX;
    if (m_document->IsStopped())
        return isInView ? Task::Open : Task::Wait;
    return isInView ? Task::Watch : Task::Release;
}

void BcLbViewController::WatchFiles()
{
    BcLbFileWatch watch;
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        switch (FindTask()) {
        case Task::Wait:
            m_changed.wait(lock);
            break;
        case Task::Open:
            OpenFile(lock, watch);
            break;
        case Task::Release: {
            const XpSharedPtr<BcLbDocument> document = m_document;
            m_isOutOfView = true;
            const Unlocked unlocked(lock);
            (void)document->ReleaseEngineImages();
            break;
        }
        case Task::Watch:
            WatchFile(lock, watch);
            break;
        }
    }
}

void BcLbViewController::OpenFile(std::unique_lock<std::mutex>& lock, BcLbFileWatch& watch)
{
    m_isOpeningDue = false;
    m_isOwnWriteAwaited = false;
    XpSharedPtr<BcLbDocument> document;
    if (!m_path.IsEmpty())
        document = std::make_shared<BcLbDocument>(m_path);
    m_opening = document;
    {
        XpSharedPtr<BcLbDocument> former = m_document;
        const Unlocked unlocked(lock);
        if (former)
            former->StopDevelopment();
        former.reset(); // destroyed here, without the lock, if nobody else holds it
        if (document) {
            watch.Start(document->GetFilePath());
            (void)document->LoadProperties(false);
            document->LoadPreview();
        }
    }
    m_opening.reset();
    if (document && document->IsStopped())
        return;
    m_isDevelopmentDue = bool(document);
    Install(lock, std::move(document));
}

bool BcLbViewController::IsFormer(const BcLbDocument* document) const
{
    return !(m_path == (document ? document->GetFilePath() : XpString()));
}

// While the user passes over pictures quickly, the former picture may stay under the name of the next. Later,
// it must go, or the user would act on another picture than the one on the screen.
void BcLbViewController::DropFormerPictures()
{
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        const bool isOpeningLate = m_opening && IsFormer(m_opening.get()) && !m_opening->IsStopped();
        const bool isDocumentLate = IsFormer(m_document.get());
        if (!isOpeningLate && !isDocumentLate) {
            m_changed.wait(lock);
        } else if (const Clock::time_point end = m_chosenAt + glance; !m_isOutOfView && Clock::now() < end) {
            m_changed.wait_until(lock, end);
        } else {
            if (isOpeningLate)
                m_opening->StopDevelopment();
            if (isDocumentLate) {
                m_isDevelopmentDue = false;
                Install(lock, m_path.IsEmpty() ? nullptr : std::make_shared<BcLbDocument>(m_path));
            }
        }
    }
}

void BcLbViewController::Install(std::unique_lock<std::mutex>& lock, XpSharedPtr<BcLbDocument> document)
{
    if (document) {
        const bool isReload = m_document && m_document->GetFilePath() == document->GetFilePath();
        const BcLbViewport old = isReload ? m_document->GetViewport() : BcLbViewport();
        (void)document->ChangeViewport([&](BcLbViewport& viewport) {
            const XpSize imageSize = viewport.GetLayout().imageSize;
            viewport = old;
            (void)viewport.SetImageSize(imageSize);
            return viewport.SetPaneSize(m_paneSize);
        });
    }
    m_document.swap(document);
    m_isOutOfView = false;
    m_shownSince = Clock::now();
    m_changed.notify_all();
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED); // before the events of its development

    const Unlocked unlocked(lock);
    if (document)
        document->StopDevelopment();
    document.reset(); // which may take a while
}

void BcLbViewController::WatchFile(std::unique_lock<std::mutex>& lock, BcLbFileWatch& watch)
{
    if (m_changed.wait_for(lock, timeBetweenLooks) == std::cv_status::no_timeout || FindTask() != Task::Watch)
        return; // there may be no document any more
    if (std::exchange(m_isOwnWriteAwaited, false))
        watch.ExpectOwnWrite();
    BcLbFileWatch::Change change{};
    {
        XpSharedPtr<BcLbDocument> document = m_document;
        const Unlocked unlocked(lock);
        change = watch.Look();
        if (change == BcLbFileWatch::Change::OwnWrite)
            (void)document->LoadProperties(true);
        document.reset();
    }
    if (change != BcLbFileWatch::Change::Outside || m_isOpeningDue)
        return;
    OpenFile(lock, watch);
    const Unlocked unlocked(lock);
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_DOCUMENT_OPENED);
}

void BcLbViewController::DevelopPictures()
{
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        const Clock::time_point due = m_shownSince + glance;
        if (!m_isDevelopmentDue) {
            m_changed.wait(lock);
        } else if (Clock::now() < due) {
            m_changed.wait_until(lock, due);
        } else {
            m_isDevelopmentDue = false;
            if (!(m_document->GetFilePath() == m_path))
                continue; // the user has gone on, and a slow disk still reads the next one
            XpSharedPtr<BcLbDocument> document = m_document;
            const Unlocked unlocked(lock);
            Develop(*document);
            document.reset(); // destroyed here, without the lock, if nobody else holds it
        }
    }
}

void BcLbViewController::Develop(BcLbDocument& document)
{
    if (document.IsStopped() || !document.LoadProperties(false))
        return;
    if (document.IsRaw())
        BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_PREVIEW_READY);
    const BcLbLayout before = document.GetLayout();
    if (!document.DevelopAndWait()) {
        if (!document.IsStopped())
            BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_UPDATE);
        return;
    }
    (void)document.GetFrame(); // the first one takes the longest
    if (document.GetLayout() != before)
        BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED);
    BfPostLightboxEvent(BF_NOTIFY_LIGHTBOX_RENDERED);
}
