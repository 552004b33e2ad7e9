#include "BmWindowController.h"

#include "ApplicationController.h"
#include "BcFolderViewController.h"
#include "BfApplication.h"
#include "BfDocument.h"
#include "BfDocumentManager.h"
#include "BfOperationSettings.h"
#include "BfPixelInformation.h"
#include "BfPriorityThreadGroupManager.h"
#include "BfStringsManager.h"
#include "BmApplication.h"
#include "BmDocumentController.h"
#include "BmEditView.h"
#include "BmToolBar.h"
#include "BmView.h"
#include "CBcThumbnailBrowser.h"
#include "IBmBrowserView.h"
#include "IBmNavigatorPanel.h"
#include "IBmSidePanel.h"
#include "PlaceToolWindow.h"
#include "Texts.h"
#include "XpPathText.h"
#include "XpUserDefaults.h"

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QMenuBar>
#include <QScreen>
#include <QStackedWidget>

#include <utility>

namespace {

constexpr QSize firstSize{1440, 900};
constexpr int titleBar = 40;    // enough for that of any common desktop
constexpr int hiddenColumn = 2; // as stored in "windowType"

int GetStored(const char* key, int otherwise)
{
    int value = otherwise;
    (void)XpUserDefaults::GetStandard().Get(key, &value);
    return value;
}

} // namespace

BmWindowController::BmWindowController(const BmParts& parts, BmDocumentController& files)
    : m_parts(parts), m_files(files), m_pages(new QStackedWidget), m_editView(new BmEditView)
{
    setContextMenuPolicy(Qt::NoContextMenu); // with Qt's own menu, the user could hide the toolbars
    BmApplication::Get().GetActions().FillMenuBar(menuBar());
    for (const int viewMode : {BF_VIEW_MODE_THUMBNAIL, BF_VIEW_MODE_LIGHTBOX, BF_VIEW_MODE_EDIT}) {
        BmToolBar*& bar = m_toolBars[viewMode - 1];
        bar = new BmToolBar(viewMode);
        addToolBar(bar);
        bar->hide();
    }
    MakePages();
    if (parts.makeNavigator)
        m_navigator = parts.makeNavigator(m_editView->GetPicture());
    if (parts.makeStoredSettings)
        m_storedSettings = parts.makeStoredSettings(this);
    Connect();

    RestorePlace();
    KeepWindowsOnScreens(this);
    m_isNavigatorWanted = GetStored("showNavigator", 1);
    if (m_navigator)
        m_navigator->setShowStatus(m_isNavigatorWanted);
    _setHidePalettes(GetStored("windowType", 0) == hiddenColumn);
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser()) {
        browser->SetSortKey(GetStored("sortKey", SORT_BY_FOLDER));
        browser->SetSortAscending(GetStored("sortAscending", true));
    }
    reInitialize({});
    ShowFiles();
}

BmWindowController::~BmWindowController() = default;

void BmWindowController::MakePages()
{
    auto* const browserPage = new QWidget;
    auto* const browserLayout = new QHBoxLayout(browserPage);
    browserLayout->setContentsMargins(0, 0, 0, 0);
    if (m_parts.makeBrowser) {
        m_browser = m_parts.makeBrowser(browserPage);
        browserLayout->addWidget(m_browser->GetWidget());
    }
    auto* const editPage = new QWidget;
    auto* const editLayout = new QHBoxLayout(editPage);
    editLayout->setContentsMargins(0, 0, 0, 0);
    editLayout->setSpacing(0);
    editLayout->addWidget(m_editView, 1);
    if (m_parts.makeSidePanel) {
        m_sidePanel = m_parts.makeSidePanel(editPage);
        editLayout->addWidget(m_sidePanel->GetWidget());
    }
    m_pages->addWidget(browserPage);
    m_pages->addWidget(editPage);
    setCentralWidget(m_pages);
}

