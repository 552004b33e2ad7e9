#pragma once

#include "BfNotificationManager.h"
#include "BfUIPlug.h"

#include <memory>

class BfPriorityThreadGroupManager;
class XpRegistry;

// The program without its windows. It makes all parts of which there is one, in the order in which they need
// each other, and takes them down in reverse; everyone reaches a part by that part's own function, such as
// BfGetConfiguration.
//
// It is the first observer, so notifications reach it last: it hands events, and questions that nobody has
// answered, to the shell through its plug.
//
// At quit, when every document has agreed to close, the shell calls BfNotificationManager::Stop and
// SaveConfiguration, closes its windows, and calls BfDestroyApplication. All methods but Update belong to the
// main thread.
class BfApplication : public IBfNotificationObserver, public BfUIPlug, public BfSingleInstance<BfApplication>
{
public:
    BfApplication();
    ~BfApplication() override;

    // For the shell, once its plug is bound: before, nobody could show what went wrong at the start.
    void ReportProblemsOfStart() const;

    // "config.xml", and the user's settings files with it. The user has been told of a failure.
    XpResult LoadConfiguration(const XpString& path);
    XpResult SaveConfiguration(const XpString& path);

    // Another layout of the window (bfViewMode). Only the picture in view goes on being developed.
    void ChangeViewMode(int viewMode);

    // A dialog shows the progress of a save, so the window shows none.
    bool IsModalProgressRunning() const { return m_isModalProgressRunning; }
    void SetModalProgressRunning(bool isRunning) { m_isModalProgressRunning = isRunning; }
    // All documents are asked to close, so the window leaves itself as it is.
    bool IsClosingForQuit() const { return m_isClosingForQuit; }
    void SetClosingForQuit(bool isClosing) { m_isClosingForQuit = isClosing; }

    // What dialogs remember, below a root key; null when it can't be opened.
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
