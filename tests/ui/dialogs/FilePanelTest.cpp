#include "FilePanel.h"

#include "BfStringsManager.h"
#include "OpenDialog.h"
#include "ScratchFolder.h"
#include "Texts.h"
#include "WaitWithWindows.h"
#include "XpLocale.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QFile>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QTreeView>
#include <gtest/gtest.h>

namespace {

// What the user does with a panel.
class PanelHand
{
public:
    explicit PanelHand(QDialog& panel) : m_panel(panel)
    {
        panel.activateWindow();
        EXPECT_TRUE(WaitWithWindows([&] { return panel.isActiveWindow(); }));
    }

    void Mark(const char* entry, Qt::KeyboardModifiers keys = {}) const
    {
        const auto find = [&] {
            const QModelIndex first = m_list->model()->index(0, 0, m_list->rootIndex());
            return m_list->model()->match(first, Qt::DisplayRole, entry, 1, Qt::MatchExactly).value(0);
        };
        ASSERT_TRUE(WaitWithWindows([&] { return find().isValid(); })) << entry;
        m_list->setFocus();
        m_list->scrollTo(find()); // also puts all in order
        QTest::mouseClick(m_list->viewport(), Qt::LeftButton, keys, m_list->visualRect(find()).center());
    }
    void Enter(const char* folder) const
    {
        Mark(folder);
        QTest::keyClick(m_list, Qt::Key_Return);
    }
    void Press(const char* button) const { m_panel.findChild<QToolButton*>(button)->click(); }
    void Type(const char* text) const
    {
        m_name->setFocus();
        m_name->selectAll();
        QTest::keyClicks(m_name, text);
    }

private:
    QDialog& m_panel;
    QTreeView* const m_list = m_panel.findChild<QTreeView*>("treeView");
    QLineEdit* const m_name = m_panel.findChild<QLineEdit*>("fileNameEdit");
};

} // namespace

TEST(FilePanel, ShowsSizesAndDatesAsTheRestOfTheProgram)
{
    BfStringsManager strings;
    ASSERT_EQ(strings.LoadFromFile(LUVARA_RESOURCES "/Strings.xml"), XpOK);
    const XpLocale before = XpGetLocale();
    XpSetLocale({",", "%d.%m.%Y %H:%M", "de"});
    const ScratchFolder folder;
    QFile file(ToQString(folder.Write("a.xml", std::string(1536, ' '))));
    ASSERT_TRUE(file.open(QFile::ReadWrite) &&
                file.setFileTime(QDateTime({2024, 9, 21}, {17, 5}), QFile::FileModificationTime));

    FilePanel panel(nullptr, {}, ToQString(folder.GetPath()));
    panel.show();
    const auto* const list = panel.findChild<QTreeView*>("treeView");
    const auto getRow = [&] {
        QStringList texts;
        for (int column = 0; column < list->model()->columnCount(); ++column)
            if (!list->isColumnHidden(column))
                texts << list->model()->index(0, column, list->rootIndex()).data().toString();
        return texts;
    };
    ASSERT_TRUE(WaitWithWindows([&] { return list->model()->rowCount(list->rootIndex()) > 0; }));
    EXPECT_EQ(getRow(), (QStringList{"a.xml", "1,5 kB", "21.09.2024 17:05"}));
    XpSetLocale(before);
}

TEST(FilePanel, OpensAllFilesWhoseNamesAreTyped)
{
    const ScratchFolder folder;
    const QStringList files{ToQString(folder.Write("a b.jpg", "")), ToQString(folder.Write("de.jpg", ""))};
    FilePanel panel(nullptr, {}, ToQString(folder.GetPath()));
    panel.setFileMode(QFileDialog::ExistingFiles);
    panel.show();
    const auto* const list = panel.findChild<QTreeView*>("treeView");
    ASSERT_TRUE(WaitWithWindows([&] { return list->model()->rowCount(list->rootIndex()) == files.size(); }));
    auto* const name = panel.findChild<QLineEdit*>("fileNameEdit");
    panel.activateWindow();
    name->setFocus();
    ASSERT_TRUE(WaitWithWindows([&] { return name->hasFocus(); }));
    QTest::keyClicks(name, "\"a b.jpg\" \"de.jpg\"");
    EXPECT_EQ(panel.selectedFiles(), files);
}

