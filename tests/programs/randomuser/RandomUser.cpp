#include "RandomUser.h"

#include "ApplicationController.h"
#include "BcFolderViewController.h"
#include "BcOutlineView.h"
#include "BfDocument.h"
#include "BfOperationSettings.h"
#include "BmApplication.h"
#include "BmCommandTable.h"
#include "BmView.h"
#include "BmWindowController.h"
#include "BusyWatch.h"
#include "CBcThumbnailBrowser.h"
#include "DevWhiteBalancePaletteView.h"
#include "FolderTree.h"
#include "IBmBrowserView.h"
#include "IconButton.h"
#include "NumberField.h"
#include "SingleInstance.h"
#include "Texts.h"
#include "ThumbnailView.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDesktopServices>
#include <QDragEnterEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QMimeData>
#include <QTest>
#include <QTimer>
#include <QUrl>
#include <QWheelEvent>

#include <cstdio>
#include <fcntl.h>
#include <fstream>
#include <unistd.h>

namespace {

constexpr Qt::Key keys[] = {
    Qt::Key_Up,    Qt::Key_Down,  Qt::Key_Left,   Qt::Key_Right,    Qt::Key_Up,     Qt::Key_Down,
    Qt::Key_Left,  Qt::Key_Right, Qt::Key_Return, Qt::Key_Tab,      Qt::Key_Escape, Qt::Key_Space,
    Qt::Key_Home,  Qt::Key_End,   Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Delete, Qt::Key_Backspace,
    Qt::Key_0,     Qt::Key_1,     Qt::Key_2,      Qt::Key_3,        Qt::Key_4,      Qt::Key_5,
    Qt::Key_9,     Qt::Key_A,     Qt::Key_C,      Qt::Key_V,        Qt::Key_X,      Qt::Key_Z,
    Qt::Key_Minus, Qt::Key_Plus,  Qt::Key_Period, Qt::Key_F5,       Qt::Key_F6,     Qt::Key_F7,
    Qt::Key_F8,    Qt::Key_F9,
};

// How many gigabytes the program may take while it works, and after it has ended. A large picture takes 1 GB
// while it is open, and 2 more for a moment when it is saved or printed; another one may be on its way.
#if defined(__SANITIZE_THREAD__)
constexpr double memoryLimit = 20; // the sanitizer needs a multiple for itself
constexpr double restLimit = memoryLimit;
#elif defined(__SANITIZE_ADDRESS__)
constexpr double memoryLimit = 6; // the sanitizer keeps freed memory for a while
constexpr double restLimit = memoryLimit;
#else
constexpr double memoryLimit = 5;
constexpr double restLimit = 0.2;
#endif

std::string Describe(const QWidget& widget)
{
    std::string text = widget.metaObject()->className();
    if (const auto* const button = qobject_cast<const QAbstractButton*>(&widget))
        text += " \"" + button->text().toStdString() + "\"";
    return text;
}

std::vector<QWidget*> GetVisibleChildren(const QWidget& part,
                                         Qt::FindChildOptions options = Qt::FindChildrenRecursively)
{
    std::vector<QWidget*> children;
    for (QWidget* const child : part.findChildren<QWidget*>(QString(), options))
        if (child->window() == part.window() && child->isVisible() && !child->visibleRegion().isEmpty())
            children.push_back(child);
    return children;
}

// Whether the user has to wait. A busy window keeps clicks and keys for later, but would get those of the
// steps at once. Only a picture that is being read can be left for another one.
bool IsInputHeldBack()
{
    const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
    const bool isReading = document && !document->IsOpen();
    return IsWindowBusy() && !QApplication::activeModalWidget() && !isReading;
}

// Whether a part only shows something, and is worth a click just now and then.
bool IsDull(const QWidget& part)
{
    return part.inherits("QLabel") || part.inherits("QToolBarSeparator");
}

} // namespace

