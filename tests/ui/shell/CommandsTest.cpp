#include "BcLbViewController.h"
#include "BfConfiguration.h"
#include "BfOperationSettings.h"
#include "BmEditView.h"
#include "BmToolBar.h"
#include "BmView.h"
#include "BmWidgetView.h"
#include "BmZoomBox.h"
#include "BrowserCommands.h"
#include "CBcThumbnailBrowser.h"
#include "EditCommands.h"
#include "IBmBrowserView.h"
#include "OpenDialog.h"
#include "PaletteSlider.h"
#include "Program.h"
#include "SettingsCommands.h"
#include "SettingsTransfer.h"
#include "ThumbnailBrowserScrollView.h"
#include "XpUserDefaults.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QMenuBar>
#include <QRegularExpression>
#include <QScrollBar>
#include <QSlider>
#include <QTreeWidget>
#include <QWindow>

#include <map>
#include <set>
#include <thread>

namespace {

using Commands = Program;

TEST_F(Commands, HaveTextsAndKeysOfTheirOwn)
{
    Start({});
    const BmCommandActions& actions = BmApplication::Get().GetActions();
    for (int command = 0; command <= int(BmCommand::About); ++command)
        EXPECT_FALSE(actions.Get(BmCommand(command))->text().isEmpty()) << command;

    // Qt runs neither of two commands with the same keys.
    for (const int viewMode : {BF_VIEW_MODE_THUMBNAIL, BF_VIEW_MODE_LIGHTBOX, BF_VIEW_MODE_EDIT}) {
        BmGetWindow().changeViewMode(viewMode, false);
        actions.Refresh();
        std::map<QKeySequence, QString> owners;
        for (int command = 0; command <= int(BmCommand::About); ++command) {
            const QAction& action = *actions.Get(BmCommand(command));
            for (const QKeySequence& keys : action.isVisible() ? action.shortcuts() : QList<QKeySequence>()) {
                EXPECT_TRUE(owners.emplace(keys, action.text()).second)
                    << viewMode << ", " << keys.toString().toStdString() << ": "
                    << action.text().toStdString() << " and " << owners[keys].toStdString();
                // The arrow keys belong to the browser.
                const bool isArrow = keys[0].key() >= Qt::Key_Left && keys[0].key() <= Qt::Key_Down;
                EXPECT_FALSE(isArrow &&
                             keys[0].keyboardModifiers() != (Qt::ControlModifier | Qt::ShiftModifier));
            }
        }
        EXPECT_GT(owners.size(), 10u);
    }
}

// Otherwise Alt+E, S would run another entry than the one with the underlined S.
TEST_F(Commands, HaveALetterOfTheirOwnInEachMenu)
{
    Start({});
    const std::function<void(const QList<QAction*>&)> check = [&](const QList<QAction*>& entries) {
        std::map<QKeySequence, QString> owners;
        for (const QAction* const entry : entries) {
            const QString text = entry->text();
            if (entry->isSeparator() || !entry->isVisible() || !text.contains(QRegularExpression("[a-z]")))
                continue;
            EXPECT_TRUE(owners.emplace(QKeySequence::mnemonic(text), text).second)
                << text.toStdString() << " and " << owners[QKeySequence::mnemonic(text)].toStdString();
            EXPECT_FALSE(QKeySequence::mnemonic(text).isEmpty()) << text.toStdString();
            if (entry->menu())
                check(entry->menu()->actions());
        }
    };
    for (const int viewMode : {BF_VIEW_MODE_THUMBNAIL, BF_VIEW_MODE_LIGHTBOX, BF_VIEW_MODE_EDIT}) {
        BmGetWindow().changeViewMode(viewMode, false);
        BmApplication::Get().GetActions().Refresh();
        check(BmGetWindow().menuBar()->actions());
    }
}

// A laptop may have a screen of 1920 x 1080 at twice the size.
TEST_F(Commands, FitOntoASmallScreen)
{
    m_parts = BmMakeParts();
    Start({ToQString(MakeRawFile("a.PNX"))});
    for (const int viewMode : {BF_VIEW_MODE_THUMBNAIL, BF_VIEW_MODE_LIGHTBOX, BF_VIEW_MODE_EDIT}) {
        BmGetWindow().changeViewMode(viewMode, false);
        QApplication::processEvents();
        EXPECT_LE(BmGetWindow().minimumSizeHint().height(), 480) << viewMode;
        EXPECT_LE(BmGetWindow().minimumSizeHint().width(), 900) << viewMode;
    }
}

TEST_F(Commands, HaveNamesForScreenReaders)
{
    m_parts = BmMakeParts();
    Start({ToQString(MakeRawFile("a.PNX"))});
    std::set<QString> sliders;
    for (QWidget* const control : BmGetWindow().findChildren<QWidget*>()) {
        const auto* const button = qobject_cast<QAbstractButton*>(control);
        const QByteArray parent = control->parentWidget()->metaObject()->className();
        // Qt's own arrows and the lists of its menus, and what has nothing to show.
        const bool isEmpty = parent == "QMenuBar" || parent == "QComboBoxPrivateContainer" ||
                             QByteArray(control->metaObject()->className()) == "QToolBarExtension" ||
                             parent == "EmptyView" ||
                             control == BmGetWindow().findChild<BmEditView*>()->GetCopy();
        if (isEmpty || (!(control->focusPolicy() & Qt::TabFocus) && !button))
            continue;
        const QString name = QAccessible::queryAccessibleInterface(control)->text(QAccessible::Name);
        EXPECT_FALSE(name.isEmpty()) << control->metaObject()->className() << " in " << parent.constData();
        if (qobject_cast<QSlider*>(control)) {
            EXPECT_TRUE(sliders.insert(name).second) << name.toStdString();
        }
    }
    EXPECT_GT(sliders.size(), 15u);
}

// How much is drawn in the colour of the focus, which sliders have too.
int CountAccent(QWidget& control)
{
    const QImage image = control.grab().toImage();
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            count += image.pixelColor(x, y).blue() - image.pixelColor(x, y).red() > 30;
    return count;
}

void OpenPalettes()
{
    for (BmWidgetView* const frame : BmGetWindow().findChildren<BmWidgetView*>())
        if (frame->isClose())
            frame->closePanel();
}

TEST_F(Commands, ShowWhichControlHasTheKeys)
{
    m_parts = BmMakeParts();
    Start({ToQString(MakeRawFile("a.PNX"))});
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    OpenPalettes();
    int count = 0;
    for (const int viewMode : {BF_VIEW_MODE_THUMBNAIL, BF_VIEW_MODE_EDIT}) {
        BmGetWindow().changeViewMode(viewMode, false);
        for (QWidget* const control : BmGetWindow().findChildren<QWidget*>()) {
            if (!control->isVisible() || !control->isEnabled() || !(control->focusPolicy() & Qt::TabFocus) ||
                control->window() != &BmGetWindow() || control->focusProxy())
                continue;
            control->clearFocus();
            const int without = CountAccent(*control);
            control->setFocus(Qt::TabFocusReason);
            EXPECT_GT(CountAccent(*control), without + 5)
                << control->metaObject()->className() << " " << control->accessibleName().toStdString();
            ++count;
        }
    }
    EXPECT_GT(count, 100);
}

TEST_F(Commands, AreThereWhereTheyCanBeUsed)
{
    const XpString path = MakeRawFile("a.PNX");
    Start({ToQString(path)});
    const auto isEnabled = [](BmCommand command) {
        return BmApplication::Get().GetCommandAction(command)->isEnabled();
    };
    WaitFor([&] { return isEnabled(BmCommand::RotateLeft); });
    EXPECT_FALSE(isEnabled(BmCommand::Save));
    EXPECT_FALSE(isEnabled(BmCommand::MoveToTrash)) << "the browser's pictures are not seen";
    SetExposure(30);
    WaitFor([&] { return isEnabled(BmCommand::Save); });
    BmApplication::Get().GetCommandAction(BmCommand::LayoutThumbnails)->trigger();
    WaitFor([&] { return !isEnabled(BmCommand::Save); });
    EXPECT_TRUE(BmApplication::Get().GetCommandAction(BmCommand::LayoutThumbnails)->isChecked());
    m_answers = {"Don’t save"};
    EXPECT_TRUE(Files().CloseAll());
}

// The program was busy: the key or click comes right behind what its command needs, with no event in between.
TEST_F(Commands, AreThereRightBehindWhatTheyNeed)
{
    m_parts = BmMakeParts();
    Start({ToQString(MakeRawFile("a.PNX"))});
    BmGetWindow().activateWindow();
    BmGetWindow().ShowFolder(m_folder.GetPath());
    const CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    WaitFor([&] { return BmGetWindow().isActiveWindow() && browser.GetCurrentItem(); });
    QWindow* const window = BmGetWindow().windowHandle();
    QAction* const undo = BmApplication::Get().GetCommandAction(BmCommand::Undo);

    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    WaitFor([&] { return undo->isVisible(); });
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    QTest::keyClick(window, Qt::Key_3);
    EXPECT_EQ(browser.GetCurrentItem()->GetRating(), 3);

    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    WaitFor([&] { return undo->isVisible(); });
    const auto bars = BmGetWindow().findChildren<BmToolBar*>();
    const QWidget& button = *(*std::ranges::find_if(bars, &QWidget::isVisible))->widgetForAction(undo);
    QApplication::processEvents(); // lays out the toolbar
    SetExposure(30);
    QTest::mouseClick(window, Qt::LeftButton, {}, button.mapTo(&BmGetWindow(), button.rect().center()));
    EXPECT_EQ(GetExposure(), 0);
}

// The user may choose a command before the program has disabled it.
TEST_F(Commands, DoNothingWhenTheirFileHasJustGone)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    QAction& close = *BmApplication::Get().GetCommandAction(BmCommand::Close);
    WaitFor([&] { return close.isEnabled(); });
    BfExportParameters editor;
    editor.SetName("Editor");
    BfGetConfiguration()->AddRegisteredApplication(editor);
    QMenu* const sendTo = BmApplication::Get().GetCommandAction(BmCommand::SendToMenu)->menu();
    emit sendTo->aboutToShow();
    ASSERT_FALSE(sendTo->isEmpty()); // it also has those of the desktop
    EXPECT_TRUE(Files().CloseAll());
    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    EXPECT_TRUE(close.isEnabled());
    close.trigger();
    sendTo->actions().back()->trigger();
    EXPECT_TRUE(Files().GetFiles().empty());
}