TEST(FilePanel, OpensAllFilesThatAreClicked)
{
    const ScratchFolder folder;
    const QStringList files{ToQString(folder.Write("5\"x7.jpg", "")), ToQString(folder.Write("a.jpg", ""))};
    FilePanel panel(nullptr, {}, ToQString(folder.GetPath()));
    panel.setFileMode(QFileDialog::ExistingFiles);
    panel.show();
    auto* const list = panel.findChild<QTreeView*>("treeView");
    ASSERT_TRUE(WaitWithWindows([&] { return list->model()->rowCount(list->rootIndex()) == files.size(); }));
    panel.activateWindow();
    list->setFocus();
    ASSERT_TRUE(WaitWithWindows([&] { return list->hasFocus(); }));
    list->selectAll();
    panel.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
    EXPECT_FALSE(panel.isVisible());
    QStringList opened = panel.selectedFiles();
    opened.sort();
    EXPECT_EQ(opened, files);
}

TEST(FilePanel, ChoosesTheFolderThatIsShownOrNamed)
{
    const ScratchFolder folder;
    for (const char* const path : {"a/a", "b", "5\"x7", "x7", ".c"})
        ASSERT_TRUE(QDir(ToQString(folder.GetPath())).mkpath(path));
    struct Case
    {
        const char* name;
        std::function<void(const PanelHand&)> act;
        const char* chosen;
    };
    const Case cases[] = {
        {"at once", [](const PanelHand&) {}, ""},
        {"marked", [](const PanelHand& hand) { hand.Mark("b"); }, "/b"},
        {"entered", [](const PanelHand& hand) { hand.Enter("a"); }, "/a"},
        {"left",
         [](const PanelHand& hand) {
             hand.Enter("a");
             hand.Mark("a");
             hand.Press("toParentButton");
         },
         ""},
        {"left after typing",
         [](const PanelHand& hand) {
             hand.Enter("a");
             hand.Type("none");
             hand.Press("toParentButton");
         },
         ""},
        {"left and come back to after typing",
         [](const PanelHand& hand) {
             hand.Type("a/a");
             hand.Press("toParentButton");
             hand.Press("backButton");
         },
         ""},
        {"unmarked",
         [](const PanelHand& hand) {
             hand.Mark("b");
             hand.Mark("b", Qt::ControlModifier);
         },
         ""},
        {"quotation mark", [](const PanelHand& hand) { hand.Mark("5\"x7"); }, "/5\"x7"},
        {"typed quotation mark", [](const PanelHand& hand) { hand.Type("5\"x7"); }, "/5\"x7"},
        {"typed path", [](const PanelHand& hand) { hand.Type("a/a/"); }, "/a/a"},
        {"hidden", [](const PanelHand& hand) { hand.Type(".c/"); }, "/.c"},
    };
    for (const Case& c : cases) {
        WhenOpen([&](QDialog& panel) {
            c.act(PanelHand(panel));
            panel.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
            if (panel.isVisible())
                panel.reject();
        });
        EXPECT_EQ(ToXpString(RunFolderPanel(nullptr, folder.GetPath())), folder.GetPath() + c.chosen)
            << c.name;
    }
}

