#include "Labels.h"
#include "OpenImage.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "SessionManager.h"
#include "Texts.h"
#include "VmRenderRequest.h"
#include "WaitWithWindows.h"
#include "X11Atom.h"
#include "XpFileQueries.h"
#include "XpVolumes.h"

#include <QDir>
#include <QImage>
#include <QProcess>
#include <QTest>
#include <QUrl>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <memory>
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

        // The server names the display that it has found free.
        m_server.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp"});
        EXPECT_TRUE(m_server.waitForReadyRead());
        m_environment.insert("DISPLAY", ":" + m_server.readLine().trimmed());
        for (QProcess* const process : {&m_windowManager, &m_program})
            process->setProcessEnvironment(m_environment);
        // Windows that open before the window manager is ready may never be shown.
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

    // Presses keys in the window that has the keyboard, if there is one yet. No window is given the keyboard:
    // if it waited for a dialog that closes in the same moment, the keyboard would be lost.
    void Press(const char* keys) const { Do({"key", keys}); }

    bool Do(const QStringList& hands) const
    {
        QProcess tool;
        tool.setProcessEnvironment(m_environment);
        tool.start("xdotool", hands);
        return tool.waitForFinished(60000) && tool.exitCode() == 0;
    }
    bool HasWindow(const char* title) const { return Do({"search", "--onlyvisible", "--name", title}); }

    // Ends the display under the running program, as many desktops do at the end of a session.
    void CloseDisplay()
    {
        m_server.kill();
        EXPECT_TRUE(m_program.waitForFinished(60000) || m_program.state() == QProcess::NotRunning);
        EXPECT_EQ(m_program.exitStatus(), QProcess::NormalExit);
    }

    // Drags the first picture of the grid, if it is there yet.
    void Drag(const QStringList& way) const
    {
        Do(QStringList{"mousemove", "430", "218", "mousedown", "1", "mousemove_relative", "20", "0", "sleep",
                       "0.1"} +
           way + QStringList{"mouseup", "1", "sleep", "0.5"});
    }
    bool Drag(const QStringList& way, const XpString& moved) const
    {
        return WaitWithWindows([&] {
            Drag(way + QStringList{"sleep", "0.1"});
            return XpIsFile(moved);
        });
    }
    // Returns the movement to a row of the tree, counted from the home folder, when nothing is scrolled.
    static QStringList MoveTo(int x, int row)
    {
        constexpr int rowHeight = 22;
        const int home = 98 + rowHeight * int(XpListVolumes().size() + 2); // below two headings
        return {"mousemove", QString::number(x), QString::number(home + row * rowHeight)};
    }

    XpString MakeRawFile(int width = 64, int height = 48) const
    {
        const XpString path = m_home / "a.PNX";
        RawFile raw(MakeVariedOptions(width, height));
        raw.MakeRewritable();
        raw.makerNote.Set(0xB02C, TagType::Long, {height, width});
        EXPECT_TRUE(raw.Save(path.c_str()));
        return path;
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
    const XpString path = MakeRawFile();
    ASSERT_EQ(GetRotation(path), 0);

    m_program.start(LUVARA, {path.c_str()});
    // Keys do nothing until the picture is there, and while a dialog shows the progress of the save.
    ASSERT_TRUE(WaitWithWindows([&] {
        Press("ctrl+bracketright");
        Press("ctrl+s");
        return GetRotation(path) > 0;
    }));
    // When the picture was turned once more meanwhile, the program asks whether to save that too. On a busy
    // computer, the toolkit may miss that the dialog has given the keyboard back, until somebody clicks.
    ASSERT_TRUE(WaitWithWindows([&] {
        Do({"mousemove", "300", "600", "click", "1"});
        Press("ctrl+q");
        Press("Return");
        return m_program.waitForFinished(200) || m_program.state() == QProcess::NotRunning;
    }));
    EXPECT_EQ(m_program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(m_program.exitCode(), 0);
}

TEST_F(Display, KeepsStarsWhenTheDisplayClosesDuringAQuestion)
{
    const XpString path = m_home / "a.KT2";
    ASSERT_TRUE(RawFile({}).Save(path.c_str()));
    m_program.start(LUVARA, {m_home.GetPath().c_str()});
    ASSERT_TRUE(WaitWithWindows([&] { // for the picture
        Press("5");
        return XpIsFile(m_home / "QMXLabelInfo.xml");
    }));
    Press("3");
    Press("Return");
    ASSERT_TRUE(WaitWithWindows([&] { return HasWindow("a.KT2 - Luvara"); }));
    ASSERT_TRUE(WaitWithWindows([&] {
        Press("ctrl+bracketright");
        Press("ctrl+s");
        return HasWindow("^Luvara$"); // asks whether to save it as a new file
    }));
    CloseDisplay();
    EXPECT_EQ(ReadLabel(path), 30);
}

TEST_F(Display, FinishesASaveWhenTheDisplayCloses)
{
    const XpString path = MakeRawFile(6000, 4000);
    const uintmax_t size = std::filesystem::file_size(path.c_str());
    m_program.start(LUVARA, {path.c_str()});
    ASSERT_TRUE(WaitWithWindows([&] {
        Press("ctrl+bracketright");
        Press("ctrl+s");
        return HasWindow("^Saving$");
    }));
    EXPECT_EQ(std::filesystem::file_size(path.c_str()), size);
    CloseDisplay();
    EXPECT_GT(std::filesystem::file_size(path.c_str()), size); // with previews
}

// Some desktops end the session with the first answer that allows it.
TEST_F(Display, KeepsTheSessionUntilChangesAreSaved)
{
    const XpString path = MakeRawFile();
    const QString place = ToQString(m_home / "session");
    SessionManager manager(place);
    m_environment.insert("SESSION_MANAGER", "local/" + QSysInfo::machineHostName() + ":" + place);
    m_program.setProcessEnvironment(m_environment);
    m_program.start(LUVARA, {path.c_str()});
    ASSERT_TRUE(WaitWithWindows([&] { return manager.m_hasProgram; }));

    QList<bool> answers;
    EXPECT_TRUE(WaitWithWindows([&] { // nothing changes before the picture is there
        Press("ctrl+bracketright");
        answers = manager.Ask([&] { Press("Escape"); });
        manager.GoOn();
        return answers != QList{false};
    }));
    EXPECT_EQ(answers, QList{true});
    EXPECT_EQ(GetRotation(path), 0);
    EXPECT_EQ(manager.Ask([&] { Press("Return"); }), QList{false});
    EXPECT_GT(GetRotation(path), 0);
    manager.End();
    EXPECT_TRUE(WaitWithWindows([&] { return m_program.state() == QProcess::NotRunning; }));
    EXPECT_EQ(m_program.exitStatus(), QProcess::NormalExit);
}

// GNOME's theme would let Return press what has the focus: the choice at the top of the dialog.
TEST_F(Display, SavesSeveralPicturesWithReturnInGnome)
{
    ASSERT_TRUE(RawFile({}).Save((m_home / "a.KT2").c_str()));
    m_environment.insert("XDG_CURRENT_DESKTOP", "GNOME");
    m_program.setProcessEnvironment(m_environment);
    m_program.start(LUVARA, {m_home.GetPath().c_str()});
    EXPECT_TRUE(WaitWithWindows([&] {
        Press("ctrl+shift+s");
        // Before the dialog is there, Return would open the picture.
        Do({"search", "--onlyvisible", "--name", "Save several", "key", "--window", "0", "Return"});
        return XpIsFile(m_home / "Pictures/a.JPG");
    }));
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

// Another program in a corner of the screen. It asks for the dragged data as GNOME does for its Wayland
// programs: with the time when the drag began.
class DropTarget
{
public:
    explicit DropTarget(const QString& display) : m_connection(xcb_connect(display.toLatin1(), nullptr))
    {
        const uint32_t values[] = {true, XCB_EVENT_MASK_PROPERTY_CHANGE};
        xcb_create_window(
            m_connection, 0, m_window, xcb_setup_roots_iterator(xcb_get_setup(m_connection)).data->root, 0, 0,
            10, 10, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK, values);
        const xcb_atom_t version = 5;
        xcb_change_property(m_connection, XCB_PROP_MODE_REPLACE, m_window,
                            GetX11Atom(m_connection, "XdndAware"), XCB_ATOM_ATOM, 32, 1, &version);
        xcb_map_window(m_connection, m_window);
    }
    ~DropTarget() { xcb_disconnect(m_connection); }

    xcb_timestamp_t GetTime()
    {
        xcb_change_property(m_connection, XCB_PROP_MODE_REPLACE, m_window, m_answer, XCB_ATOM_STRING, 8, 0,
                            "");
        const auto event = WaitFor(XCB_PROPERTY_NOTIFY);
        return event ? reinterpret_cast<const xcb_property_notify_event_t&>(*event).time : 0;
    }

    QByteArray Ask(const char* type, xcb_timestamp_t time)
    {
        xcb_convert_selection(m_connection, m_window, m_selection, GetX11Atom(m_connection, type), m_answer,
                              time);
        (void)WaitFor(XCB_SELECTION_NOTIFY);
        const Memory<xcb_get_property_reply_t> answer(xcb_get_property_reply(
            m_connection, xcb_get_property(m_connection, 0, m_window, m_answer, XCB_ATOM_ANY, 0, 1000),
            nullptr));
        return answer ? QByteArray(static_cast<const char*>(xcb_get_property_value(answer.get())),
                                   xcb_get_property_value_length(answer.get()))
                      : QByteArray();
    }

    // Waits for the next place of a drag above this window, refuses it, and returns it.
    QPoint Refuse()
    {
        const xcb_atom_t position = GetX11Atom(m_connection, "XdndPosition");
        xcb_client_message_event_t message;
        do {
            const auto event = WaitFor(XCB_CLIENT_MESSAGE);
            if (!event)
                return {};
            message = reinterpret_cast<const xcb_client_message_event_t&>(*event);
        } while (message.type != position);
        const xcb_window_t source = message.data.data32[0];
        const uint32_t place = message.data.data32[2];
        message.window = source;
        message.type = GetX11Atom(m_connection, "XdndStatus");
        message.data = {.data32 = {m_window, 2}};
        xcb_send_event(m_connection, false, source, XCB_EVENT_MASK_NO_EVENT,
                       reinterpret_cast<const char*>(&message));
        xcb_flush(m_connection);
        return QPoint(int(place >> 16), int(place & 0xFFFF));
    }

private:
    struct Free
    {
        void operator()(void* memory) const { std::free(memory); }
    };
    template <class Type>
    using Memory = std::unique_ptr<Type, Free>;

    Memory<xcb_generic_event_t> WaitFor(int type)
    {
        Memory<xcb_generic_event_t> event;
        xcb_flush(m_connection);
        (void)WaitWithWindows([&] {
            event.reset(xcb_poll_for_event(m_connection));
            return event && (event->response_type & 0x7F) == type;
        });
        return event;
    }

    xcb_connection_t* const m_connection;
    const xcb_window_t m_window = xcb_generate_id(m_connection);
    const xcb_atom_t m_selection = GetX11Atom(m_connection, "XdndSelection");
    const xcb_atom_t m_answer = GetX11Atom(m_connection, "LUVARA_ANSWER");
};

TEST_F(Display, GivesDraggedPicturesToWaylandPrograms)
{
    const XpString folder = m_home / "Pictures";
    ASSERT_TRUE(std::filesystem::create_directory(folder.c_str()));
    const XpString path = folder + "/a.jpg";
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(path.c_str()));
    DropTarget target(m_environment.value("DISPLAY"));

    m_program.start(LUVARA, {folder.c_str()});
    const QByteArray expected = QUrl::fromLocalFile(path.c_str()).toEncoded() + "\r\n";
    xcb_timestamp_t begin = 0;
    EXPECT_TRUE(WaitWithWindows([&] { // nothing can be dragged before the picture is there
        Do({"mouseup", "1", "mousemove", "430", "218", "mousedown", "1", "mousemove_relative", "20", "0",
            "sleep", "0.1"});
        begin = target.GetTime();
        Do({"mousemove_relative", "20", "0", "sleep", "0.1"});
        return !target.Ask("TARGETS", begin).isEmpty() && target.Ask("text/uri-list", begin) == expected;
    }));
    // An X11 program, which may read the list at each place, is told nothing while the pointer rests.
    Do({"sleep", "1", "mousemove", "5", "5"});
    EXPECT_EQ(target.Refuse(), QPoint(5, 5));
    EXPECT_EQ(target.Ask("text/uri-list", target.GetTime()), expected);
    Do({"sleep", "1", "mousemove", "6", "6"});
    EXPECT_EQ(target.Refuse(), QPoint(6, 6));
    // GNOME's file manager decides again after it has read the list, and needs the place once more.
    EXPECT_EQ(target.Ask("text/uri-list", begin), expected);
    EXPECT_EQ(target.Refuse(), QPoint(6, 6));
    Do({"key", "Escape", "mouseup", "1"});
}

TEST_F(Display, MovesDraggedPicturesToTheFolderBelowThePointer)
{
    const XpString shown = m_home / "2024/June";
    const XpString target = m_home / "2024/May";
    for (const XpString& folder : {shown + "/inner", target})
        ASSERT_TRUE(std::filesystem::create_directories(folder.c_str()));
    const struct
    {
        const char* name;
        QStringList way;
    } cases[] = {
        {"rests on the open folder", MoveTo(120, 1) + QStringList{"sleep", "1"} + MoveTo(100, 3)},
        {"runs into the tool tip", MoveTo(100, 2) + QStringList{"sleep", "0.1"} + MoveTo(120, 3)},
        {"steps off a folder as it opens", MoveTo(120, 2) + QStringList{"sleep", "0.72"} + MoveTo(120, 3)},
    };
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (const auto& each : cases)
        ASSERT_TRUE(picture.save(ToQString(shown + "/" + each.name + ".jpg")));

    m_program.start(LUVARA, {shown.c_str()});
    for (const auto& each : cases)
        EXPECT_TRUE(Drag(each.way, target + "/" + each.name + ".jpg")) << each.name;
}

// The tool tip has just said that the pictures will be copied.
TEST_F(Display, CopiesPicturesThoughTheKeyIsReleasedBeforeTheButton)
{
    const XpString shown = m_home / "2024/June";
    const XpString target = m_home / "2024/May";
    for (const XpString& folder : {shown, target})
        ASSERT_TRUE(std::filesystem::create_directories(folder.c_str()));
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(ToQString(shown + "/a.jpg")));

    m_program.start(LUVARA, {shown.c_str()});
    // The folder has just opened. That must not shorten the time for which Ctrl still counts after its
    // release.
    EXPECT_TRUE(Drag(QStringList{"keydown", "ctrl"} + MoveTo(120, 3) +
                         QStringList{"sleep", "0.9", "keyup", "ctrl", "mousemove_relative", "1", "0"},
                     target + "/a.jpg"));
    EXPECT_TRUE(XpIsFile(shown + "/a.jpg"));
}

