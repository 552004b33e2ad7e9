#include "BatchDialogController.h"

#include "BfApplication.h"
#include "BfShell.h"
#include "CBcThumbnailBrowser.h"
#include "OpenDialog.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "SettingsTransfer.h"
#include "Texts.h"
#include "WaitWithWindows.h"
#include "Window.h"
#include "XpPathText.h"
#include "XpRegistry.h"
#include "XpStandardFolders.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <gmock/gmock.h>

#include <filesystem>
#include <stdexcept>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

namespace fs = std::filesystem;

// The control that has this name before it.
template <class Control>
Control& Find(const QWidget& dialog, const QString& name)
{
    for (const QLabel* label : dialog.findChildren<QLabel*>()) {
        if (label->text() != name || !label->buddy())
            continue;
        if (auto* control = qobject_cast<Control*>(label->buddy()))
            return *control;
        return *label->buddy()->findChild<Control*>();
    }
    throw std::runtime_error("no " + name.toStdString());
}

QAbstractButton& FindButton(const QWidget& dialog, const QString& text)
{
    for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
        if (button->text() == text)
            return *button;
    throw std::runtime_error("no " + text.toStdString());
}

bool Shows(const QWidget& dialog, const QString& text)
{
    return std::ranges::any_of(dialog.findChildren<QLabel*>(),
                               [&](const QLabel* label) { return label->text() == text; });
}

// The whole program, with the real worker behind the dialog, and a user who answers its questions.
class BatchDialogThreads : public testing::Test
{
protected:
    BatchDialogThreads()
    {
        qputenv("HOME", m_folder.GetPath().c_str());
        qputenv("XDG_CACHE_HOME", (m_folder / "cache").c_str());
        BfSetMessageDialog([this](int, const XpString& message) {
            m_questions.emplace_back(message.GetView());
            return m_answer;
        });
        BfCreateApplication();
        const std::unique_ptr<XpRegistry> remembered = BfOpenRegistryKeyForWrite("DialogBatch");
        for (const char* name : {"SaveDirectory", "SaveFileType", "SavePrefixName", "SaveNamingPattern"})
            EXPECT_EQ(remembered->SetString(name, ""), XpOK);
    }
    ~BatchDialogThreads() override
    {
        BfDestroyApplication();
        BfSetMessageDialog({});
        qputenv("HOME", m_home);
    }

    void AddPicture(const char* name, const char* dateTaken = "2024:09:21 10:11:12", int width = 320)
    {
        RawFileOptions options;
        options.width = width;
        options.height = width * 3 / 4;
        RawFile raw(options);
        raw.MakeRewritable();
        raw.exif.SetText(36867, dateTaken);
        ASSERT_TRUE(raw.Save((m_folder / name).c_str()));
        Add(m_folder / name);
    }
    void Add(const XpString& path)
    {
        m_pictures.push_back(std::make_shared<BcThumbnailItem>(path, 0, nullptr, nullptr));
    }

    std::vector<std::string> GetNewFiles() const
    {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator((m_folder / "out").c_str()))
            if (entry.path().extension() != ".log")
                names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    // Opens the dialog, for the target folder "out".
    void Open(const std::function<void(QDialog&)>& act)
    {
        BatchDialogController dialog(m_pictures, nullptr);
        WhenOpen([&](QDialog& opened) {
            Find<QLineEdit>(opened, "Save in").setText(ToQString(m_folder / "out"));
            act(opened);
        });
        dialog.exec();
    }

    const QByteArray m_home = qgetenv("HOME");
    const ScratchFolder m_folder;
    BcThumbnailItems m_pictures;
    std::vector<std::string> m_questions;
    int m_answer = BF_PROMPT_OK;
};

void Choose(const QWidget& dialog, const QString& name, const QString& entry)
{
    Find<QComboBox>(dialog, name).setCurrentText(entry);
}

std::vector<std::string> GetLog(const QWidget& progress)
{
    const QListWidget& log = *progress.findChild<QListWidget*>();
    std::vector<std::string> lines;
    lines.reserve(size_t(log.count()));
    for (int row = 0; row < log.count(); ++row)
        lines.push_back(log.item(row)->text().toStdString());
    return lines;
}

} // namespace