// A browser that notes its keys.
class Browser : public QLineEdit, public IBmBrowserView
{
public:
    explicit Browser(QWidget* parent) : QLineEdit(parent) {}
    QWidget* GetWidget() override { return this; }
    IBmFilterBar* getFilterBar() override { return nullptr; }
    void updateView() override {}
    void receiveKeyDown(int code) override { codes.push_back(code); }
    void ShowCurrentPicture() override {}
    void CopySelectedFiles() override {}
    void RefreshFolders() override {}
    void expandFolder(const XpString& path) override { folder = path; }

    std::vector<int> codes;
    XpString folder;
};

TEST_F(Commands, LeaveTheArrowsToTheBrowser)
{
    Browser* browser = nullptr;
    m_parts.makeBrowser = [&](QWidget* parent) { return browser = new Browser(parent); };
    Start({});
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    const struct
    {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        std::vector<int> codes;
    } cases[] = {
        {Qt::Key_Up, {}, {256}},
        {Qt::Key_Right, {}, {259}},
        {Qt::Key_Left, Qt::KeypadModifier, {258}},
        {Qt::Key_Down, Qt::AltModifier, {261}},
        {Qt::Key_Up, Qt::ShiftModifier, {264}},
        {Qt::Key_Right, Qt::ControlModifier, {271}},
        {Qt::Key_Right, Qt::ControlModifier | Qt::AltModifier, {}},
        {Qt::Key_A, {}, {}},
    };
    BmGetWindow().setFocus();
    for (const auto& c : cases) {
        browser->codes.clear();
        QTest::keyClick(&BmGetWindow(), c.key, c.modifiers);
        EXPECT_EQ(browser->codes, c.codes) << c.key;
    }
    // A floating window leaves the arrows to the browser, too, when it only shows something.
    QWidget floating(&BmGetWindow(), Qt::Tool);
    QTreeWidget list(&floating);
    floating.show();
    floating.activateWindow();
    list.setFocus();
    WaitFor([&] { return QApplication::focusWidget() == &list; });
    for (const auto mode : {QTreeWidget::NoSelection, QTreeWidget::SingleSelection}) {
        browser->codes.clear();
        list.setSelectionMode(mode);
        QTest::keyClick(&list, Qt::Key_Right);
        EXPECT_EQ(browser->codes.size(), mode == QTreeWidget::NoSelection ? 1u : 0u);
    }
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    // The next Return means the picture that the arrow has reached, and no button that was used before.
    QPushButton button(&BmGetWindow());
    button.show();
    button.setFocus();
    QTest::keyClick(&button, Qt::Key_Right);
    EXPECT_TRUE(browser->hasFocus());
    browser->codes.clear(); // from here on it is a text field
    QTest::keyClick(browser, Qt::Key_Left);
    BmGetWindow().menuBar()->setFocus(); // as after Alt
    QTest::keyClick(BmGetWindow().menuBar(), Qt::Key_Left);
    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    QTest::keyClick(&BmGetWindow(), Qt::Key_Left);
    EXPECT_TRUE(browser->codes.empty());
}