// When the button was released above another program, GNOME tells of that only as the pointer comes back.
TEST_F(Display, LeavesPicturesWhereTheyAreWhenTheButtonIsReleasedAsThePointerComesBack)
{
    const XpString shown = m_home / "2024/June";
    for (const XpString& folder : {shown, m_home / "2024/May"})
        ASSERT_TRUE(std::filesystem::create_directories(folder.c_str()));
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (const char* name : {"/a.jpg", "/b.jpg", "/c.jpg"})
        ASSERT_TRUE(picture.save(ToQString(shown + name)));
    const auto countPictures = [&] { return QDir(ToQString(shown)).entryList({"*.jpg"}).size(); };

    m_program.start(LUVARA, {shown.c_str()});
    ASSERT_TRUE(WaitWithWindows([&] { // for the pictures
        Press("5");
        return XpIsFile(shown + "/QMXLabelInfo.xml");
    }));
    const auto comeBack = [&](const QProcess& paused, const QStringList& way) {
        const QString pause = "kill -STOP %1; sleep 0.3; kill -CONT %1";
        Drag(QStringList{"mousemove", "640", "8", "sleep", "0.3", "exec", "--args", "3", "sh", "-c",
                         pause.arg(paused.processId()), "sleep", "0.1"} +
             way);
    };
    // The display then gives the pointer and the button the same time; on a busy computer, one may be late.
    for (int i = 0; i < 3; ++i)
        comeBack(m_server, MoveTo(120, 3));
    const qsizetype left = countPictures();
    EXPECT_GE(left, 2);
    // When the program is busy, it only hears of the last move.
    EXPECT_TRUE(WaitWithWindows([&] {
        comeBack(m_program, MoveTo(100, 3) + QStringList{"sleep", "0.1"} + MoveTo(120, 3) +
                                QStringList{"sleep", "0.02"});
        return countPictures() < left;
    }));
}