RandomUser::RandomUser(unsigned seed, Clock::time_point end, const PictureHome& home)
    : m_seed(seed), m_end(end), m_home(home),
      m_log(open(home.GetStepsPath(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600)), m_random(seed)
{
    QDesktopServices::setUrlHandler("file", this, "ReadHelp");
    Schedule(0);
}

RandomUser::~RandomUser()
{
    QDesktopServices::unsetUrlHandler("file");
    close(m_log);
}

void RandomUser::ReadHelp(const QUrl& page)
{
    Say("reads " + page.toString().toStdString());
}

QStringList RandomUser::Start()
{
    m_lastStep = m_step + 50 + unsigned(Choose(800));
    m_button = Qt::NoButton;
    Say("starts the program");
    if (Happens(40))
        return {};
    return Happens(60) ? QStringList(ToQString(m_home.GetPictures())) : ChooseFiles();
}

QStringList RandomUser::ChooseFiles()
{
    const std::vector<std::string> files = m_home.ListFiles({".KT2", ".PNX", ".JPG", ".TIF", ".lbx"});
    QStringList chosen;
    for (int i = Choose(4); i >= 0 && !files.empty(); --i)
        chosen << QString::fromStdString(ChooseFrom(files));
    return chosen;
}

void RandomUser::Schedule(int delay)
{
    QTimer::singleShot(delay, this, &RandomUser::Step);
}

// A step that opens a dialog only returns when one of the following steps has closed it.
void RandomUser::Step()
{
    m_random.seed(m_seed * 1000003U + ++m_step);
    CheckMemory(memoryLimit);
    QWidget* const modal = QApplication::activeModalWidget();
    // What takes long is stopped only now and then.
    const bool isWaiting = modal && modal->inherits("ProgressWindow") && Happens(95);
    Schedule(isWaiting ? 50 : Happens(4) ? Choose(300) : 0);
    if (BmGetWindowController() && Choose(2000) == 0) {
        Say("ends the session");
        return ApplicationController::Get().EndSoon();
    }
    if (isWaiting || !BmGetWindowController() || !StayHome())
        return;
    if (Happens(1))
        Say(m_home.UseOtherProgram([this](int count) { return Choose(count); }));
    if (IsInputHeldBack())
        return;
    if (m_button)
        return Drag();
    if (QWidget* const popup = QApplication::activePopupWidget()) {
        if (auto* const menu = qobject_cast<QMenu*>(popup))
            return UseMenu(*menu);
        return Happens(30) ? Press(*popup) : Click(*popup);
    }
    if (modal) {
        if (auto* const panel = qobject_cast<QFileDialog*>(modal))
            return ChooseFile(*panel);
        if (auto* const dialog = qobject_cast<QDialog*>(modal))
            return UseDialog(*dialog);
    }
    if (m_step > m_lastStep || IsTimeOver()) {
        Say("quits");
        BmGetWindow().close();
        return;
    }
    UseWindow();
}

void RandomUser::CheckRest()
{
    CheckMemory(restLimit);
}

// Ends the program at the step that takes too much memory. The system would do so much later, or end others.
void RandomUser::CheckMemory(double limit)
{
    long all = 0, resident = 0, shared = 0; // pages
    std::ifstream("/proc/self/statm") >> all >> resident >> shared;
    const double gigabytes = double(resident - shared) * double(sysconf(_SC_PAGESIZE)) / 1e9;
    m_mostMemory = std::max(m_mostMemory, gigabytes);
    if (gigabytes > limit) {
        std::fprintf(stderr, "The program takes %.1f GB\n", gigabytes);
        std::abort();
    }
}

// Whether the window shows the user's own pictures. Goes back to them when the arrow keys have chosen a
// folder outside.
bool RandomUser::StayHome()
{
    const auto isInHome = [this](const XpString& path) { return IsInFolder(path, m_home.GetPath()); };
    const XpString folder = BfGetFolderViewController()->GetFolder();
    if (!folder.IsEmpty() && !isInHome(folder)) {
        BfGetFolderViewController()->RequestFolder(m_home.GetPictures());
        BmGetWindow().GetBrowser()->expandFolder(m_home.GetPictures());
        return false;
    }
    const auto pictures = BfGetThumbnailBrowser()->GetDisplayedItems();
    return pictures->empty() || isInHome(pictures->front()->GetPath());
}

// What there is to use

void RandomUser::UseWindow()
{
    std::vector<QWidget*> windows;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() != Qt::ToolTip)
            windows.push_back(window);
    std::ranges::sort(windows, {}, [](const QWidget* window) { return Describe(*window); });
    if (windows.empty())
        return;
    QWidget& window = Happens(70) ? BmGetWindow() : *ChooseFrom(windows);

    const int choice = Choose(100);
    if (choice < 20)
        RunCommand();
    else if (choice < 60)
        Click(&window == &BmGetWindow() && Happens(85) ? *BmGetWindow().centralWidget() : window);
    else if (choice < 65)
        UsePictures();
    else if (choice < 70)
        BfGetViewMode() == BF_VIEW_MODE_EDIT ? UseOpenPicture() : UseSeveralPictures();
    else if (choice < 82)
        Press(window);
    else if (choice < 90)
        Turn(window);
    else if (choice < 95)
        OpenMenu();
    else if (choice < 97)
        BmGetWindow().resize(500 + Choose(1500), 300 + Choose(1000));
    else if (choice < 98)
        DropFiles(window);
    else if (choice < 99)
        StartAgain();
    else if (&window != &BmGetWindow())
        window.close();
}