void BmWindowController::Connect()
{
    connect(&m_files, &BmDocumentController::DocumentChanged, this, &BmWindowController::reInitialize);
    connect(&m_files, &BmDocumentController::FilesChanged, this, &BmWindowController::ShowFiles);
    connect(&m_files, &BmDocumentController::FolderOpened, this, &BmWindowController::ShowFolder);
    connect(m_editView, &BmEditView::OpenClicked, &m_files, &BmDocumentController::AskForFiles);
    connect(m_editView, &BmEditView::FilesDropped, &m_files,
            [this](const QStringList& paths) { m_files.OpenFiles(paths); });
    connect(m_editView->GetTabs(), &BmTabSlipView::Chosen, &m_files, &BmDocumentController::Choose);
    connect(m_editView->GetTabs(), &BmTabSlipView::CloseClicked, &m_files, &BmDocumentController::Close);
    // When the focused control is disabled or hidden, the focus can get lost: then the pictures take it.
    const auto takeKeys = [this] {
        QWidget* const picture = m_editView->GetPicture();
        QWidget* const shown =
            m_browser && m_browser->GetWidget()->isVisible() ? m_browser->GetWidget() : picture;
        if (!QApplication::focusWidget() && isActiveWindow() && shown->isVisible())
            shown->setFocus();
    };
    connect(qApp, &QApplication::focusChanged, this, takeKeys, Qt::QueuedConnection);
    // The user may come back from another program by a floating palette: then this window isn't activated.
    connect(qApp, &QApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            m_files.LookForChanges();
    });
    for (BmView* const pane : {m_editView->GetPicture(), m_editView->GetCopy()})
        connect(pane, &BmView::PointerLeft, this, [this] { ShowReadout(); });
}

// Layouts

void BmWindowController::changeViewMode(int viewMode, bool qmxKTRunning)
{
    const int former = BfGetViewMode();
    if (viewMode != former)
        ShowLayout(viewMode);
    if (viewMode != BF_VIEW_MODE_EDIT) {
        if (former == BF_VIEW_MODE_EDIT)
            ShowFolderOfDocument();
    } else if (qmxKTRunning) {
        if (const XpSharedPtr<BcThumbnailItem> picture = BfGetThumbnailBrowser()->GetCurrentItem())
            m_files.OpenFiles({ToQString(picture->GetPath())});
    } else if (former != viewMode) {
        m_files.LookForChanges();
    }
}

void BmWindowController::ShowLayout(int viewMode)
{
    const int former = BfGetViewMode();
    BfChangeViewMode(viewMode);
    for (int i = 0; i < 3; ++i)
        m_toolBars[i]->setVisible(i + 1 == viewMode);
    m_pages->setCurrentIndex(viewMode == BF_VIEW_MODE_EDIT);
    // The window of stored settings is only for the edit layout: they are applied to the picture there.
    if (m_storedSettings && former == BF_VIEW_MODE_EDIT)
        m_wereStoredSettingsShown = m_storedSettings->isVisible();
    if (m_storedSettings)
        m_storedSettings->setVisible(viewMode == BF_VIEW_MODE_EDIT && m_wereStoredSettingsShown);
    if (m_browser)
        m_browser->updateView();
    ShowTitle();
    BmApplication::Get()._checkCommandUI();
}

void BmWindowController::ShowFolderOfDocument()
{
    if (!std::exchange(m_wasFileOpen, m_files.GetChosen() != nullptr))
        return; // the user has only seen that none is open
    const XpString picture = BfGetDocumentManager()->GetCurrentPath();
    XpString folder = XpGetDirectory(picture);
    XpRemoveTrailingSlash(folder);
    if (m_browser && !folder.IsEmpty() && !(folder == BfGetFolderViewController()->GetFolder()))
        m_browser->expandFolder(folder);
    if (CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser())
        browser->ReturnFrom(picture);
}

void BmWindowController::ShowFolder(const XpString& path)
{
    if (BfGetViewMode() == BF_VIEW_MODE_EDIT)
        changeViewMode(BcFolderViewController::GetDefaultMode(), false);
    if (m_browser)
        m_browser->expandFolder(path);
}

void BmWindowController::reInitialize(const XpSharedPtr<BfDocument>& document)
{
    m_frame->SetDocument(document);
    m_developed = 100;
    {
        XpSharedPtr<BfNotification> former; // destroyed after the lock is released
        const std::lock_guard lock(m_readoutMutex);
        m_pixelAnswer.swap(former);
    }
    m_editView->SetDocument(document);
    if (m_sidePanel) {
        m_sidePanel->_enable(document != nullptr);
        if (document) {
            m_sidePanel->_reinitialize(document->GetFileKind());
            _enablePalettesByAsShot(document->GetFileKind() == BF_FILE_KIND_RAW &&
                                    document->GetVersionStack()->GetEditedId() ==
                                        BfVersionStack::AsShotVersionId());
        }
    }
    ShowReadout();
    BmApplication::Get()._checkCommandUI();
}