TEST_F(Commands, TakeTheDigitsOfAllKeyboards)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    (void)MakeRawFile("a.PNX");
    Start({});
    BmGetWindow().activateWindow();
    CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    BmGetWindow().ShowFolder(m_folder.GetPath());
    const QAction& rate = *BmApplication::Get().GetCommandAction(BmCommand::OneStar);
    WaitFor([&] { return BmGetWindow().isActiveWindow() && browser.GetCurrentItem() && rate.isEnabled(); });
    const XpSharedPtr<BcThumbnailItem> picture = browser.GetCurrentItem();
    BmGetWindow().setFocus();
    const struct
    {
        const char* name;
        int key;
        quint32 number;
        Qt::KeyboardModifiers modifiers;
        int stars;
    } cases[] = {
        {"French 3", Qt::Key_QuoteDbl, 12, {}, 3},
        {"French 0", Qt::Key_Agrave, 19, {}, 0},
        {"French 1", Qt::Key_Ampersand, 10, {}, 1},
        {"English !", Qt::Key_Exclam, 10, Qt::ShiftModifier, 1},
        {"Hungarian ö", Qt::Key_Odiaeresis, 19, {}, 1},
        {"-", Qt::Key_Minus, 20, {}, 1},
    };
    for (const auto& c : cases) {
        QKeyEvent press(QEvent::KeyPress, c.key, c.modifiers, c.number, 0, 0);
        QApplication::sendEvent(&BmGetWindow(), &press);
        EXPECT_EQ(picture->GetRating(), c.stars) << c.name;
    }
    QLineEdit field(&BmGetWindow());
    field.show();
    field.setFocus();
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Eacute, {}, 11, 0, 0, "é");
    QApplication::sendEvent(&field, &press);
    EXPECT_EQ(field.text(), "é");
    EXPECT_EQ(picture->GetRating(), 1);

    BmGetWindow().changeViewMode(BF_VIEW_MODE_LIGHTBOX, false);
    WaitFor([] { return BmApplication::Get().GetCommandAction(BmCommand::ActualPixels)->isEnabled(); });
    QKeyEvent zoom(QEvent::KeyPress, Qt::Key_Ampersand, Qt::ControlModifier, 10, 0, 0);
    QApplication::sendEvent(&field, &zoom);
    EXPECT_FALSE(BfGetLightboxViewController()->GetDocument()->GetLayout().fit);
    for (const QComboBox* const list : BmGetWindow().findChildren<QComboBox*>())
        EXPECT_FALSE(list->itemText(1) == "25 %" && list->focusPolicy() & Qt::TabFocus)
            << "200 would be stars";
}

