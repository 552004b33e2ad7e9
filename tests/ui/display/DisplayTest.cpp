#include "OpenImage.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "VmRenderRequest.h"
#include "WaitWithWindows.h"

#include <QProcess>
#include <QTest>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <sys/stat.h>

namespace {

// The program as it is installed, on a display of its own, with a keyboard before it.
class Display : public testing::Test
{
protected:
    Display()
    {
        chmod(m_home.GetPath(), 0700);
        m_environment.insert("HOME", m_home.GetPath().c_str());
        for (const char* name : {"XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME"})
            m_environment.insert(name, m_home.GetPath().c_str());
        m_environment.insert("LUVARA_RESOURCES", LUVARA_RESOURCES);
        m_environment.remove("QT_QPA_PLATFORM"); // the program chooses

        // It names the number that it has found free.
        m_server.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp"});
        EXPECT_TRUE(m_server.waitForReadyRead());
        m_environment.insert("DISPLAY", ":" + m_server.readLine().trimmed());
        for (QProcess* const process : {&m_windowManager, &m_program})
            process->setProcessEnvironment(m_environment);
        // Windows that open before it is ready may never be shown.
        m_windowManager.start("openbox", {"--startup", "echo ready"});
        EXPECT_TRUE(m_windowManager.waitForReadyRead());
        m_program.setProcessChannelMode(QProcess::ForwardedChannels);
    }
    ~Display() override
    {
        for (QProcess* const process : {&m_program, &m_windowManager, &m_server}) {
            process->terminate();
            if (!process->waitForFinished(10000))
                process->kill();
        }
    }

    // In the window that has the keyboard, if there is one yet. Given to one that waits for a dialog, the
    // keyboard would be lost when that closes in the same moment.
    void Press(const char* keys) const
    {
        QProcess keyboard;
        keyboard.setProcessEnvironment(m_environment);
        keyboard.start("xdotool", {"key", keys});
        keyboard.waitForFinished(60000);
    }

    const ScratchFolder m_home;
    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QProcess m_server;
    QProcess m_windowManager; // gives the keyboard back to the window when a dialog has closed
    QProcess m_program;
};

int GetRotation(const XpString& path)
{
    FILE* const file = fopen(path, "rb");
    std::unique_ptr<quor_velmic::IVmImage> image;
    const bool isOpen =
        file && quor_velmic::OpenImage(image, file, quor_velmic::VmImageTypePNX) == quor_velmic::VmErrorNone;
    if (file)
        fclose(file);
    return isOpen ? image->GetRotation() : -1;
}

TEST_F(Display, ShowsAPictureThatIsTurnedAndSaved)
{
    const XpString path = m_home / "a.PNX";
    RawFile raw({});
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {48, 64});
    ASSERT_TRUE(raw.Save(path.c_str()));
    ASSERT_EQ(GetRotation(path), 0);

    m_program.start(LUVARA, {path.c_str()});
    // Keys do nothing until the picture is there, and while a dialog shows the progress of the save.
    ASSERT_TRUE(WaitWithWindows([&] {
        Press("ctrl+bracketright");
        Press("ctrl+s");
        return GetRotation(path) > 0;
    }));
    // When it was turned once more meanwhile, the program asks whether to save that too.
    ASSERT_TRUE(WaitWithWindows([&] {
        Press("ctrl+q");
        Press("Return");
        return m_program.waitForFinished(200) || m_program.state() == QProcess::NotRunning;
    }));
    EXPECT_EQ(m_program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(m_program.exitCode(), 0);
}

TEST_F(Display, HasOneWindowForSeveralStartsAtOnce)
{
    std::array<QProcess, 5> starts;
    for (QProcess& start : starts) {
        start.setProcessEnvironment(m_environment);
        start.setProcessChannelMode(QProcess::ForwardedChannels);
        start.start(LUVARA, QStringList());
    }
    for (QProcess& start : starts)
        ASSERT_TRUE(start.waitForStarted());
    const auto countRunning = [&] { return std::ranges::count(starts, QProcess::Running, &QProcess::state); };
    EXPECT_TRUE(WaitWithWindows([&] { return countRunning() < 2; }));
    QTest::qWait(500);
    EXPECT_EQ(countRunning(), 1);
    for (QProcess& start : starts) {
        start.terminate();
        EXPECT_TRUE(start.waitForFinished(60000) || start.state() == QProcess::NotRunning);
        EXPECT_EQ(start.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(start.exitCode(), 0);
    }
}

} // namespace
