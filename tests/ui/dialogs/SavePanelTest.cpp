#include "SavePanel.h"

#include "BfDocumentWriter.h"
#include "BfPrintPicture.h"
#include "OpenDialog.h"
#include "OpenPicture.h"
#include "RawFile.h"
#include "SavePanelView.h"
#include "ScreenColors.h"
#include "SizeField.h"
#include "Texts.h"
#include "TrimmingAndInclinationView.h"
#include "WaitWithWindows.h"
#include "XpFileQueries.h"
#include "XpImageIo.h"
#include "XpStandardFolders.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTreeView>
#include <optional>
#include <unistd.h>

namespace {

class SavePanelThreads : public OpenPicture
{
protected:
    static QLineEdit& GetName(const SavePanel& panel) { return *panel.findChild<QLineEdit*>("fileNameEdit"); }
    static void ChooseType(SavePanel& panel, int index)
    {
        auto* menu = panel.findChild<QComboBox*>("fileTypeCombo");
        menu->setCurrentIndex(index);
        emit menu->activated(index);
    }
    static void Type(SizeField* field, const char* text)
    {
        field->selectAll();
        QTest::keyClicks(field, text);
        QTest::keyClick(field, Qt::Key_Return);
    }
    static void Trim(SavePanel& panel, const std::function<void(TrimmingAndInclinationView&)>& act)
    {
        WhenOpen([&](QDialog& dialog) { act(dynamic_cast<TrimmingAndInclinationView&>(dialog)); });
        Press(panel, GetText("TrimmingDialog/Open"));
    }
};

} // namespace

TEST_F(SavePanelThreads, OfferWhatFitsTheType)
{
    const XpString raw = m_folder / "IMG.v2.KT2";
    ASSERT_TRUE(RawFile(RawFileOptions()).Save(raw.c_str()));
    const SavePanel saveRaw(Open(raw), false, nullptr);
    EXPECT_EQ(GetName(saveRaw).text(), "IMG.v2.PNX");
    EXPECT_EQ(saveRaw.GetTarget().parameters.GetType(), BF_FILE_KIND_RAW);
    EXPECT_TRUE(saveRaw.findChildren<SizeField*>().isEmpty());

    SavePanel panel(Open(raw), true, nullptr);
    EXPECT_EQ(GetName(panel).text(), "IMG.v2.JPG");
    GetName(panel).setText("IMG.v3");
    EXPECT_EQ(panel.GetTarget().path, m_folder / "IMG.v3.JPG");
    ChooseType(panel, 1);
    EXPECT_EQ(panel.GetTarget().path, m_folder / "IMG.v3.TIF");
    const auto menus = panel.findChild<SavePanelView*>()->findChildren<QComboBox*>();
    EXPECT_FALSE(menus[0]->isEnabled()) << "the quality";
    EXPECT_TRUE(menus[1]->isEnabled()) << "the colour space";
    ChooseType(panel, 0);
    EXPECT_TRUE(menus[0]->isEnabled());
}

TEST_F(SavePanelThreads, KeepTheProportionsOfTypedSizes)
{
    SavePanel panel(Open(WritePicture("a.jpg")), true, nullptr);
    const auto fields = panel.findChildren<SizeField*>();
    EXPECT_TRUE(panel.GetTarget().parameters.m_targetRect.IsRectEmpty()) << "all of it, as large as it is";
    const struct
    {
        int field;
        const char* typed;
        XpSize size;
    } cases[] = {
        {0, "3a01", {301, 201}}, {1, "201", {302, 201}}, {0, "1234567", {10000, 6667}}, {0, "5", {150, 100}}};
    for (const auto& [field, typed, size] : cases) {
        Type(fields[field], typed);
        EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect({}, size)) << typed;
        EXPECT_EQ(fields[1 - field]->text().toInt(), field ? size.w : size.h);
    }

    // An emptied field stands for the picture's own size, also when Save is pressed while it is empty.
    Type(fields[1], "150");
    fields[1]->selectAll();
    QTest::keyClick(fields[1], Qt::Key_Delete);
    EXPECT_TRUE(panel.GetTarget().parameters.m_targetRect.IsRectEmpty());
    EXPECT_EQ(fields[0]->text(), "600");

    // A look at the trimming dialog changes nothing, and trimming that is switched off again neither.
    Type(fields[0], "300");
    const auto confirm = [](TrimmingAndInclinationView& dialog) { dialog.accept(); };
    const auto tick = [](TrimmingAndInclinationView& dialog) {
        dialog.findChild<QCheckBox*>()->click();
        dialog.accept();
    };
    Trim(panel, confirm);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(0, 0, 300, 200));
    Trim(panel, tick);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(150, 100, 450, 300));
    EXPECT_EQ(fields[0]->text(), "300");
    EXPECT_FALSE(fields[0]->isEnabled());
    Trim(panel, tick);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(0, 0, 300, 200));
    EXPECT_FALSE(panel.GetTarget().parameters.m_bTrimming);
}

