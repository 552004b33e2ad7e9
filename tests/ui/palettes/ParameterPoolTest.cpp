#include "DevParameterPoolPalettePanel.h"

#include "OpenDialog.h"
#include "ScratchFolder.h"
#include "ShownPicture.h"
#include "WaitWithWindows.h"

#include <QEnterEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class ParameterPoolThreads : public ShownPicture
{
protected:
    ParameterPoolThreads()
    {
        qputenv("HOME", home.GetPath().c_str());
        for (int id = 0; id < 2; ++id)
            versions.Insert(BfVersionData(), true);
        versions.SetEditedId(1);
        GetExposure() = 70;
        EXPECT_EQ(GetSettings().SaveToFile(home.Write("Luvara/Settings/Bright.xml", "")), XpOK);
        GetExposure() = 0;
        m_program.configuration.LoadParameterPool();
        panel.emplace(nullptr);
        panel->show();
        Refresh(BF_NOTIFY_DOCUMENT_LOADED);
    }
    ~ParameterPoolThreads() override { qputenv("HOME", homeBefore); }

    BfDevelopmentParameters& GetSettings() { return m_document->GetImage(0)->GetDevelopmentParameters(); }
    int32_t& GetExposure() { return GetSettings().GetUserParameter()->Exposure; }
    QListWidget& GetList() { return *panel->findChild<QListWidget*>(); }
    void Refresh(bfNotificationCode code)
    {
        Post(code, m_document);
        QTest::qWait(0);
    }
    QStringList GetNames()
    {
        QStringList names;
        for (int row = 0; row < GetList().count(); ++row)
            names << GetList().item(row)->text();
        return names;
    }
    QStringList GetEnabled()
    {
        QStringList enabled;
        for (const QPushButton* button : panel->findChildren<QPushButton*>())
            if (button->isEnabled())
                enabled << button->text();
        return enabled;
    }
    // `answer` is the button to press in the message that follows.
    void SaveAs(const QString& name, const QString& answer = {})
    {
        WhenOpen([=](QDialog& window) {
            if (!answer.isEmpty())
                WhenOpen([answer](QDialog& message) { Press(message, answer); });
            window.findChild<QLineEdit*>()->setText(name);
            Press(window, "Save");
            if (window.isVisible())
                window.reject();
        });
        Press(*panel, "Save…");
    }

    const QByteArray homeBefore = qgetenv("HOME");
    const ScratchFolder home;
    BfVersionStack& versions = *m_document->GetVersionStack();
    std::optional<DevParameterPoolPalettePanel> panel;
};

} // namespace

TEST_F(ParameterPoolThreads, AppliesStoredSettings)
{
    EXPECT_THAT(GetNames(), ElementsAre("Bright"));
    EXPECT_THAT(GetEnabled(), ElementsAre("Save…"));
    GetList().setCurrentRow(0);
    EXPECT_THAT(GetEnabled(), ElementsAre("Apply", "View…", "Move to Trash", "Save…"));
    Press(*panel, "Apply");
    EXPECT_EQ(GetExposure(), 70);
    EXPECT_EQ(m_document->GetCommandHistory()->GetUndoCount(), 1);

    versions.SetEditedId(0); // as shot, and so it stays
    Refresh(BF_NOTIFY_VERSION_STACK_CHANGED);
    EXPECT_THAT(GetEnabled(), ElementsAre("View…", "Move to Trash", "Save…"));
    Refresh(BF_NOTIFY_DOCUMENT_CLOSED);
    EXPECT_THAT(GetEnabled(), ElementsAre("View…", "Move to Trash"));
}

