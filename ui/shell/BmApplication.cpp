#include "BmApplication.h"

#include "ApplicationController.h"
#include "BfOperationSettings.h"
#include "BfViewSettings.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "IBmBrowserView.h"
#include "PendingInput.h"
#include "Texts.h"
#include "XpStandardFolders.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QFile>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QTreeView>

namespace {

bool IsTextField(const QWidget* widget)
{
    const auto* const menuButton = qobject_cast<const QComboBox*>(widget);
    return qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget) ||
           (menuButton && menuButton->isEditable());
}

bool UsesReturn(const QWidget* widget)
{
    return IsTextField(widget) || qobject_cast<const QAbstractButton*>(widget) ||
           qobject_cast<const QMenuBar*>(widget);
}

// Whether the widget needs the arrow keys. Lists where nothing can be selected leave them to the pictures.
bool UsesArrows(const QWidget* widget)
{
    const auto* const list = qobject_cast<const QTreeView*>(widget);
    return IsTextField(widget) || qobject_cast<const QMenuBar*>(widget) ||
           (list && list->selectionMode() != QTreeView::NoSelection);
}

// Whether keys are meant for this window. They also are after a click on a palette that floats above it.
bool HasKeys(const QWidget& window)
{
    const QWidget* active = QApplication::activeWindow();
    if (active && active->windowType() == Qt::Tool && active->parentWidget())
        active = active->parentWidget()->window();
    return active == &window && !QApplication::activeModalWidget() && !QApplication::activePopupWidget();
}

// Whether "Undo" or "Redo" is meant for the picture, though a text field has the focus. That is so once the
// number in the field is entered: then the field itself has nothing to undo any more.
bool IsForPicture(const QKeyEvent& key, const QWidget* focus)
{
    const auto* const menuButton = qobject_cast<const QComboBox*>(focus);
    const auto* const field = menuButton ? menuButton->lineEdit() : qobject_cast<const QLineEdit*>(focus);
    return field && ((key.matches(QKeySequence::Undo) && !field->isUndoAvailable()) ||
                     (key.matches(QKeySequence::Redo) && !field->isRedoAvailable()));
}

// The browser's code of an arrow key, alone or with one of Alt, Shift and Ctrl; 0 for any other key.
int GetBrowserCode(const QKeyEvent& event)
{
    constexpr int firstCode = 256;
    constexpr int arrows[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_Left, Qt::Key_Right};
    constexpr Qt::KeyboardModifier modifiers[] = {Qt::NoModifier, Qt::AltModifier, Qt::ShiftModifier,
                                                  Qt::ControlModifier};
    const auto* const arrow = std::ranges::find(arrows, event.key());
    const auto* const modifier =
        std::ranges::find(modifiers, Qt::KeyboardModifiers(event.modifiers() & ~Qt::KeypadModifier));
    if (arrow == std::end(arrows) || modifier == std::end(modifiers))
        return 0;
    return firstCode + int(std::size(arrows)) * int(modifier - modifiers) + int(arrow - arrows);
}

// Returns the digit that is printed on the key; empty for any other key. French keyboards and others give
// digits only with Shift, but commands also take them without it.
QKeySequence FindPrintedDigit(const QKeyEvent& event)
{
    constexpr int firstKey = 10; // of "1", as X11 and Wayland number them; that of "0" is the last
    const int place = int(event.nativeScanCode()) - firstKey;
    const int key = event.key();
    // Hungarian keyboards have an "ö" there, and those for one hand more letters.
    const bool isLetter = (key >= Qt::Key_A && key <= Qt::Key_Z) || key == Qt::Key_Odiaeresis;
    if (place < 0 || place > 9 || isLetter || event.modifiers() & ~Qt::ControlModifier)
        return {};
    return QKeyCombination(event.modifiers(), Qt::Key(Qt::Key_0 + (place + 1) % 10));
}

} // namespace

BmApplication::BmApplication()
{
    qApp->installEventFilter(this);
    connect(QApplication::clipboard(), &QClipboard::dataChanged, this, [this] { _checkCommandUI(); });
}

void BmApplication::Watch::Update(const XpSharedPtr<BfNotification>& notification)
{
    static constexpr bfNotificationCode codes[] = {
        BF_NOTIFY_DOCUMENT_LOADED,
        BF_NOTIFY_DOCUMENT_CLOSED,
        BF_NOTIFY_COMMAND_HISTORY_CHANGED,
        BF_NOTIFY_DEVELOPMENT_CHANGED,
        BF_NOTIFY_ZOOM_CHANGED,
        BF_NOTIFY_ZOOM_FIT,
        BF_NOTIFY_TWO_PANE_CHANGED,
        BF_NOTIFY_GRAY_POINT_PICKED,
        BF_NOTIFY_VERSION_STACK_CHANGED,
        BF_NOTIFY_TOOL_CHANGED,
        BF_NOTIFY_BROWSER_CURRENT_ITEM_CHANGED,
        BF_NOTIFY_VIEW_MODE_CHANGED,
        BF_NOTIFY_LIGHTBOX_ITEMS_CHANGED,
        BF_NOTIFY_LIGHTBOX_UPDATE,
        BF_NOTIFY_LIGHTBOX_ZOOM_CHANGED,
        BF_NOTIFY_BROWSER_RATING_CHANGED,
        BF_NOTIFY_BROWSER_MODEL_LENS_UPDATED,
        BF_NOTIFY_BROWSER_REMOVE_FINISHED,
    };
    if (std::ranges::find(codes, notification->GetCode()) != std::end(codes))
        UpdateUI();
}