TEST_F(Commands, TickTheFiltersThatAreOn)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    (void)MakeRawFile("a.PNX");
    Start({});
    BmGetWindow().ShowFolder(m_folder.GetPath());
    const QAction& rawOnly = *BmApplication::Get().GetCommandAction(BmCommand::RawFilesOnly);
    WaitFor([&] { return BfGetThumbnailBrowser()->GetCurrentItem() && rawOnly.isEnabled(); });
    const auto buttons = BmGetWindow().findChildren<QAbstractButton*>();
    QAbstractButton* const button =
        *std::ranges::find(buttons, GetText("MenuThumbnail/View/RawFileFilter"), &QWidget::accessibleName);
    for (const bool isOn : {true, false}) {
        button->click();
        WaitFor([&] { return rawOnly.isChecked() == isOn; });
    }
}

// "luvara FOLDER" while the program runs.
TEST_F(Commands, ShowAFolderInTheBrowser)
{
    Browser* browser = nullptr;
    m_parts.makeBrowser = [&](QWidget* parent) { return browser = new Browser(parent); };
    const XpString picture = MakeRawFile("a.PNX");
    Start({ToQString(picture)});
    Files().OpenFiles({ToQString(m_folder.GetPath())});
    EXPECT_EQ(browser->folder, m_folder.GetPath());
    EXPECT_NE(BfGetViewMode(), BF_VIEW_MODE_EDIT);
    EXPECT_TRUE(IsOpen(picture));
}