TEST_F(Display, HoldsNoPictureAfterAClickThatItWasTooBusyFor)
{
    const XpString shown = m_home / "2024/June";
    const XpString other = m_home / "2024/May";
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (const XpString& folder : {shown, other}) {
        ASSERT_TRUE(std::filesystem::create_directories(folder.c_str()));
        ASSERT_TRUE(picture.save(ToQString(folder + "/a.jpg")));
    }
    const auto isRated = [&](const XpString& folder) {
        Press("5");
        return XpIsFile(folder + "/QMXLabelInfo.xml");
    };
    m_program.start(LUVARA, {shown.c_str()});
    ASSERT_TRUE(WaitWithWindows([&] { return isRated(shown); }));

    Do({"mousemove", "430", "218", "sleep", "0.1"});
    kill(pid_t(m_program.processId()), SIGSTOP);
    // By a hand that isn't quite still.
    Do({"mousedown", "1", "mousemove_relative", "8", "0", "mouseup", "1", "mousemove_relative", "1", "0"});
    kill(pid_t(m_program.processId()), SIGCONT);
    // A picture that is still held would go to the folder.
    Do(QStringList{"sleep", "0.5"} + MoveTo(100, 3) + QStringList{"sleep", "0.1"} + MoveTo(120, 3) +
       QStringList{"sleep", "0.1", "click", "1"});
    EXPECT_TRUE(WaitWithWindows([&] { return isRated(other); }));
    EXPECT_TRUE(XpIsFile(shown + "/a.jpg"));
}