TEST_F(SavePanelThreads, TakeNamesAsTheyWereTyped)
{
    const auto document = Open(WritePicture("a.jpg"));
    m_folder.Write("sub/file", "");
    const std::string tooLong(260, 'a');
    const std::string fits(251, 'a');
    const struct
    {
        std::string typed;
        std::string written; // empty: the panel stays
    } cases[] = {{"Frame 5\".KT2", "Frame 5\".JPG"},
                 {"\"a\" \"b\"", "\"a\" \"b\".JPG"},
                 {"sub/b", "sub/b.JPG"},
                 {fits, fits + ".JPG"},
                 {tooLong, ""},
                 {"new/b", ""},
                 {"sub", ""},
                 {"", ""}};
    for (const auto& [typed, written] : cases) {
        SavePanel panel(document, true, nullptr);
        panel.show();
        GetName(panel).setFocus(); // else the list takes the name back
        EXPECT_TRUE(WaitWithWindows([&] { return panel.isActiveWindow(); }));
        GetName(panel).setText(QString::fromStdString(typed));
        if (typed == tooLong)
            WhenOpen([](QDialog& dialog) { dialog.reject(); });
        Press(panel, GetText("SaveDialog/Save"));
        EXPECT_EQ(panel.isVisible(), written.empty()) << typed;
        EXPECT_TRUE(written.empty() || panel.GetTarget().path == m_folder / written.c_str()) << typed;
    }
}

TEST_F(SavePanelThreads, SaveIntoTheMarkedFolder)
{
    const auto document = Open(WritePicture("a.jpg"));
    m_folder.Write("sub/file", "");
    m_folder.Write("sub/b.JPG", "");
    const auto makeFolder = [](SavePanel& panel, const char* typed, Qt::Key key) {
        Press(panel, GetText("SaveDialog/NewFolder"));
        auto* const name = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(name);
        QTest::keyClicks(name, typed);
        QTest::keyClick(name, key);
        EXPECT_TRUE(WaitWithWindows([&] { return GetName(panel).hasFocus(); })) << "for the next Return";
    };
    const auto mark = [](SavePanel& panel, const char* name) {
        auto* const list = panel.findChild<QTreeView*>("treeView");
        list->setFocus();
        EXPECT_TRUE(WaitWithWindows([&] {
            const QModelIndex first = list->model()->index(0, 0, list->rootIndex());
            list->setCurrentIndex(list->model()->match(first, Qt::DisplayRole, name).value(0));
            return list->currentIndex().isValid();
        }));
    };
    const struct
    {
        const char* name;
        std::function<void(SavePanel&)> act;
        const char* written;
    } cases[] = {
        {"made, but not wanted", [&](SavePanel& panel) { makeFolder(panel, "new", Qt::Key_Escape); },
         "a(1).jpg"},
        {"made", [&](SavePanel& panel) { makeFolder(panel, "new", Qt::Key_Return); }, "new/a.jpg"},
        {"there before", [&](SavePanel& panel) { makeFolder(panel, "sub", Qt::Key_Return); }, "sub/a.jpg"},
        {"marked", [&](SavePanel& panel) { mark(panel, "sub"); }, "sub/a.jpg"},
        {"marked before the name is changed",
         [&](SavePanel& panel) {
             mark(panel, "sub");
             QTest::mouseClick(&GetName(panel), Qt::LeftButton, {}, {2, 8});
             QTest::qWait(1);
             QTest::keyClicks(&GetName(panel), "c");
         },
         "sub/ca.jpg"},
        {"typed in part",
         [&](SavePanel& panel) {
             GetName(panel).selectAll();
             QTest::keyClicks(&GetName(panel), "sub2");
         },
         "sub2.JPG"},
    };
    for (const auto& [name, act, written] : cases) {
        const auto save = [&] {
            SavePanel panel(document, true, nullptr);
            panel.show();
            panel.activateWindow();
            GetName(panel).setFocus();
            EXPECT_TRUE(WaitWithWindows([&] { return GetName(panel).hasFocus(); }));
            act(panel);
            QTest::qWait(1);
            for (int i = 0; i < 2 && panel.isVisible(); ++i) // the first press may only open a folder
                Press(panel, GetText("SaveDialog/Save"));
            return !panel.isVisible() && panel.GetTarget().path == m_folder / written;
        };
        // On a busy computer, the list may still load, and forget what is being typed there.
        EXPECT_TRUE(save() || save() || save() || save() || save()) << name;
    }
}