// Clicks a picture, or drags it to a folder.
void RandomUser::UsePictures()
{
    auto* const grid = BmGetWindow().findChild<ThumbnailView*>();
    const auto pictures = BfGetThumbnailBrowser()->GetDisplayedItems();
    if (!grid || !grid->isVisible() || pictures->empty())
        return;
    const XpRect place = ChooseFrom(*pictures)->GetImageRect();
    const QPoint middle((place.left + place.right) / 2, (place.top + place.bottom) / 2);
    if (grid->rect().contains(middle)) // or it would have to be scrolled to
        ClickAt(*grid, middle, 70);
}

// Selects several pictures, and runs a command for all of them.
void RandomUser::UseSeveralPictures()
{
    const auto pictures = BfGetThumbnailBrowser()->GetDisplayedItems();
    for (const auto& picture : *pictures)
        if (Happens(70))
            BfGetThumbnailBrowser()->AddToSelection(picture);
    constexpr BmCommand commands[] = {BmCommand::SaveSeveral,
                                      BmCommand::CopySettings,
                                      BmCommand::PasteSettings,
                                      BmCommand::ApplySettingsFile,
                                      BmCommand::OpenInEditLayout,
                                      BmCommand::SendToMenu,
                                      BmCommand::Print,
                                      BmCommand::PrintIndex};
    Run(ChooseFrom(commands));
}

// Picks a grey point or area, or goes to and fro in the history.
void RandomUser::UseOpenPicture()
{
    constexpr BmCommand commands[] = {BmCommand::Undo, BmCommand::Undo, BmCommand::Redo, BmCommand::Save,
                                      BmCommand::SendToMenu};
    auto* const picture = BmGetWindow().findChild<BmView*>();
    auto* const whiteBalance = BmGetWindow().findChild<DevWhiteBalancePaletteView*>();
    if (Happens(50) || !picture || !whiteBalance)
        return Run(ChooseFrom(commands));
    QList<IconButton*> tools = whiteBalance->findChildren<IconButton*>();
    tools.removeIf([](const IconButton* button) { return !button->isCheckable(); });
    IconButton& button = *ChooseFrom(tools);
    Say("picks with \"" + button.toolTip().toStdString() + "\"");
    button.click();
    ClickAt(*picture, ChoosePoint(*picture), 50);
}