TEST_F(Commands, ReturnToTheBrowsersFolderWhenNoPictureIsOpen)
{
    Browser* browser = nullptr;
    m_parts.makeBrowser = [&](QWidget* parent) { return browser = new Browser(parent); };
    Start({ToQString(MakeRawFile("a.PNX"))});
    EXPECT_TRUE(Files().Close(Files().GetChosen()));
    EXPECT_EQ(std::exchange(browser->folder, {}), m_folder.GetPath());
    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    EXPECT_TRUE(browser->folder.IsEmpty()); // the user may have chosen another one meanwhile
}

// An open list closes before the key is pressed for the window, which would open the selected pictures.
TEST_F(Commands, LeaveReturnToAnOpenList)
{
    Start({});
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    QAction open;
    open.setShortcut(Qt::Key_Return);
    BmGetWindow().addAction(&open);
    int openCount = 0;
    QObject::connect(&open, &QAction::triggered, [&] { ++openCount; });
    QComboBox list(&BmGetWindow());
    list.addItems({"No filter", "Unrated"});
    list.show();

    list.showPopup();
    QWindow* const window = BmGetWindow().windowHandle(); // where the keyboard sends all keys
    QTest::keyClick(window, Qt::Key_Down);
    QTest::keyClick(window, Qt::Key_Return);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(list.currentText(), "Unrated");
    EXPECT_EQ(openCount, 0);
    constexpr int pause = 2; // ms; or InputHandover would take the key for held
    QTest::qWait(pause);
    QTest::keyClick(window, Qt::Key_Return);
    EXPECT_EQ(openCount, 1);

    QPushButton clear(&BmGetWindow());
    int clearCount = 0;
    QObject::connect(&clear, &QPushButton::clicked, [&] { ++clearCount; });
    clear.show();
    clear.setFocus();
    QTest::qWait(pause);
    QTest::keyClick(window, Qt::Key_Return);
    EXPECT_EQ(clearCount, 1);
    EXPECT_EQ(openCount, 1);
}

TEST_F(Commands, GiveTheKeysToThePictureWhenTheirControlIsDisabledOrHidden)
{
    m_parts = BmMakeParts();
    Start({ToQString(MakeRawFile("a.PNX"))});
    BmGetWindow().resize(1400, 800); // with room for the zoom, which could take the keys
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    OpenPalettes();
    const auto isForPicture = [] { return qobject_cast<BmView*>(QApplication::focusWidget()) != nullptr; };
    const std::function<void(bool)> changes[] = {
        [](bool isThere) { BmGetWindow()._enablePalettesByAsShot(!isThere); },
        [](bool isThere) { BmGetWindow()._setHidePalettes(!isThere); },
    };
    for (const auto& change : changes) {
        change(true);
        BmGetWindow().findChild<PaletteSlider*>()->setFocus();
        WaitFor([&] { return !isForPicture(); });
        change(false);
        WaitFor(isForPicture);
    }
    QAction& compare = *BmApplication::Get().GetCommandAction(BmCommand::Compare);
    compare.trigger();
    BmView* const copy = BmGetWindow().findChildren<BmView*>().constLast();
    WaitFor([&] { return copy->isVisible(); });
    copy->setFocus();
    compare.trigger();
    WaitFor([&] { return isForPicture() && !copy->hasFocus(); });
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    QWidget* const browser = BmGetWindow().GetBrowser()->GetWidget();
    browser->setFocus();
    browser->clearFocus();
    WaitFor([&] { return browser->hasFocus(); });
}

TEST_F(Commands, LeaveTheArrowsToThePictureAfterAZoomWasChosen)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    BmZoomBox zoom(false, &BmGetWindow());
    zoom.show();
    zoom.setFocus();
    zoom.showPopup();
    QTest::keyClick(zoom.view(), Qt::Key_Escape);
    EXPECT_EQ(BmGetWindow().focusWidget(), &zoom) << "for a number that is typed";
    zoom.showPopup();
    QTest::keyClick(zoom.view(), Qt::Key_Return);
    EXPECT_NE(BmGetWindow().focusWidget(), &zoom);
}