TEST_F(SavePanelThreads, SaveByReturnIntoTheFolderAbove)
{
    m_folder.Write("sub/file", "");
    SavePanel panel(Open(WritePicture("sub/a.jpg")), true, nullptr);
    panel.show();
    panel.activateWindow();
    GetName(panel).setFocus();
    ASSERT_TRUE(WaitWithWindows([&] { return GetName(panel).hasFocus(); }));
    for (QPushButton* const button : panel.findChildren<QPushButton*>())
        if (button->text() == GetText("SaveDialog/Up"))
            QTest::mouseClick(button, Qt::LeftButton);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_FALSE(panel.isVisible());
    EXPECT_EQ(panel.GetTarget().path, m_folder / "a.jpg");
}

// A picture named ".JPG" would never be seen again.
TEST_F(SavePanelThreads, WaitForAName)
{
    SavePanel panel(Open(WritePicture("a.jpg")), true, nullptr);
    QPushButton* save = nullptr;
    for (QPushButton* const button : panel.findChildren<QPushButton*>())
        if (button->text() == GetText("SaveDialog/Save"))
            save = button;
    ASSERT_TRUE(save && save->isEnabled());
    for (const auto& [typed, isName] : {std::pair{"", false},
                                        {"  ", false},
                                        {".JPG", false},
                                        {" .tif", false},
                                        {"b", true},
                                        {"sub/.jpg", false},
                                        {"sub/", true}, // leads there
                                        {"..", true}}) {
        GetName(panel).setText(typed);
        EXPECT_EQ(save->isEnabled(), isName) << typed;
    }
}

TEST_F(SavePanelThreads, KeepTheNameWhenTheSameTypeIsPickedAgain)
{
    SavePanel panel(Open(WritePicture("a.jpg")), true, nullptr);
    for (const int type : {0, 0, 1, 1}) {
        GetName(panel).setText("Frame 1.5");
        ChooseType(panel, type);
        EXPECT_EQ(GetName(panel).text(), type ? "Frame 1.5.TIF" : "Frame 1.5.JPG");
    }
}

// Many cameras write a JPEG file beside each raw file.
TEST_F(SavePanelThreads, KeepTheJpegFileOfTheCamera)
{
    const XpString raw = m_folder / "IMG.PNX";
    ASSERT_TRUE(RawFile(RawFileOptions()).Save(raw.c_str()));
    m_folder.Write("IMG.JPG", "of the camera");
    m_folder.Write("sub/a.JPG", "");
    SavePanel panel(Open(raw), true, nullptr);
    EXPECT_EQ(GetName(panel).text(), "IMG(1).JPG");
    ChooseType(panel, 1);
    EXPECT_EQ(GetName(panel).text(), "IMG.TIF");
    ChooseType(panel, 0);
    panel.setDirectory(ToQString(m_folder / "sub"));
    emit panel.directoryEntered(ToQString(m_folder / "sub"));
    EXPECT_EQ(panel.GetTarget().path, m_folder / "sub/IMG.JPG");
}

TEST_F(SavePanelThreads, ListAllFilesOfTheType)
{
    for (const char* name : {"files/b.JPEG", "files/c.jpe", "files/d.jfif", "files/e.tif", "files/f.png"})
        m_folder.Write(name, "");
    SavePanel panel(Open(WritePicture("files/a.jpg")), true, nullptr);
    const QTreeView& list = *panel.findChild<QTreeView*>("treeView");
    const auto countFiles = [&] { return list.model()->rowCount(list.rootIndex()); };
    EXPECT_TRUE(WaitWithWindows([&] { return countFiles() == 4; })) << countFiles();
    ChooseType(panel, 1);
    EXPECT_TRUE(WaitWithWindows([&] { return countFiles() == 1; })) << countFiles();
}

