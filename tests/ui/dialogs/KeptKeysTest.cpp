#include "KeptKeys.h"

#include "BfApplication.h"
#include "BfNotificationManager.h"
#include "OpenDialog.h"
#include "ProgressDialogController.h"
#include "ScratchFolder.h"
#include "WaitWithWindows.h"

#include <QEventLoop>
#include <QKeyEvent>
#include <QShortcut>
#include <gtest/gtest.h>

namespace {

// Notes what reaches it.
class Pictures : public QWidget
{
public:
    Pictures()
    {
        QObject::connect(new QShortcut(Qt::Key_3, this), &QShortcut::activated,
                         [this] { m_log += "stars "; });
        show();
        activateWindow();
        EXPECT_TRUE(WaitWithWindows([this] { return isActiveWindow(); }));
    }

    // Unlike the test's own loops, this one waits for events.
    void WaitForEnd()
    {
        QEventLoop events;
        QTimer::singleShot(patience, &events, &QEventLoop::quit);
        QObject::connect(this, &Pictures::windowTitleChanged, &events, &QEventLoop::quit);
        events.exec();
    }

    QString m_log;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        m_log += event->text() + " ";
        if (event->key() == Qt::Key_Q) {
            QDialog question;
            QTimer::singleShot(200, &question, &QDialog::reject);
            question.exec();
        }
        if (event->key() == Qt::Key_Q || event->key() == Qt::Key_Z)
            setWindowTitle(event->text());
    }
    void mousePressEvent(QMouseEvent*) override { m_log += "click "; }
};

class KeysDuringWork : public testing::Test
{
protected:
    KeysDuringWork()
    {
        qputenv("XDG_CACHE_HOME", (m_folder / "cache").c_str());
        BfCreateApplication();
    }
    ~KeysDuringWork() override { BfDestroyApplication(); }

    // The user does this while settings are pasted. Returns whether that has stopped the work.
    static bool Paste(const std::function<void()>& act)
    {
        ProgressDialogController progress(ProgressJob::ApplySettings);
        QTimer::singleShot(0, [&] {
            act();
            BfPostEvent({}, BF_NOTIFY_BATCH_COMPLETE);
        });
        progress.exec();
        return progress._isAborted();
    }

    const ScratchFolder m_folder;
    Pictures m_pictures;
    QWindow* const m_window = m_pictures.windowHandle();
};

TEST_F(KeysDuringWork, GoOnInTheirOrderWhenItHasEnded)
{
    EXPECT_FALSE(Paste([&] {
        QTest::keyClick(m_window, Qt::Key_A);
        for (const auto type : {QEvent::KeyRelease, QEvent::KeyPress}) // is held
            qt_handleKeyEvent(m_window, type, Qt::Key_A, {}, "a", true);
        QTest::keyClick(m_window, Qt::Key_3);
        QTest::mouseClick(m_window, Qt::LeftButton, {}, {5, 5});
        QTest::keyClick(m_window, Qt::Key_B);
    }));
    EXPECT_EQ(m_pictures.m_log, "");
    QTest::keyClick(m_window, Qt::Key_Z); // may not overtake the others
    m_pictures.WaitForEnd();
    EXPECT_EQ(m_pictures.m_log, "a stars b z ");
}

TEST_F(KeysDuringWork, AreNoAnswerToWhatOneOfThemOpens)
{
    EXPECT_FALSE(Paste([&] {
        for (const auto key : {Qt::Key_Q, Qt::Key_3})
            QTest::keyClick(m_window, key);
    }));
    m_pictures.WaitForEnd();
    QTest::keyClick(m_window, Qt::Key_Z);
    EXPECT_EQ(m_pictures.m_log, "q z ");
}

TEST_F(KeysDuringWork, LeaveOutEscapeWhichStopsIt)
{
    EXPECT_TRUE(Paste([&] { QTest::keyClick(m_window, Qt::Key_Escape); }));
    QTest::keyClick(m_window, Qt::Key_Z);
    EXPECT_EQ(m_pictures.m_log, "z ");
}

} // namespace