TEST_F(BatchDialogThreads, SaveWhatTheyCanAndTellOfTheRest)
{
    AddPicture("a.PNX");
    Add(m_folder.Write("damaged.PNX", "no picture"));
    Add(m_folder.Write("c.JPG", "not a raw file"));
    AddPicture("d.PNX", "2023:12:31 23:59:59");
    const Window<CBcThumbnailBrowser> browser;
    browser->SetFolder(m_folder / "out");
    std::vector<std::string> log;
    Open([&](QDialog& dialog) {
        Choose(dialog, "Format", "TIFF");
        Choose(dialog, "File name", "Text, date taken and number");
        QTest::keyClicks(&Find<QLineEdit>(dialog, "Text"), "Trip");
        EXPECT_TRUE(Shows(dialog, "Raw files: 3 of 4 pictures"));
        EXPECT_TRUE(Shows(dialog, "Trip-20240921-00001.TIF"));
        WhenOpen([&](QDialog& progress) {
            EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(progress) == QStringList("Close"); }));
            log = GetLog(progress);
            EXPECT_TRUE(Shows(progress, "Finished. Not everything could be done"));
            Press(progress, "Close");
        });
        Press(dialog, "Save");
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_THAT(GetNewFiles(), ElementsAre("Trip-20231231-00004.TIF", "Trip-20240921-00001.TIF"));
    EXPECT_THAT(log, ElementsAre("a.PNX is saved as Trip-20240921-00001.TIF",
                                 "damaged.PNX was left out: damaged or of another format",
                                 "d.PNX is saved as Trip-20231231-00004.TIF", "Finished"));
    EXPECT_TRUE(WaitWithWindows([&] { return browser->GetFolderStatus().total == 2; })); // which shows them
    ASSERT_EQ(m_questions.size(), 2u);
    EXPECT_THAT(m_questions[0], testing::HasSubstr("Only raw"));  // the JPEG file
    EXPECT_THAT(m_questions[1], testing::HasSubstr("not exist")); // the folder
}

TEST_F(BatchDialogThreads, GoOnAfterAStopWithoutReplacingAnything)
{
    std::vector<std::string> all; // more than are worked on at once
    for (const char number : std::string_view("123456789")) {
        AddPicture((std::string(1, number) + ".PNX").c_str(), "2024:09:21 10:11:12",
                   number == '1' ? 320 : 640);
        all.push_back(std::string(1, number) + ".JPG");
    }
    Open([&](QDialog& dialog) {
        WhenOpen([&](QDialog& progress) {
            QObject::connect(progress.findChild<QListWidget*>()->model(), &QAbstractItemModel::rowsInserted,
                             &progress, [&progress] { progress.reject(); });
            EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(progress) == QStringList("Close"); }));
            EXPECT_EQ(GetLog(progress).size(), all.size() + 1) << "what was left out, too";
            Press(progress, "Close");
        });
        Press(dialog, "Save");
    });
    const std::vector<std::string> saved = GetNewFiles();
    EXPECT_GE(saved.size(), 1u);
    EXPECT_LT(saved.size(), all.size());
    for (const std::string& name : saved)
        m_folder.Write(("out/" + name).c_str(), "retouched since");

    m_questions.clear();
    m_answer = BF_PROMPT_NO;
    Open([&](QDialog& dialog) {
        WhenOpen([&](QDialog& progress) {
            EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(progress) == QStringList("Close"); }));
            EXPECT_EQ(GetLog(progress).size(), all.size() - saved.size() + 1);
            Press(progress, "Close");
        });
        Press(dialog, "Save");
    });
    EXPECT_EQ(m_questions.size(), saved.size());
    EXPECT_THAT(GetNewFiles(), ElementsAreArray(all));
    for (const std::string& name : all) {
        const bool isKept = ReadWholeFile(m_folder / ("out/" + name).c_str()) == "retouched since";
        EXPECT_EQ(isKept, std::ranges::count(saved, name) == 1) << name;
    }
}