// As on a German keyboard, where "[" lies on the key 8.
TEST_F(Commands, RunByTheirOwnKeysWhereThoseOfOthersLie)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    Start({});
    QAction& other = *BmApplication::Get().GetCommandAction(BmCommand::LayoutThumbnails);
    WaitFor([&] { return !other.shortcut().isEmpty(); });
    QKeyEvent press(QEvent::ShortcutOverride, Qt::Key_F7, Qt::GroupSwitchModifier);
    QApplication::sendEvent(&BmGetWindow(), &press);
    QShortcutEvent ambiguous(other.shortcut(), 0, true);
    QApplication::sendEvent(&other, &ambiguous);
    EXPECT_EQ(BfGetViewMode(), BF_VIEW_MODE_LIGHTBOX);
}

// Otherwise Ctrl+Z would do nothing after a number was typed into a palette.
TEST_F(Commands, UndoTheLastStepAlsoFromATextField)
{
    Start({});
    BmGetWindow().activateWindow();
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    QAction undo;
    undo.setShortcut(Qt::CTRL | Qt::Key_Z);
    BmGetWindow().addAction(&undo);
    int undoCount = 0;
    QObject::connect(&undo, &QAction::triggered, [&] { ++undoCount; });
    QLineEdit field("4200K", &BmGetWindow());
    field.show();
    field.setFocus();
    QWindow* const window = BmGetWindow().windowHandle();
    QTest::keyClick(window, Qt::Key_5);
    QTest::keyClick(window, Qt::Key_Z, Qt::ControlModifier); // what is being typed comes first
    EXPECT_EQ(field.text(), "4200K");
    EXPECT_EQ(undoCount, 0);
    QTest::keyClick(window, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(undoCount, 1);
}

// Otherwise Ctrl+S, pressed twice, could begin a second save in the middle of the first, and take the new
// file for the work of another program.
TEST_F(Commands, WaitForTheOneBefore)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    QAction& rotate = *BmApplication::Get().GetCommandAction(BmCommand::RotateLeft);
    WaitFor([&] { return rotate.isEnabled(); });
    const auto getOrientation = [] {
        return BfDocument::GetCurrent()->GetImageInformation()->GetOrientation();
    };
    {
        QDialog dialog(&BmGetWindow());
        dialog.setModal(true);
        dialog.show();
        rotate.trigger();
        EXPECT_EQ(getOrientation(), 0) << "the dialog may not have the keyboard yet";
    }
    {
        QDialog dialog(&BmGetWindow());
        WhenOpen([&](QDialog& open) {
            open.accept();
            rotate.trigger();
            EXPECT_EQ(getOrientation(), 0) << "whoever has opened the dialog hasn't gone on";
        });
        dialog.exec();
    }
    rotate.trigger();
    EXPECT_EQ(getOrientation(), 1);
}

TEST_F(Commands, TickNoToolWhileAGreyPointIsPicked)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    QAction* const hand = BmApplication::Get().GetCommandAction(BmCommand::Hand);
    WaitFor([&] { return hand->isEnabled() && hand->isChecked(); });
    WaitFor([&] {
        // The zoom that the picture opens with may come late, and ends the picking.
        BfDocument::GetCurrent()->GetViewSettings()->SetPickMode(BF_PICK_GRAY_POINT);
        NotifyToolChanged();
        return !hand->isChecked();
    });
    hand->trigger(); // which ends the picking
    WaitFor([&] { return hand->isChecked(); });
}

TEST_F(Commands, KeepTheirPlaceInTheToolbarBesideTheReadout)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    const auto bars = BmGetWindow().findChildren<BmToolBar*>();
    BmToolBar& bar = **std::ranges::find_if(bars, &QWidget::isVisible);
    BmGetWindow().resize(bar.sizeHint().width() + 20, 600);
    bar.ShowReadout("4000, 3000    R 255    G 255    B 255    Y 255");
    QApplication::processEvents();
    QAction* const last = BmApplication::Get().GetCommandAction(BmCommand::PictureInformation);
    EXPECT_TRUE(bar.widgetForAction(last)->isVisible());
}

// A user who has scrolled on may have forgotten which picture is current.
TEST_F(Commands, ShowThePictureThatTheyChange)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    for (const char* name : {"a.PNX", "b.PNX", "c.PNX"})
        (void)MakeRawFile(name);
    Start({});
    BmGetWindow().showNormal();
    BmGetWindow().resize(700, 500);
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    BmGetWindow().ShowFolder(m_folder.GetPath());
    QScrollBar& place = *BmGetWindow().findChild<ThumbnailBrowserScrollView*>()->verticalScrollBar();
    WaitFor([&] { return place.maximum() > 200; });
    for (const BmCommand command : {BmCommand::TwoStars, BmCommand::RedLabel, BmCommand::MoveToTrash}) {
        place.setValue(place.maximum());
        if (command == BmCommand::MoveToTrash)
            m_answers = {"Cancel"};
        QAction& action = *BmApplication::Get().GetCommandAction(command);
        WaitFor([&] { return action.isEnabled(); });
        action.trigger();
        EXPECT_LT(place.value(), 100) << int(command);
    }
}

