#pragma once

#include "BfViewFrame.h"
#include "BmParts.h"
#include "IBmWindowController.h"
#include "MainThread.h"
#include "ViewPeer.h"

#include <QMainWindow>

#include <atomic>
#include <mutex>

class BmDocumentController;
class BmEditView;
class BmToolBar;
class QStackedWidget;

// The main window. It shows the browser's layouts and the edit layout, each with its toolbar. It remembers
// its size between runs and, except on Wayland, its place.
class BmWindowController : public QMainWindow, public IBmWindowController, private IUIPlugOwner
{
    Q_OBJECT

public:
    BmWindowController(const BmParts& parts, BmDocumentController& files);
    ~BmWindowController() override;

    const BmParts& GetParts() const { return m_parts; }
    IBmBrowserView* GetBrowser() const { return m_browser; } // null when there is none

    // `viewMode` is 1 for the thumbnails, 2 for the lightbox, 3 for the edit layout. With `qmxKTRunning`, the
    // edit layout opens the browser's current picture.
    void changeViewMode(int viewMode, bool qmxKTRunning);
    // Shows the folder in the browser.
    void ShowFolder(const XpString& path);
    // Stores what the next start restores.
    void StoreState() const;

    int _windowType() const override;
    bool _hiddenPalettesStatus() const override { return m_arePalettesHidden; }
    void _updatePalettes() override;
    void _enablePalettesByAsShot(bool asShot) override;
    void _resetInformationStatus() override;
    void _toggleInformationVisible() override;
    void _setHidePalettes(bool isHidden);
    void _resetPalettes();

    bool HasSidePanel() const { return m_sidePanel; }
    bool IsInformationShown() const;
    bool HasNavigator() const { return m_navigator; }
    bool IsNavigatorWanted() const { return m_isNavigatorWanted; }
    void ToggleNavigator();
    bool HasStoredSettings() const { return m_storedSettings; }
    bool AreStoredSettingsShown() const;
    void ToggleStoredSettings();

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    bool PostNotification(XpSharedPtr<BfNotification>* notification) override;
    void UpdateUI() override {}

    void MakePages();
    void Connect();
    void RestorePlace();
    void ShowLayout(int viewMode);
    void ShowFolderOfDocument();
    void reInitialize(const XpSharedPtr<BfDocument>& document);
    void ShowFiles();
    void ShowTitle();
    void ShowReadout();

    const BmParts& m_parts;
    BmDocumentController& m_files;
    BmToolBar* m_toolBars[3];
    QStackedWidget* m_pages;
    BmEditView* m_editView;
    IBmBrowserView* m_browser = nullptr;
    IBmSidePanel* m_sidePanel = nullptr;
    IBmNavigatorPanel* m_navigator = nullptr;
    QWidget* m_storedSettings = nullptr;
    bool m_startsMaximized = false; // until the window is first active
    bool m_arePalettesHidden = false;
    bool m_isNavigatorWanted = true;
    bool m_wasFileOpen = false;             // when the user went to the browser last, or since
    bool m_wereStoredSettingsShown = false; // when the edit layout was left

    // What the readout shows. Any thread may set it.
    std::atomic<int> m_developed = 100; // percent
    std::mutex m_readoutMutex;          // guards m_pixelAnswer
    XpSharedPtr<BfNotification> m_pixelAnswer;

    QueuedRefresh m_readoutChanged{this, [this] { ShowReadout(); }};
    ViewPeer<BfViewFrame> m_frame{*this};
};

inline BmWindowController& BmGetWindow() // while there is one: see BmGetWindowController
{
    return *static_cast<BmWindowController*>(BmGetWindowController());
}
