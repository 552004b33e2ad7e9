#include "OpenDialog.h"
#include "OpenPicture.h"
#include "SizeField.h"
#include "Texts.h"
#include "TrimmingAndInclinationView.h"
#include "TrimmingPreviewView.h"

#include <QCheckBox>
#include <QComboBox>
#include <QTest>

namespace {

class TrimmingDialogThreads : public OpenPicture
{
protected:
    TrimmingDialogThreads() { m_dialog.initWithDocument(Open(WritePicture("a.jpg"))); }

    // What the user does in the dialog, and how it ends.
    int Run(const std::function<void()>& act)
    {
        WhenOpen([&](QDialog&) { act(); });
        return m_dialog.exec();
    }
    // Places are those in the picture, which is shown pixel by pixel.
    void Drag(const QPoint& from, const QPoint& to)
    {
        const QPoint origin(10, 10);
        auto* view = m_dialog.findChild<TrimmingPreviewView*>();
        QTest::mousePress(view, Qt::LeftButton, {}, origin + from);
        QTest::mouseMove(view, origin + to);
        QTest::mouseRelease(view, Qt::LeftButton, {}, origin + to);
    }
    void Tick(const char* key)
    {
        for (auto* box : m_dialog.findChildren<QCheckBox*>())
            if (box->text() == GetText(key))
                box->click();
    }
    const XpRect& GetFrame() const { return m_dialog.getCropAndInclination().GetTrimRect(); }

    TrimmingAndInclinationView m_dialog;
};

} // namespace

TEST_F(TrimmingDialogThreads, FollowTheMouse)
{
    EXPECT_TRUE(Run([this] {
        Drag({300, 200}, {350, 200}); // nothing is shown that could move
        EXPECT_EQ(GetFrame(), XpRect(0, 0, 600, 400));
        Tick("TrimmingDialog/Trimming");
        EXPECT_EQ(GetFrame(), XpRect(150, 100, 450, 300));
        Drag({150, 100}, {50, 60});
        EXPECT_EQ(GetFrame(), XpRect(50, 60, 450, 300));
        Drag({450, 180}, {420, 10});
        EXPECT_EQ(GetFrame(), XpRect(50, 60, 420, 300));
        Drag({200, 200}, {900, 210}); // the pointer leaves the picture
        EXPECT_EQ(GetFrame(), XpRect(230, 70, 600, 310));
        Press(m_dialog, "OK");
    }));
    EXPECT_TRUE(m_dialog.isTrim());
}

TEST_F(TrimmingDialogThreads, KeepTheFrameWhenAnotherButtonIsPressedOutside)
{
    EXPECT_TRUE(Run([this] {
        Tick("TrimmingDialog/Trimming");
        auto* view = m_dialog.findChild<TrimmingPreviewView*>();
        const QPoint outside(910, 210);
        QTest::mousePress(view, Qt::LeftButton, {}, {210, 210});
        QTest::mouseMove(view, outside);
        EXPECT_EQ(GetFrame(), XpRect(300, 100, 600, 300));
        QTest::mousePress(view, Qt::RightButton, {}, outside);
        QTest::mouseMove(view, outside + QPoint(1, 0));
        EXPECT_EQ(GetFrame(), XpRect(300, 100, 600, 300));
        QTest::mouseRelease(view, Qt::LeftButton, {}, outside);
        m_dialog.accept();
    }));
}

TEST_F(TrimmingDialogThreads, TakeNumbersAndForgetThemAfterCancel)
{
    const auto fields = m_dialog.findChildren<SizeField*>();
    auto* ratio = m_dialog.findChild<QComboBox*>();
    EXPECT_TRUE(Run([&] {
        EXPECT_FALSE(fields[0]->isEnabled());
        Tick("TrimmingDialog/Trimming");
        QTest::keyClick(ratio, Qt::Key_End); // 9 : 16
        EXPECT_EQ(GetFrame().Size(), (XpSize{225, 400}));
        fields[1]->selectAll();
        QTest::keyClicks(fields[1], "3x20");
        QTest::keyClick(fields[1], Qt::Key_Return);
        EXPECT_EQ(GetFrame().Size(), (XpSize{180, 320}));
        EXPECT_EQ(fields[0]->text(), "180");
        ASSERT_TRUE(m_dialog.isVisible()) << "Return only ends the typing";
        m_dialog.accept();
    }));
    const XpRect frame = GetFrame();

    EXPECT_FALSE(Run([&] {
        EXPECT_EQ(GetFrame(), frame);
        EXPECT_EQ(ratio->currentText(), "9 : 16");
        Tick("TrimmingDialog/Trimming");
        Drag({300, 200}, {350, 200});
        m_dialog.reject();
    }));
    EXPECT_FALSE(Run([&] {
        EXPECT_EQ(GetFrame(), frame);
        EXPECT_TRUE(m_dialog.isTrim());
        m_dialog.reject();
    }));
}
