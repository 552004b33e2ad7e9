#include "SavePanel.h"

#include "BfDocumentWriter.h"
#include "BfPrintPicture.h"
#include "OpenDialog.h"
#include "OpenPicture.h"
#include "RawFile.h"
#include "SavePanelView.h"
#include "SizeField.h"
#include "Texts.h"
#include "TrimmingAndInclinationView.h"
#include "XpImageIo.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QTest>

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
    } cases[] = {{0, "1a00", {100, 67}}, {1, "67", {101, 67}}, {0, "1234567", {10000, 6667}}};
    for (const auto& [field, typed, size] : cases) {
        Type(fields[field], typed);
        EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect({}, size)) << typed;
        EXPECT_EQ(fields[1 - field]->text().toInt(), field ? size.w : size.h);
    }

    // A look at the trimming dialog changes nothing, and trimming that is switched off again neither.
    Type(fields[0], "100");
    const auto confirm = [](TrimmingAndInclinationView& dialog) { dialog.accept(); };
    const auto tick = [](TrimmingAndInclinationView& dialog) {
        dialog.findChild<QCheckBox*>()->click();
        dialog.accept();
    };
    Trim(panel, confirm);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(0, 0, 100, 67));
    Trim(panel, tick);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(150, 100, 450, 300));
    EXPECT_EQ(fields[0]->text(), "300");
    EXPECT_FALSE(fields[0]->isEnabled());
    Trim(panel, tick);
    EXPECT_EQ(panel.GetTarget().parameters.m_targetRect, XpRect(0, 0, 100, 67));
    EXPECT_FALSE(panel.GetTarget().parameters.m_bTrimming);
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
        return SavePanel::Run(document, true, nullptr);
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

// Down to the pixels of the written file, also from a picture that is stored on its side.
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
        int64_t difference = 0;
        for (int i = 0; i < written->bytes; ++i)
            difference += std::abs(written->buffer[i] - drawn->buffer[i]);
        EXPECT_LT(double(difference) / written->bytes, 1.5) << orientation;
    }
}