TEST_F(ParameterPoolThreads, StoresTheSettingsOfTheDocument)
{
    GetExposure() = -30;
    SaveAs("Dark v1.2");
    EXPECT_THAT(GetNames(), ElementsAre("Bright", "Dark v1.2"));
    EXPECT_EQ(GetList().currentRow(), 1);
    BfDevelopmentParameters stored;
    EXPECT_EQ(stored.LoadFromFile(home / "Luvara/Settings/Dark v1.2.xml"), XpOK);
    EXPECT_EQ(stored.GetUserParameter()->Exposure, -30);

    // A name is that of a file in the settings folder, and nothing else.
    const std::string files = home.List();
    for (const char* name : {"../x", "/tmp/x", ".x"})
        SaveAs(name, "OK");
    SaveAs("");
    SaveAs("Bright", "Cancel");
    EXPECT_EQ(home.List(), files);
    EXPECT_EQ(stored.LoadFromFile(home / "Luvara/Settings/Bright.xml"), XpOK);
    EXPECT_EQ(stored.GetUserParameter()->Exposure, 70);
    SaveAs("Bright", "Replace");
    EXPECT_EQ(stored.LoadFromFile(home / "Luvara/Settings/Bright.xml"), XpOK);
    EXPECT_EQ(stored.GetUserParameter()->Exposure, -30);

    SaveAs(QString(70, 'x'));
    EXPECT_EQ(GetNames().back(), QString(60, 'x'));
}

TEST_F(ParameterPoolThreads, DeletesByKeyToo)
{
    struct Case
    {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        bool deletes;
    };
    for (const Case& c : {Case{Qt::Key_Delete, Qt::NoModifier, true},
                          {Qt::Key_Delete, Qt::ControlModifier, false},
                          {Qt::Key_Backspace, Qt::NoModifier, false},
                          {Qt::Key_Backspace, Qt::ControlModifier, true}}) {
        SaveAs("Old");
        EXPECT_EQ(GetList().currentItem()->text(), "Old");
        QTest::keyClick(&GetList(), c.key, c.modifiers);
        EXPECT_EQ(GetNames().size(), c.deletes ? 1u : 2u);
        if (!c.deletes)
            Press(*panel, "Move to Trash");
    }
    EXPECT_EQ(home.List().find("Settings/Old.xml"), std::string::npos);
    QTest::keyClick(&GetList(), Qt::Key_Delete); // nothing is selected
    EXPECT_THAT(GetNames(), ElementsAre("Bright"));
}

TEST_F(ParameterPoolThreads, ListsWhatIsStoredFromTheMenu)
{
    QWidget window;
    panel.emplace(&window);
    EXPECT_EQ(GetSettings().SaveToFile(home / "Luvara/Settings/New.xml"), XpOK);
    m_program.configuration.LoadParameterPool();
    QEvent back(QEvent::WindowActivate);
    QApplication::sendEvent(&window, &back);
    EXPECT_EQ(GetNames().size(), 2);
    QKeyEvent remove(QEvent::ShortcutOverride, Qt::Key_Delete, Qt::NoModifier);
    remove.ignore();
    QApplication::sendEvent(&window, &remove);
    EXPECT_FALSE(remove.isAccepted()) << "the window's own key";
    panel.reset();
}

TEST_F(ParameterPoolThreads, LetsThePictureShineThrough)
{
    const auto reaches = [this](double opacity) {
        return WaitWithWindows([=, this] { return std::abs(panel->windowOpacity() - opacity) < 0.01; });
    };
    EXPECT_TRUE(reaches(1));
    const XpString preferences = home / "config.xml";
    EXPECT_EQ(m_program.configuration.SaveToFile(preferences), XpOK);
    std::string text = ReadWholeFile(preferences);
    text.replace(text.find(">0<", text.find("UseTransparentPalette")), 3, ">1<");
    EXPECT_EQ(m_program.configuration.LoadFromFile(home.Write("config.xml", text)), XpOK);
    panel->hide();
    panel->move(300, 300); // away from the pointer
    panel->show();
    EXPECT_TRUE(reaches(0.7));
    QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
    QApplication::sendEvent(&*panel, &enter);
    EXPECT_TRUE(reaches(0.8)); // not at once
    EXPECT_TRUE(reaches(1));
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(&*panel, &leave);
    EXPECT_TRUE(reaches(0.7));
}