TEST(FilePanel, OpensNoNeighbourOfAFileThatGoes)
{
    const ScratchFolder folder;
    folder.Write("b.jpg", "");
    const QString marked = ToQString(folder.Write("a.jpg", ""));
    FilePanel panel(nullptr, {}, ToQString(folder.GetPath()));
    panel.show();
    PanelHand(panel).Mark("a.jpg");
    EXPECT_EQ(panel.selectedFiles(), QStringList(marked));
    ASSERT_TRUE(QFile::remove(marked));
    const auto* const list = panel.findChild<QTreeView*>("treeView");
    ASSERT_TRUE(WaitWithWindows([&] { return list->model()->rowCount(list->rootIndex()) == 1; }));
    EXPECT_EQ(panel.selectedFiles(), QStringList(marked)); // of which the panel says that it isn't there
}

TEST(FilePanel, SaysWhatItsButtonDoes)
{
    const ScratchFolder folder;
    ASSERT_TRUE(QDir(ToQString(folder.GetPath())).mkpath("a/b"));
    folder.Write("a/c.jpg", "");
    const auto getButton = [](const QDialog& panel, QDialogButtonBox::StandardButton button) {
        return panel.findChild<QDialogButtonBox*>()->button(button);
    };
    FilePanel toSave(nullptr, {}, ToQString(folder.GetPath()));
    toSave.setAcceptMode(QFileDialog::AcceptSave);
    toSave.setFileMode(QFileDialog::AnyFile);
    toSave.show();
    const QString save = getButton(toSave, QDialogButtonBox::Save)->text();
    for (const auto& [typed, isFolder] : {std::pair("a/b", true), {"c", false}}) {
        PanelHand(toSave).Type(typed);
        EXPECT_EQ(getButton(toSave, QDialogButtonBox::Save)->text() != save, isFolder) << typed;
    }
    toSave.hide();

    FilePanel toOpen(nullptr, {}, ToQString(folder.GetPath()));
    toOpen.show();
    const PanelHand hand(toOpen);
    hand.Type("a/c.jpg");
    EXPECT_TRUE(getButton(toOpen, QDialogButtonBox::Open)->isEnabled());
    hand.Press("toParentButton"); // where there is no such file
    EXPECT_FALSE(getButton(toOpen, QDialogButtonBox::Open)->isEnabled());
    hand.Press("backButton");
    EXPECT_TRUE(getButton(toOpen, QDialogButtonBox::Open)->isEnabled());
}

TEST(FilePanel, LeavesTheColumnsOfOtherPrograms)
{
    const auto useOtherProgram = [](const std::function<void(QHeaderView&)>& act) {
        QFileDialog dialog;
        dialog.setOption(QFileDialog::DontUseNativeDialog);
        act(*dialog.findChild<QTreeView*>("treeView")->header());
    };
    for (const bool isHidden : {true, false}) {
        useOtherProgram([&](QHeaderView& columns) { columns.setSectionHidden(2, isHidden); });
        FilePanel(nullptr, {}).show();
        useOtherProgram([&](QHeaderView& columns) { EXPECT_EQ(columns.isSectionHidden(2), isHidden); });
    }
}

TEST(FilePanel, DeletesAndMovesNothing)
{
    const ScratchFolder folder;
    FilePanel panel(nullptr, {}, ToQString(folder.Write("a.jpg", "")));
    panel.show();
    auto* const list = panel.findChild<QTreeView*>("treeView");
    ASSERT_TRUE(WaitWithWindows([&] { return list->model()->rowCount(list->rootIndex()) == 1; }));
    panel.activateWindow();
    list->setFocus();
    list->setCurrentIndex(list->model()->index(0, 0, list->rootIndex()));
    ASSERT_TRUE(WaitWithWindows([&] { return list->hasFocus(); }));
    bool isAsked = false;
    QTimer::singleShot(50, [&] {
        if (QWidget* const question = QApplication::activeModalWidget()) {
            isAsked = true;
            question->close();
        }
    });
    QTest::keyClick(list, Qt::Key_Delete);
    QTest::qWait(60);
    EXPECT_FALSE(isAsked);

    for (const char* const name : {"listView", "treeView"}) // neither its own files nor those of others
        EXPECT_FALSE(panel.findChild<QWidget*>(name)->acceptDrops()) << name;
}
