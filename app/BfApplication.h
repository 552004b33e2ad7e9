#pragma once

#include "BfNotificationManager.h"
#include "BfUIPlug.h"

#include <memory>

class BfPriorityThreadGroupManager;
class XpRegistry;

// The program without its windows. It makes the parts of which there is only one, each before those that need
// it, and destroys them in reverse order. Functions such as BfGetConfiguration return them.
//
// It is the first observer, so notifications reach it last. It hands ordinary events to the shell through its
// plug, and also the prompts and progress that nobody has handled.
//
// At quit, when every document has agreed to close, the shell calls SaveConfiguration and
// BfNotificationManager::Stop, closes its windows, and calls BfDestroyApplication. All methods but Update
// belong to the main thread.
class BfApplication : public IBfNotificationObserver, public BfUIPlug, public BfSingleInstance<BfApplication>
{
public:
    BfApplication();
    ~BfApplication() override;

    // Tells the user what went wrong at the start. The shell calls this as soon as it can show messages.
    void ReportProblemsOfStart() const;

    // These load and save the preferences, "config.xml". Loading also reads the user's settings files, and
    // tells the user of a failure.
    XpResult LoadConfiguration(const XpString& path);
    XpResult SaveConfiguration(const XpString& path);

    // Changes the layout of the window (bfViewMode). The open document is only developed while the edit
    // layout shows it.
    void ChangeViewMode(int viewMode);

    // Whether a dialog shows the progress of a job: the window then doesn't show that of the development.
    bool IsModalProgressRunning() const { return m_isModalProgressRunning; }
    void SetModalProgressRunning(bool isRunning) { m_isModalProgressRunning = isRunning; }
    // Whether documents are being saved and closed because the program or the session ends: the window then
    // keeps its layout.
    bool IsClosingForQuit() const { return m_isClosingForQuit; }
    void SetClosingForQuit(bool isClosing) { m_isClosingForQuit = isClosing; }

    // Opens the store for what dialogs remember, below a root key. If that fails, GetRegistry returns null.
    XpResult OpenRegistry(const XpString& root);
    XpRegistry* GetRegistry() const;
    BfPriorityThreadGroupManager* GetPriorityThreadGroupManager() const;

    void Update(const XpSharedPtr<BfNotification>& notification) override;

private:
    struct Parts;

    std::unique_ptr<Parts> m_parts;
    bool m_isModalProgressRunning = false;
    bool m_isClosingForQuit = false;
};

// On the main thread, after the shell has installed its functions (BfShell.h) and before its first window.
void BfCreateApplication();
void BfDestroyApplication();

inline BfApplication* BfGetApplication() // null when there is none
{
    return BfApplication::GetInstance();
}
void BfChangeViewMode(int viewMode);

// What one dialog remembers. Null when it can't be opened: then the defaults hold.
std::unique_ptr<XpRegistry> BfOpenRegistryKeyForRead(const XpString& name);
std::unique_ptr<XpRegistry> BfOpenRegistryKeyForWrite(const XpString& name);