// With a display far away, the drag begins when the button is released and the pointer has gone on.
TEST_F(Display, DropsPicturesWhereTheButtonWasReleased)
{
    const XpString shown = m_home / "2024/June";
    const XpString target = m_home / "2024/May";
    for (const XpString& folder : {shown, target})
        ASSERT_TRUE(std::filesystem::create_directories(folder.c_str()));
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(ToQString(shown + "/a.jpg")));
    m_program.start(LUVARA, {shown.c_str()});
    ASSERT_TRUE(WaitWithWindows([&] { // for the picture
        Press("5");
        return XpIsFile(shown + "/QMXLabelInfo.xml");
    }));

    const auto drag = [&](int dx, int dy, const QStringList& then) {
        Do({"mousemove", "430", "218", "sleep", "0.1", "mousedown", "1", "sleep", "0.1"});
        QProcess hand;
        hand.setProcessEnvironment(m_environment);
        hand.start("xdotool", QStringList{"sleep", "0.5", "mouseup", "1"} + then);
        QTest::qWait(200);
        // The program hears of the move, but the display answers nobody else until the hand has gone on.
        xcb_connection_t* const display = xcb_connect(m_environment.value("DISPLAY").toLatin1(), nullptr);
        xcb_grab_server(display);
        xcb_warp_pointer(display, 0, 0, 0, 0, 0, 0, int16_t(dx), int16_t(dy));
        xcb_flush(display);
        QTest::qWait(600);
        xcb_disconnect(display);
        EXPECT_TRUE(hand.waitForFinished());
        QTest::qWait(1000);
    };
    const QStringList toTarget = MoveTo(100, 3);
    drag(8, 0, toTarget); // a click by a hand that isn't quite still
    EXPECT_TRUE(XpIsFile(shown + "/a.jpg"));
    EXPECT_TRUE(WaitWithWindows([&] {
        drag(toTarget[1].toInt() - 430, toTarget[2].toInt() - 218, MoveTo(100, 1));
        return XpIsFile(target + "/a.jpg");
    }));
}

TEST_F(Display, ScrollsToFoldersThatAreOutOfSightWhilePicturesAreDragged)
{
    for (int i = 100; i < 160; ++i)
        ASSERT_TRUE(std::filesystem::create_directory((m_home / std::to_string(i).c_str()).c_str()));
    const XpString shown = m_home / "200";
    ASSERT_TRUE(std::filesystem::create_directory(shown.c_str()));
    QImage picture(600, 400, QImage::Format_RGB32);
    picture.fill(Qt::red);
    for (const char* name : {"/a.jpg", "/b.jpg"})
        ASSERT_TRUE(picture.save(ToQString(shown + name)));

    m_program.start(LUVARA, {shown.c_str()});
    const QStringList rest{"mousemove", "120", "110", "mousemove", "120", "90", "sleep", "3"};
    EXPECT_TRUE(Drag(rest + MoveTo(120, 1), m_home / "100/a.jpg"));
    // The lowest folder in sight moves up as soon as a drag is there.
    const XpString lowest = m_home / std::to_string(129 - XpListVolumes().size()).c_str();
    EXPECT_TRUE(
        Drag({"mousemove", "120", "780", "mousemove", "120", "796", "sleep", "0.4"}, lowest + "/b.jpg"));
}

} // namespace