TEST_F(BatchDialogThreads, TakeATypedNameForAFolderBesideThePictures)
{
    AddPicture("a.PNX");
    Open([&](QDialog& dialog) {
        QLineEdit& folder = Find<QLineEdit>(dialog, "Save in");
        folder.setText("out");
        WhenOpen([&](QDialog& progress) {
            EXPECT_EQ(folder.text(), ToQString(m_folder / "out"));
            EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(progress) == QStringList("Close"); }));
            Press(progress, "Close");
        });
        QTest::keyClick(&folder, Qt::Key_Return);
    });
    EXPECT_THAT(GetNewFiles(), ElementsAre("a.JPG"));
}

TEST_F(BatchDialogThreads, DevelopAllFilesWithTheSettingsOfOne)
{
    AddPicture("a.PNX");
    BfDevelopmentParameters settings;
    settings.GetUserParameter()->Exposure = 120;
    ASSERT_EQ(settings.SaveToFile(XpJoinPath(XpGetSettingsFolder(), "Bright.xml")), XpOK);
    Open([&](QDialog& dialog) {
        const QAbstractButton& save = FindButton(dialog, "Save");
        const QLineEdit& file = Find<QLineEdit>(dialog, "Saved settings");
        // The file panel opens by itself, but not again.
        bool hasOpened = false;
        FindButton(dialog, "Use saved settings for all").click();
        WhenOpen([&](QDialog& panel) {
            hasOpened = true;
            panel.reject();
        });
        EXPECT_TRUE(
            WaitWithWindows([&] { return hasOpened && QApplication::activeModalWidget() == &dialog; }));
        FindButton(dialog, "Use saved settings for all").click();
        QTest::qWait(10);
        EXPECT_EQ(QApplication::activeModalWidget(), &dialog);
        EXPECT_FALSE(save.isEnabled());
        EXPECT_FALSE(FindButton(dialog, "View…").isEnabled());

        WhenOpen([](QDialog& panel) {
            panel.findChild<QLineEdit*>()->setText("Bright.xml");
            WhenOpen([](QDialog& viewer) { viewer.accept(); });
            panel.accept();
        });
        Press(*Find<QLineEdit>(dialog, "Saved settings").parentWidget(), "Browse…");
        EXPECT_TRUE(file.text().endsWith("/Bright.xml"));
        EXPECT_TRUE(save.isEnabled());
        EXPECT_TRUE(FindButton(dialog, "View…").isEnabled());

        Choose(dialog, "Format", "PNX raw");
        WhenOpen([](QDialog& progress) {
            EXPECT_TRUE(WaitWithWindows([&] { return GetButtonTexts(progress) == QStringList("Close"); }));
            Press(progress, "Close");
        });
        Press(dialog, "Save");
    });
    const auto stored = ReadStoredSettings(m_folder / "out/a.PNX");
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->GetUserParameter()->Exposure, 120);
}

TEST_F(BatchDialogThreads, RememberTheirChoices)
{
    m_answer = BF_PROMPT_CANCEL; // to making the folder
    const auto makeTiffsDeeper = [](QDialog& dialog) {
        Choose(dialog, "Format", "TIFF");
        WhenOpen([](QDialog& details) {
            EXPECT_FALSE(Find<QComboBox>(details, "Quality").isEnabled());
            FindButton(details, "16").click();
            Press(details, "OK");
        });
        Press(dialog, "Details…");
        EXPECT_TRUE(Shows(dialog, "16 bits, sRGB"));
    };
    Open([&](QDialog& dialog) {
        makeTiffsDeeper(dialog);
        Press(dialog, "Cancel");
    });
    Open([&](QDialog& dialog) {
        EXPECT_TRUE(Shows(dialog, "sRGB, high quality")); // a JPEG, as ever
        Choose(dialog, "Format", "TIFF");
        EXPECT_TRUE(Shows(dialog, "16 bits, sRGB"));
        Choose(dialog, "File name", "Text and number");
        QTest::keyClicks(&Find<QLineEdit>(dialog, "Text"), QString(31, 'x'));
        Press(dialog, "Save");
    });
    Open([](QDialog& dialog) {
        EXPECT_EQ(Find<QComboBox>(dialog, "Format").currentText(), "TIFF");
        EXPECT_EQ(Find<QComboBox>(dialog, "File name").currentText(), "Text and number");
        EXPECT_EQ(Find<QLineEdit>(dialog, "Text").text(), QString(30, 'x'));
        dialog.reject();
    });
}