TEST_F(SavePanelThreads, LetTypedNamesChooseTheType)
{
    SavePanel panel(Open(WritePicture("a.jpg")), true, nullptr);
    const struct
    {
        const char* typed;
        int type;
        const char* written;
    } cases[] = {{"b.tif", BF_FILE_KIND_TIFF, "b.tif"},   {"b", BF_FILE_KIND_TIFF, "b.TIF"},
                 {"b.JPEG", BF_FILE_KIND_JPEG, "b.JPEG"}, {"b.v2", BF_FILE_KIND_JPEG, "b.v2.JPG"},
                 {"b.TIFF", BF_FILE_KIND_TIFF, "b.TIFF"}, {"b.jpg", BF_FILE_KIND_JPEG, "b.jpg"},
                 {"b.pnx", BF_FILE_KIND_JPEG, "b.JPG"}};
    for (const auto& [typed, type, written] : cases) {
        GetName(panel).clear();
        QTest::keyClicks(&GetName(panel), typed);
        EXPECT_EQ(GetName(panel).text(), typed);
        EXPECT_EQ(panel.GetTarget().parameters.GetType(), type) << typed;
        EXPECT_EQ(panel.GetTarget().path, m_folder / written) << typed;
    }
}

TEST_F(SavePanelThreads, RefuseWhatIsNotMeant)
{
    const XpString raw = m_folder / "IMG.PNX";
    ASSERT_TRUE(RawFile(RawFileOptions()).Save(raw.c_str()));
    m_folder.Write("other.KT2", "raw");
    ASSERT_EQ(symlink("IMG.PNX", m_folder / "link.JPG"), 0);
    ASSERT_EQ(symlink("other.KT2", m_folder / "other.JPG"), 0);
    BfGetDocumentManager()->AddTab(std::make_shared<BfDocSummary>(WritePicture("open.JPG")));
    ASSERT_EQ(symlink("open.JPG", m_folder / "also open.JPG"), 0);
    const auto document = Open(raw);
    const struct
    {
        const char* typed;
        bool isExport;
        const char* reason;
    } cases[] = {{"also open.JPG", true, "“open.JPG” is open in another tab"},
                 {"link.JPG", true, "“link.JPG” leads to a file of another kind"},
                 {"other.JPG", true, "“other.JPG” leads to a file of another kind"},
                 {"b.jpg", false, "“Save as…” makes a raw file"}};
    for (const auto& [typed, isExport, reason] : cases) {
        SavePanel panel(document, isExport, nullptr);
        panel.show();
        GetName(panel).setText(typed);
        WhenOpen([&, reason = reason](QDialog& message) {
            EXPECT_TRUE(message.findChild<QLabel*>()->text().startsWith(reason)) << reason;
            message.reject();
        });
        Press(panel, GetText("SaveDialog/Save"));
        EXPECT_TRUE(panel.isVisible()) << typed;
    }
}

// The card with the folder was pulled out, the folder was renamed, or the toolkit can't name it.
TEST_F(SavePanelThreads, BeginWithTheUsersPicturesWhenTheFolderIsGone)
{
    const XpString picture = WritePicture("a.jpg");
    const auto gone = Open(m_folder.Write("card/a.jpg", ReadWholeFile(picture)));
    ASSERT_EQ(rename(m_folder / "card", m_folder / "renamed"), 0);
    const auto inLatin1 = Open(m_folder.Write("B\374cher/a.jpg", ReadWholeFile(picture)));
    for (const auto& document : {gone, inLatin1}) {
        const SavePanel last(Open(picture), true, nullptr);
        EXPECT_EQ(ToXpString(SavePanel(document, true, nullptr).directory().path()),
                  XpFollowLinks(XpGetSpecialFolder(XpSpecialFolderPictures, true)));
    }
}