void BmWindowController::ShowFiles()
{
    const BmDocumentController::Summary& chosen = m_files.GetChosen();
    m_wasFileOpen |= chosen != nullptr;
    m_editView->GetTabs()->Show(m_files.GetFiles(), chosen);
    if (!m_files.GetFault().IsEmpty())
        m_editView->ShowFault(ToQString(m_files.GetFault()));
    else if (!chosen)
        m_editView->ShowNoDocument();
    ShowTitle();
    BmApplication::Get()._checkCommandUI();
}

void BmWindowController::ShowTitle()
{
    const QString program = GetText("Strings/ApplicationName");
    const BmDocumentController::Summary& chosen = m_files.GetChosen();
    const bool isFileShown = chosen && BfGetViewMode() == BF_VIEW_MODE_EDIT;
    setWindowTitle(isFileShown ? ToQString(chosen->m_name) + " - " + program : program);
}

// Palettes

int BmWindowController::_windowType() const
{
    return m_arePalettesHidden ? hiddenColumn : 0;
}

void BmWindowController::_setHidePalettes(bool isHidden)
{
    m_arePalettesHidden = isHidden;
    if (!m_sidePanel)
        return;
    QWidget* const focus = focusWidget();
    if (isHidden && focus && m_sidePanel->GetWidget()->isAncestorOf(focus))
        m_editView->GetPicture()->setFocus(); // the toolkit would give it to the zoom
    m_sidePanel->GetWidget()->setVisible(!isHidden);
    m_sidePanel->_setHiddenPalettes(isHidden);
    BmApplication::Get()._checkCommandUI();
}

void BmWindowController::_resetPalettes()
{
    m_sidePanel->_resetPalettes();
}

void BmWindowController::_updatePalettes()
{
    if (m_sidePanel)
        m_sidePanel->_updatePalettes();
}

void BmWindowController::_enablePalettesByAsShot(bool asShot)
{
    if (m_sidePanel)
        m_sidePanel->_enableByAsShot(asShot);
}

void BmWindowController::_resetInformationStatus()
{
    BmApplication::Get()._checkCommandUI();
}

void BmWindowController::_toggleInformationVisible()
{
    if (m_sidePanel)
        m_sidePanel->_toggleInformationVisible();
    _resetInformationStatus();
}

bool BmWindowController::IsInformationShown() const
{
    return m_sidePanel && m_sidePanel->_informationStatus();
}

void BmWindowController::ToggleNavigator()
{
    m_isNavigatorWanted = !m_isNavigatorWanted;
    m_navigator->setShowStatus(m_isNavigatorWanted);
}

bool BmWindowController::AreStoredSettingsShown() const
{
    return m_storedSettings && m_storedSettings->isVisible();
}

void BmWindowController::ToggleStoredSettings()
{
    m_storedSettings->setVisible(!m_storedSettings->isVisible());
}

// The readout

bool BmWindowController::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    switch ((*notification)->GetCode()) {
    case BF_NOTIFY_TWO_PANE_CHANGED:
        CallOnMainThread(this, [this] { m_editView->UpdateCompareView(); });
        break;
    case BF_NOTIFY_RENDERING_PROGRESS:
        // Each tile sends this. The text only changes every 10 %, which takes the window less time.
        if (const auto* progress = dynamic_cast<const BfNotificationProgress*>(notification->get());
            progress && m_developed.exchange(progress->GetValue()) / 10 != progress->GetValue() / 10)
            m_readoutChanged.Request();
        break;
    case BF_NOTIFY_PIXEL_INFO_READY: {
        XpSharedPtr<BfNotification> former = *notification; // destroyed after the lock is released
        {
            const std::lock_guard lock(m_readoutMutex);
            m_pixelAnswer.swap(former);
        }
        m_readoutChanged.Request();
        break;
    }
    default:
        break;
    }
    return false;
}