bool BmApplication::PostNotification(XpSharedPtr<BfNotification>* notification)
{
    // From the model of the settings: another document, or another version, is edited.
    const bfNotificationCode code = (*notification)->GetCode();
    if (code == BF_NOTIFY_DOCUMENT_LOADED || code == BF_NOTIFY_VERSION_STACK_CHANGED)
        CallOnMainThread(this, [] {
            if (IBmWindowController* const window = BmGetWindowController())
                window->_updatePalettes();
        });
    return false;
}

void BmApplication::RefreshCommands()
{
    if (!BmGetWindowController())
        return;
    m_actions.Refresh();
    emit CommandsRefreshed();
}

QByteArray BmApplication::getcolorspace()
{
    QFile profile(ToQString(XpGetResourcePath("Quor_PLV_Internal.icc")));
    return profile.open(QIODevice::ReadOnly) ? profile.readAll() : QByteArray();
}

void BmApplication::changeViewMode(int viewMode, bool qmxKTRunning)
{
    BmGetWindow().changeViewMode(viewMode, qmxKTRunning);
}

void BmApplication::OpenFiles(const QStringList& paths, const QString& shown)
{
    BmGetDocumentController()->OpenFiles(paths, shown);
}

// Ends the picking of a grey point, if there is one. This can't be left to the picture: the palette where the
// picking began has the focus.
bool BmApplication::EndPicking()
{
    const bool isPicking = getBfViewDevelopment()->GetGrayPickMode() >= BF_PICK_GRAY_POINT;
    if (!isPicking || BfGetViewMode() != BF_VIEW_MODE_EDIT || QApplication::activeModalWidget() ||
        QApplication::activePopupWidget())
        return false;
    getBfViewDevelopment()->EndGrayPick();
    NotifyToolChanged();
    return true;
}

bool BmApplication::eventFilter(QObject* object, QEvent* event)
{
    const QEvent::Type type = event->type();
    const QWidget* const focus = QApplication::focusWidget();
    if (type == QEvent::Quit) {
        ApplicationController::Get().EndSoon();
        return true;
    }
    // A quick key or click comes before the refresh that would make its command available.
    if (object->isWindowType() && !QApplication::activePopupWidget() && BmGetWindowController()) {
        if (type == QEvent::ShortcutOverride)
            m_actions.Refresh();
        else if (type == QEvent::MouseButtonPress)
            m_actions.RefreshEnabled();
    }
    if (type == QEvent::MouseButtonPress && focus && !QApplication::activePopupWidget()) {
        // Many buttons don't take the focus, so a field wouldn't notice that its number is complete.
        const auto* const pressed = qobject_cast<QWidget*>(object);
        if (pressed && pressed != focus && !focus->isAncestorOf(pressed))
            TakePendingInput();
    }
    // Where "[" lies on the key 8, Qt takes Ctrl+[ for 8 as well, and would run neither command.
    if (type == QEvent::Shortcut && static_cast<const QShortcutEvent*>(event)->isAmbiguous())
        return m_actions.RunShortcut(m_pressedKeys);
    if (type != QEvent::KeyPress && type != QEvent::ShortcutOverride)
        return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    if (type == QEvent::ShortcutOverride) {
        const auto ofOtherKeys = Qt::GroupSwitchModifier | Qt::KeypadModifier;
        m_pressedKeys = QKeyCombination(key.modifiers() & ~ofOtherKeys, Qt::Key(key.key()));
        // Text fields claim all keys that they use, except for Return. This claims it for them, for buttons,
        // and for open lists: these close right now, and the key would go on to the window.
        const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        event->setAccepted(isReturn && (UsesReturn(focus) || QApplication::activePopupWidget()));
        return (event->isAccepted() && UsesReturn(focus)) || IsForPicture(key, focus);
    }
    if (key.key() == Qt::Key_Escape && EndPicking())
        return true;
    if (!BmGetWindowController() || !object->isWidgetType() || !HasKeys(BmGetWindow()))
        return false;
    // The focused widget would take the arrows.
    IBmBrowserView* const browser =
        BfGetViewMode() == BF_VIEW_MODE_EDIT ? nullptr : BmGetWindow().GetBrowser();
    const int code = browser && !UsesArrows(focus) ? GetBrowserCode(key) : 0;
    if (code && UsesReturn(focus))
        browser->GetWidget()->setFocus(); // the next Return means the picture that the arrows reach
    if (code)
        browser->receiveKeyDown(code);
    const bool isTyped = UsesArrows(focus) && !key.modifiers(); // as "é" on a French keyboard
    return code || (!isTyped && m_actions.RunShortcut(FindPrintedDigit(key)));
}