TEST_F(SavePanelThreads, RememberTheFormButNotThePart)
{
    const auto document = Open(WritePicture("a.jpg"));
    const auto run = [&](const std::function<void(SavePanel&)>& act) {
        WhenOpen([&](QDialog& dialog) {
            auto& panel = dynamic_cast<SavePanel&>(dialog);
            act(panel);
            GetName(panel).setText("b");
            QTest::keyClick(&GetName(panel), Qt::Key_Return);
        });
        std::optional<BmSaveTarget> chosen;
        SavePanel::Run(document, true, nullptr, [&](const BmSaveTarget& target) {
            chosen = target;
            return true;
        });
        return chosen;
    };
    const auto first = run([](SavePanel& panel) {
        ChooseType(panel, 1);
        Trim(panel, [](TrimmingAndInclinationView& dialog) {
            dialog.findChild<QCheckBox*>()->click();
            dialog.accept();
        });
    });
    ASSERT_TRUE(first);
    EXPECT_TRUE(first->parameters.m_bTrimming);
    const auto second = run([](SavePanel&) {});
    ASSERT_TRUE(second);
    EXPECT_EQ(second->path, m_folder / "b.TIF");
    EXPECT_FALSE(second->parameters.m_bTrimming);
    EXPECT_EQ(second->angle, 0);
}

TEST_F(SavePanelThreads, ComeBackAsTheyWereWhenASaveFails)
{
    WhenOpen([](QDialog& panel) {
        Trim(dynamic_cast<SavePanel&>(panel), [](TrimmingAndInclinationView& dialog) {
            dialog.findChild<QCheckBox*>()->click();
            dialog.accept();
        });
        Press(panel, GetText("SaveDialog/Save"));
    });
    std::vector<BmSaveTarget> targets;
    SavePanel::Run(Open(WritePicture("a.jpg")), true, nullptr, [&](const BmSaveTarget& target) {
        targets.push_back(target);
        if (targets.size() == 1)
            WhenOpen([](QDialog& panel) { Press(panel, GetText("SaveDialog/Save")); });
        return targets.size() == 2;
    });
    ASSERT_EQ(targets.size(), 2u);
    EXPECT_EQ(targets[1].path, targets[0].path);
    EXPECT_TRUE(targets[1].parameters.m_bTrimming);
}

// Compares the pixels of the written file, also for a picture that is stored on its side.
TEST_F(SavePanelThreads, ExportWhatWasDrawn)
{
    for (const auto& [orientation, angle] : {std::pair{1, 0.0}, {6, 4.0}}) {
        const auto document = Open(WritePicture("a.jpg", orientation));
        SavePanel panel(document, true, nullptr);
        ChooseType(panel, 1);
        BfPrintPicture drawn;
        XpRect frame;
        Trim(panel, [&, angle = angle](TrimmingAndInclinationView& dialog) {
            dialog.findChild<QCheckBox*>()->click();
            auto& view = const_cast<BfViewTrimAndInclination&>(dialog.getCropAndInclination());
            view.SetDragHandle(BfViewTrimAndInclination::TopLeft);
            view.DragHandle(-30, 20);
            view.SetInclination(angle);
            frame = view.GetTrimRect();
            drawn = CutPrintPicture(view.GetPreviewPixmap(), frame, view.GetImageSize());
            dialog.accept();
        });

        const BmSaveTarget target = panel.GetTarget();
        const XpString path = m_folder / "b.TIF";
        ASSERT_EQ(BfGetDocumentController()->ExportTiff(false, document, path, XpColorSpaceSrgb, 8,
                                                        &target.parameters.m_targetRect, target.angle,
                                                        target.parameters.m_bTrimming),
                  XpOK);
        ASSERT_EQ(document->GetWriter()->Wait(), XpOK);
        document->SetWriter({});
        const auto written = XpImageIo::CreateByPathname(path)->Load(path, 1, nullptr, true, true);
        ASSERT_TRUE(written);
        ASSERT_EQ((XpSize{written->width, written->height}), frame.Size()) << orientation;
        const QImage expected = ConvertForScreen(drawn->GetPrivateHandle());
        const QImage shown = ConvertForScreen(written->GetPrivateHandle());
        int64_t difference = 0;
        for (qsizetype i = 0; i < shown.sizeInBytes(); ++i)
            difference += std::abs(shown.constBits()[i] - expected.constBits()[i]);
        EXPECT_LT(double(difference) / double(shown.sizeInBytes()), 1.5) << orientation;
    }
}