void BmWindowController::ShowReadout()
{
    XpSharedPtr<BfNotification> answer;
    {
        const std::lock_guard lock(m_readoutMutex);
        answer = m_pixelAnswer;
    }
    const auto* const pixel =
        answer ? dynamic_cast<const BfPixelInformation*>(answer->GetData().get()) : nullptr;
    const bool isPointerThere =
        m_editView->GetPicture()->IsPointerOnPicture() || m_editView->GetCopy()->IsPointerOnPicture();
    QString text;
    if (m_developed < 100 && !BfGetApplication()->IsModalProgressRunning())
        text = ToQString(BfFormatString("Strings/Developing", m_developed.load()));
    else if (pixel && isPointerThere)
        text =
            ToQString(BfFormatString("Strings/PixelValues", pixel->imagePoint.x, pixel->imagePoint.y,
                                     int(pixel->red), int(pixel->green), int(pixel->blue), int(pixel->luma)));
    m_toolBars[BF_VIEW_MODE_EDIT - 1]->ShowReadout(text);
}

// The window among others

void BmWindowController::RestorePlace()
{
    const QRect stored(GetStored("windowOriginX", 0), GetStored("windowOriginY", 0),
                       GetStored("windowSizeW", 0), GetStored("windowSizeH", 0));
    const QScreen* const screen = QGuiApplication::screenAt(stored.center());
    const QRect room = screen ? screen->availableGeometry() : QRect();
    // A window from a larger screen is maximized, too: with its title bar, it wouldn't fit this one.
    const bool isSmaller =
        stored.size() != room.size() && stored.size().boundedTo(room.size()) == stored.size();
    const bool wasMaximized = GetStored("windowMaximized", false);
    if (!stored.isEmpty() && isSmaller && !wasMaximized) {
        QRect place({}, stored.size());
        place.moveLeft(std::clamp(stored.x(), room.x(), room.right() + 1 - place.width()));
        place.moveTop(std::clamp(stored.y(), room.y(), room.bottom() + 1 - place.height()));
        resize(place.size());
        move(place.topLeft());
        return;
    }
    const QSize space = QGuiApplication::primaryScreen()->availableSize();
    const bool hasRoom = space.width() > firstSize.width() && space.height() > firstSize.height() + titleBar;
    resize(hasRoom ? firstSize : firstSize.boundedTo(space * 0.9)); // for when it is no longer maximized
    if (!stored.isEmpty() && screen)
        move(screen->availableGeometry().topLeft());
    if (!hasRoom || wasMaximized || (!stored.isEmpty() && screen))
        setWindowState(Qt::WindowMaximized);
}

void BmWindowController::StoreState() const
{
    XpUserDefaults& defaults = XpUserDefaults::GetStandard();
    if (ArePlacesKnown()) {
        defaults.SetInt("windowOriginX", x());
        defaults.SetInt("windowOriginY", y());
    }
    defaults.SetInt("windowSizeW", width());
    defaults.SetInt("windowSizeH", height());
    defaults.SetBool("windowMaximized", isMaximized());
    defaults.SetInt("windowType", _windowType());
    defaults.SetBool("showNavigator", m_isNavigatorWanted);
    if (const CBcThumbnailBrowser* const browser = BfGetThumbnailBrowser()) {
        defaults.SetInt("sortKey", browser->GetSortKey());
        defaults.SetBool("sortAscending", browser->IsSortAscending());
    }
    (void)defaults.Synchronize();
}

void BmWindowController::closeEvent(QCloseEvent* event)
{
    event->ignore(); // the window stays until the program ends
    ApplicationController::Get().terminate();
}

void BmWindowController::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::WindowStateChange && !isVisible()) {
        m_startsMaximized = isMaximized();
    } else if (event->type() == QEvent::ActivationChange && isActiveWindow()) {
        if (std::exchange(m_startsMaximized, false))
            setWindowState(Qt::WindowMaximized); // GNOME forgets it when it gives an X11 window a title bar
        BfGetApplication()->GetPriorityThreadGroupManager()->Activate(this);
        m_files.LookForChanges();
    } else if (event->type() == QEvent::LocaleChange) {
        BfPostEvent({}, BF_NOTIFY_TIME_PREFERENCES_CHANGED);
    }
    QMainWindow::changeEvent(event);
}