void RandomUser::DropFiles(QWidget& window)
{
    QMimeData files;
    QList<QUrl> urls;
    for (const QString& path : ChooseFiles())
        urls << QUrl::fromLocalFile(path);
    files.setUrls(urls);
    const QPoint point = ChoosePoint(window);
    QWidget* const hit = window.childAt(point);
    QWidget& target = hit ? *hit : window;
    Say("drops files on " + Describe(target));
    const QPoint place = target.mapFrom(&window, point);
    QDragEnterEvent enter(place, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(&target, &enter);
    if (!enter.isAccepted())
        return;
    QDropEvent drop(place, Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(&target, &drop);
}

// The second program hands its files to the first one, and ends.
void RandomUser::StartAgain()
{
    if (m_secondStart.valid() && m_secondStart.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    Say("starts the program once more");
    m_secondStart = std::async(std::launch::async, SingleInstance::HandOver, ChooseFiles());
}

void RandomUser::RunCommand()
{
    std::vector<BmCommand> commands;
    for (const BmCommandRow& row : BmGetCommandTable())
        if ((row.kind == BmCommandRow::Command || row.kind == BmCommandRow::Submenu) && row.text &&
            row.command != BmCommand::Quit && row.command != BmCommand::Help &&
            BmApplication::Get().GetCommandAction(row.command)->isEnabled())
            commands.push_back(row.command);
    const BmCommand command = ChooseFrom(commands);
    // Nobody changes the layout all the time.
    const bool isLayout = command == BmCommand::LayoutThumbnails || command == BmCommand::LayoutLightbox;
    if (isLayout && Happens(70))
        return;
    Run(command);
}

void RandomUser::Run(BmCommand command)
{
    QAction& action = *BmApplication::Get().GetCommandAction(command);
    if (!action.isEnabled())
        return;
    Say("command " + action.text().toStdString());
    if (action.menu())
        action.menu()->popup(BmGetWindow().geometry().center());
    else
        action.trigger();
}

void RandomUser::OpenMenu()
{
    QMenuBar& bar = *BmGetWindow().menuBar();
    ClickAt(bar, bar.actionGeometry(ChooseFrom(bar.actions())).center());
}

void RandomUser::UseMenu(QMenu& menu)
{
    if (menu.actions().isEmpty() || Happens(15)) {
        Say("closes the menu");
        menu.close();
        return;
    }
    QAction& action = *ChooseFrom(menu.actions());
    Say("chooses " + action.text().toStdString());
    ClickAt(menu, menu.actionGeometry(&action).center());
}

void RandomUser::UseDialog(QDialog& dialog)
{
    std::vector<QWidget*> buttons;
    for (QWidget* const child : GetVisibleChildren(dialog))
        if (child->inherits("QPushButton") && child->isEnabled())
            buttons.push_back(child);
    const int choice = Choose(100);
    if (choice < 30 && !buttons.empty()) {
        QWidget& button = *ChooseFrom(buttons);
        ClickAt(button, button.rect().center());
    } else if (choice < 35) {
        Say("closes " + Describe(dialog));
        dialog.reject();
    } else {
        UseControls(dialog);
    }
}

void RandomUser::UseControls(QWidget& part)
{
    const int choice = Choose(100);
    if (choice < 55)
        Click(part);
    else if (choice < 85)
        Press(part);
    else
        Turn(part);
}

void RandomUser::ChooseFile(QFileDialog& dialog)
{
    // What the program has added to the dialog.
    for (QWidget* const part : GetVisibleChildren(dialog))
        if (part->inherits("SavePanelView") && Happens(60))
            return UseControls(*part);
    if (Happens(25)) {
        Say("cancels " + dialog.windowTitle().toStdString());
        return dialog.reject();
    }
    std::string path;
    if (dialog.fileMode() == QFileDialog::Directory) {
        path = ChooseFrom(m_home.ListFolders());
    } else if (dialog.acceptMode() == QFileDialog::AcceptSave) {
        path = ChooseFrom(m_home.ListFolders()) + "/New " + std::to_string(Choose(9));
    } else if (const auto files = m_home.ListFiles({".KT2", ".PNX", ".JPG", ".TIF", ".xml"});
               !files.empty()) {
        path = ChooseFrom(files);
    }
    Say("chooses " + path);
    if (auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit"))
        name->setText(QString::fromStdString(path));
    static_cast<QDialog&>(dialog).accept();
}

// Mouse and keys

int RandomUser::Choose(int count)
{
    return int(m_random() % unsigned(count)); // the same everywhere, unlike std::uniform_int_distribution
}

Qt::KeyboardModifiers RandomUser::ChooseModifiers()
{
    constexpr Qt::KeyboardModifier modifiers[] = {Qt::ControlModifier, Qt::ShiftModifier, Qt::AltModifier};
    Qt::KeyboardModifiers chosen;
    for (const Qt::KeyboardModifier modifier : modifiers)
        if (Happens(15))
            chosen |= modifier;
    return chosen;
}

// Chooses among all parts at once, or goes from large parts to ever smaller ones: so a picture gets as much
// of the user's time as a column of buttons.
QPoint RandomUser::ChoosePoint(QWidget& part)
{
    const auto options = Happens(50) ? Qt::FindChildrenRecursively : Qt::FindDirectChildrenOnly;
    QWidget* chosen = &part;
    for (;;) {
        std::vector<QWidget*> children = GetVisibleChildren(*chosen, options);
        if (Happens(90))
            std::erase_if(children, [](const QWidget* child) { return IsDull(*child); });
        if (children.empty() || Happens(5))
            break;
        chosen = ChooseFrom(children);
    }
    const QRect rect = chosen->visibleRegion().boundingRect();
    const QPoint point = rect.topLeft() + QPoint(Choose(rect.width() + 1), Choose(rect.height() + 1));
    return chosen->mapTo(part.window(), point);
}

// Returns a point on one of the user's folders in the folder tree, or any point when none is found.
QPoint RandomUser::ChooseFolder(QWidget& window)
{
    const auto* const tree = window.findChild<BcOutlineView*>();
    for (int i = 0; i < 50 && tree && tree->isVisible(); ++i) {
        const QPoint inTree(Choose(tree->viewport()->width() + 1), Choose(tree->viewport()->height() + 1));
        const QPoint point = tree->viewport()->mapTo(&window, inTree);
        if (tree->indexAt(inTree).isValid() && IsAllowed(window, point))
            return point;
    }
    return ChoosePoint(window);
}

// Whether the user may click there: folders outside the home are left alone.
bool RandomUser::IsAllowed(const QWidget& window, const QPoint& point) const
{
    const auto* const tree = window.findChild<BcOutlineView*>();
    if (!tree || !tree->isVisible())
        return true;
    const QModelIndex row = tree->indexAt(tree->viewport()->mapFrom(&window, point));
    const XpString path = row.isValid() ? static_cast<FolderTree*>(tree->model())->GetPath(row) : XpString();
    return path.IsEmpty() || IsInFolder(path, m_home.GetPath());
}

void RandomUser::SendMouse(QEvent::Type type, Qt::MouseButton button)
{
    QWindow* const window = m_window ? m_window->windowHandle() : nullptr;
    if (window)
        qt_handleMouseEvent(window, m_point, window->mapToGlobal(m_point), m_button, button, type,
                            m_modifiers, m_time);
}

void RandomUser::ClickAt(QWidget& part, const QPoint& point, int dragPercent)
{
    m_window = part.window();
    m_point = part.mapTo(part.window(), point);
    if (!IsAllowed(*m_window, m_point))
        return;
    const QWidget* const hit = m_window->childAt(m_point);
    m_modifiers = ChooseModifiers();
    const Qt::MouseButton button = Happens(85) ? Qt::LeftButton : Qt::RightButton;
    m_time += 1000; // or it would be a double click with the last one
    const bool isDouble = button == Qt::LeftButton && Happens(20);
    const bool isDrag = Happens(dragPercent);
    Say((isDrag     ? "drags "
         : isDouble ? "double-clicks "
                    : "clicks ") +
        Describe(hit ? *hit : *m_window) + " at " + std::to_string(m_point.x()) + "," +
        std::to_string(m_point.y()) + " " + QVariant::fromValue(m_modifiers).toString().toStdString());
    SendMouse(QEvent::MouseMove, Qt::NoButton);
    m_button = button;
    SendMouse(QEvent::MouseButtonPress, button);
    if (isDrag)
        return; // goes on with the next steps
    Release();
    if (isDouble) {
        m_button = button;
        SendMouse(QEvent::MouseButtonPress, button);
        Release();
    }
}

void RandomUser::Release()
{
    const Qt::MouseButton button = std::exchange(m_button, Qt::NoButton);
    if (button) // it may have been released in a dialog that the press has opened
        SendMouse(QEvent::MouseButtonRelease, button);
}

void RandomUser::Click(QWidget& part)
{
    ClickAt(*part.window(), ChoosePoint(part));
}

void RandomUser::Drag()
{
    if (!m_window)
        m_button = Qt::NoButton;
    else if (Happens(30) && IsAllowed(*m_window, m_point)) {
        const QWidget* const hit = m_window->childAt(m_point);
        Say("lets go over " + Describe(hit ? *hit : *m_window));
        Release();
    } else {
        m_point = Happens(50) ? ChooseFolder(*m_window) : ChoosePoint(*m_window);
        SendMouse(QEvent::MouseMove, Qt::NoButton);
    }
}

void RandomUser::Turn(QWidget& part)
{
    QWidget& window = *part.window();
    const QPoint point = ChoosePoint(part);
    QWidget* const hit = window.childAt(point);
    QWidget& target = hit ? *hit : window;
    Say("turns the wheel over " + Describe(target));
    const QPoint angle(0, 40 * (Choose(19) - 9));
    QWheelEvent event(target.mapFrom(&window, point), window.mapToGlobal(point), {}, angle, Qt::NoButton,
                      ChooseModifiers(), Qt::NoScrollPhase, false);
    QApplication::sendEvent(&target, &event);
}

// Leaves the number in its field: Return comes later, or never.
void RandomUser::TypeNumber(QWidget& part)
{
    std::vector<QWidget*> fields = GetVisibleChildren(part);
    std::erase_if(fields, [](const QWidget* child) {
        return !child->isEnabled() || !qobject_cast<const NumberField*>(child);
    });
    if (fields.empty())
        return;
    QWidget& field = *ChooseFrom(fields);
    const QString number = QString::number((Choose(401) - 200) / 10.0);
    Say("types " + number.toStdString() + " in " + Describe(*field.parentWidget()));
    field.setFocus();
    QTest::keyClicks(&field, number);
}

void RandomUser::Press(QWidget& part)
{
    if (Happens(15))
        return TypeNumber(part);
    QWidget* const focus = part.window()->focusWidget();
    QWidget& target = focus ? *focus : part;
    const Qt::Key key = ChooseFrom(keys);
    const Qt::KeyboardModifiers modifiers = ChooseModifiers();
    Say("presses " + QKeySequence(key | modifiers).toString().toStdString() + " in " + Describe(target));
    QTest::keyClick(&target, key, modifiers);
}

void RandomUser::Say(const std::string& text) const
{
    const std::string line = std::to_string(m_step) + " " + text + "\n";
    (void)!write(m_log, line.data(), line.size());
}