// Otherwise a user who selects pictures from the last to the first would get names that run backwards.
TEST_F(Commands, TakePicturesInTheOrderOfTheGrid)
{
    std::string order;
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    m_parts.saveSeveral = m_parts.printPictures = [&](const BcThumbnailItems& items, QWidget*) {
        for (const XpSharedPtr<BcThumbnailItem>& item : items)
            order += item->GetFileName();
    };
    for (const char* name : {"a.PNX", "b.PNX", "c.PNX"})
        (void)MakeRawFile(name);
    Start({});
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    browser.SetSortKey(SORT_BY_FOLDER);
    BmGetWindow().ShowFolder(m_folder.GetPath());
    WaitFor(
        [&] { return browser.GetItemCount() == 3 && browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
    browser.ClearSelection();
    for (const int index : {2, 0})
        browser.AddToSelection(browser.GetItem(index));
    for (const BmCommand command : {BmCommand::SaveSeveral, BmCommand::Print}) {
        QAction& action = *BmApplication::Get().GetCommandAction(command);
        WaitFor([&] { return action.isEnabled(); });
        action.trigger();
    }
    EXPECT_EQ(order, "a.PNXc.PNXa.PNXc.PNX");
}

// Otherwise "Delete" would ask about the first picture of the folder.
TEST_F(Commands, FindThePictureThatWasOpenedFromOutside)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    const XpString pictures[] = {MakeRawFile("a.PNX"), MakeRawFile("b.PNX"), MakeRawFile("c.PNX")};
    Start({ToQString(pictures[1])});
    const auto expectCurrent = [&](const XpString& picture) {
        BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
        const CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
        WaitFor([&] { return browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
        WaitFor([&] { return browser.GetCurrentItem() && browser.GetCurrentItem()->GetPath() == picture; });
    };
    expectCurrent(pictures[1]);
    Files().OpenFiles({ToQString(pictures[2])});
    EXPECT_TRUE(Files().CloseAll());
    expectCurrent(pictures[2]);
    BrowserCommands::Open(0); // by which the user chooses it
    Files().OpenFiles({ToQString(pictures[0])});
    expectCurrent(pictures[2]);
}

TEST_F(Commands, GoOnWithTheDevelopedPicture)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    (void)MakeRawFile("a.PNX");
    const XpString next = MakeRawFile("z.PNX");
    Start({ToQString(MakeRawFile("old.KT2"))});
    const CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    const auto isCurrent = [&](const char* name) {
        const XpSharedPtr<BcThumbnailItem> current = browser.GetCurrentItem();
        return current && current->GetFileName() == name;
    };
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    WaitFor([&] { return isCurrent("old.KT2") && browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    SetExposure(60);
    m_answers = {"Save", "Save"}; // as a new file
    EXPECT_TRUE(Files().Close(File(0)));
    WaitFor([&] { return isCurrent("old.PNX"); });
    BmGetWindow().changeViewMode(BF_VIEW_MODE_EDIT, false);
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    EXPECT_TRUE(isCurrent("old.PNX"));
    Files().OpenFiles({ToQString(next)});
    BmGetWindow().changeViewMode(BF_VIEW_MODE_THUMBNAIL, false);
    EXPECT_TRUE(isCurrent("z.PNX")); // nothing was chosen in the grid
}

// Another thread filters the folder while the menus ask for the current picture.
TEST_F(Commands, FindNoPictureWhenItHasJustGone)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    m_parts.printPictures = [](const BcThumbnailItems&, QWidget*) { ADD_FAILURE(); };
    (void)MakeRawFile("a.PNX");
    Start({});
    CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    BmGetWindow().ShowFolder(m_folder.GetPath());
    WaitFor([&] { return browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
    for (int i = 0; i < 1000; ++i) {
        const bool isShown = i % 2;
        browser.SetFilter(isShown ? FILTER_RATING_ANY : FILTER_RATING_EXACT_5);
        while (BrowserCommands::HasRawPicture() != isShown)
            EXPECT_FALSE(BrowserCommands::IsRated(5));
    }
    browser.SetFilter(FILTER_RATING_EXACT_5);
    WaitFor([&] { return !browser.GetCurrentItem(); });
    BrowserCommands::Print(0); // there was a picture when the command was chosen
    SettingsCommands::Copy(0);
}

// Another program may delete the picture meanwhile, and the next one is selected then.
TEST_F(Commands, ApplySettingsToThePictureForWhichTheyWereChosen)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    const XpString pictures[] = {MakeRawFile("a.PNX"), MakeRawFile("b.PNX")};
    BfDevelopmentParameters settings;
    settings.GetUserParameter()->Exposure = 120;
    ASSERT_EQ(settings.SaveToFile(m_folder / "brighter.xml"), XpOK);
    Start({});
    CBcThumbnailBrowser& browser = *BfGetThumbnailBrowser();
    BmGetWindow().ShowFolder(m_folder.GetPath());
    WaitFor([&] { return browser.GetFolderStatus().state == BC_FOLDER_LOADED; });
    browser.SetCurrentItem(0);
    WhenOpen([&](QDialog& panel) {
        browser.SetCurrentItem(1);
        panel.findChild<QLineEdit*>()->setText(ToQString(m_folder / "brighter.xml"));
        panel.accept();
    });
    SettingsCommands::ApplyFile(0);
    EXPECT_EQ(ReadStoredSettings(pictures[0])->GetUserParameter()->Exposure, 120);
    EXPECT_EQ(ReadStoredSettings(pictures[1])->GetUserParameter()->Exposure, 0);
}

// Picking a grey point clears the list of "Redo" on another thread.
TEST_F(Commands, ListTheStepsWhileTheyChange)
{
    Start({ToQString(MakeRawFile("a.PNX"))});
    SetExposure(30);
    BfCommandHistory& history = *BfDocument::GetCurrent()->GetCommandHistory();
    const std::jthread other([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            history.MoveUndoToRedo();
            history.MoveRedoToUndo();
            std::this_thread::yield(); // or the menus would wait for the lock all the time
        }
    });
    WaitFor([&] { return history.CanRedo(); });
    QMenu menu;
    for (int i = 0; i < 10000; ++i) {
        EditCommands::FillUndoSteps(&menu);
        EditCommands::FillRedoSteps(&menu);
        menu.clear();
    }
}

TEST_F(Commands, FindTheWindowAsItWasLeft)
{
    m_parts.makeBrowser = BmMakeParts().makeBrowser;
    Start({});
    BfGetThumbnailBrowser()->SetSortKey(SORT_BY_RATING);
    BfGetThumbnailBrowser()->SetSortAscending(false);
    BmGetWindow().showMaximized();
    BmGetWindow().StoreState();
    m_controller.reset();
    XpUserDefaults::GetStandard().SetInt("windowSizeH", 700); // the desktop had one more panel then
    Start({});
    EXPECT_EQ(BfGetThumbnailBrowser()->GetSortKey(), SORT_BY_RATING);
    EXPECT_FALSE(BfGetThumbnailBrowser()->IsSortAscending());
    EXPECT_TRUE(BmGetWindow().isMaximized());
    BmGetWindow().showNormal();
    BmGetWindow().resize(700, 500);
    BmGetWindow().StoreState();
    m_controller.reset();
    Start({});
    EXPECT_FALSE(BmGetWindow().isMaximized());
    EXPECT_EQ(BmGetWindow().height(), 500);
    BmGetWindow().resize(700, BmGetWindow().screen()->availableSize().height() + 1); // of a larger screen
    BmGetWindow().StoreState();
    m_controller.reset();
    Start({});
    EXPECT_TRUE(BmGetWindow().isMaximized());
}

TEST_F(Commands, KeepTheSizeThatTheWindowGetsBeforeItIsShown)
{
    m_controller = std::make_unique<ApplicationController>(m_parts, std::make_unique<SingleInstance>());
    ASSERT_TRUE(BmGetWindow().isMaximized()); // it has no room here
    BmGetWindow().setWindowState(Qt::WindowNoState);
    BmGetWindow().resize(1600, 900);
    m_controller->Start({});
    WaitFor([] { return BmGetWindow().isActiveWindow(); });
    EXPECT_EQ(BmGetWindow().size(), QSize(1600, 900));
}

} // namespace
