#include "OpenDialog.h"
#include "PrintServer.h"
#include "PrinterDialogs.h"
#include "ScratchFolder.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cups/cups.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

QMarginsF GetPoints(double left, double top, double right, double bottom)
{
    return QMarginsF(left, top, right, bottom) * (25.4 / 72);
}

PrinterPaper MakePaper(const char* key, int width, int height, const QMarginsF& margins = {})
{
    return {key, QPageSize(QSize(width, height), key, QPageSize::ExactMatch), margins};
}

// Returns a printer with a different margin on each side, like many inkjets.
Printer MakeInkjet()
{
    Printer inkjet;
    inkjet.name = "inkjet";
    inkjet.papers = {MakePaper("A4", 595, 842, GetPoints(6, 9, 12, 36)),
                     MakePaper("4x6", 288, 432, GetPoints(6, 9, 12, 36)),
                     MakePaper("4x6.Borderless", 288, 432)};
    inkjet.ownPaper = 1;
    return inkjet;
}

// Where this thread and new ones look for the printing system. It takes connections, and then says nothing.
class SilentPrintServer
{
public:
    SilentPrintServer()
    {
        auto* const address = reinterpret_cast<sockaddr*>(&m_address);
        socklen_t length = sizeof m_address;
        if (bind(m_socket, address, length) || listen(m_socket, 0) || getsockname(m_socket, address, &length))
            std::abort();
        m_name = "127.0.0.1:" + std::to_string(ntohs(m_address.sin_port));
        Use(m_name);
    }
    ~SilentPrintServer()
    {
        Use("/dev/null");
        close(m_socket);
    }

protected:
    const int m_socket = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in m_address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    std::string m_name;

private:
    static void Use(const std::string& server)
    {
        qputenv("CUPS_SERVER", server.c_str());
        cupsSetServer(nullptr); // reads it again
    }
};

constexpr auto endless = std::chrono::milliseconds::max();

// Has one printer, "laser", and takes pages in pieces of 100 kB, with a pause after each. Its computer
// may leave the network, also while it takes them.
class AnsweringPrintServer : public SilentPrintServer
{
public:
    explicit AnsweringPrintServer(std::chrono::milliseconds pause = {}, bool leavesWithPages = false)
        : m_pause(pause), m_leavesWithPages(leavesWithPages)
    {
    }
    ~AnsweringPrintServer()
    {
        m_isAtEnd = true;
        m_isAtEnd.notify_all();
        cupsSetServer(nullptr); // ends the connection of the toolkit
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        m_threads.clear();
        for (const int caller : m_callers)
            close(caller);
    }

    bool IsCancelled() const { return m_isCancelled; }
    // Makes the server unreachable: the system lets nobody else connect while these callers wait.
    void Leave()
    {
        m_hasLeft = true;
        for (int& caller : m_callers) {
            caller = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
            (void)connect(caller, reinterpret_cast<const sockaddr*>(&m_address), sizeof m_address);
        }
    }

private:
    void TakeConnections()
    {
        while (http_t* const connection = m_hasLeft ? nullptr : httpAcceptConnection(m_socket, true))
            m_threads.emplace_back([this, connection] {
                // Without this limit, the server would wait a minute for callers that say nothing.
                httpSetTimeout(connection, 0.1, GoOnWaiting, this);
                while (Answer(connection)) {
                }
                httpClose(connection);
            });
    }

    static int GoOnWaiting(http_t*, void* self)
    {
        return !static_cast<AnsweringPrintServer*>(self)->m_isAtEnd;
    }

    bool Answer(http_t* connection)
    {
        constexpr auto isGoing = [](ipp_state_t state) {
            return state != IPP_STATE_DATA && state != IPP_STATE_ERROR;
        };
        char resource[1024];
        if (httpReadRequest(connection, resource, sizeof resource) != HTTP_STATE_POST)
            return false;
        while (httpUpdate(connection) == HTTP_STATUS_CONTINUE) {
        }
        ipp_t* const request = ippNew();
        while (isGoing(ippRead(connection, request))) {
        }
        if (ippGetOperation(request) == IPP_OP_CANCEL_JOB)
            m_isCancelled = true;
        httpWriteResponse(connection, HTTP_STATUS_CONTINUE);
        char pages[2000];
        for (int i = 1; httpRead2(connection, pages, sizeof pages) > 0; ++i) {
            if (i % 50 == 0 && m_pause == endless)
                m_isAtEnd.wait(false);
            else if (i % 50 == 0)
                std::this_thread::sleep_for(m_pause);
            if (m_leavesWithPages) {
                Leave();
                m_isAtEnd.wait(false);
                break;
            }
        }

        ipp_t* const answer = ippNewResponse(request);
        ippAddString(answer, IPP_TAG_PRINTER, IPP_TAG_NAME, "printer-name", nullptr, "laser");
        // The library prints through this server only if it is the printer's own.
        ippAddString(answer, IPP_TAG_PRINTER, IPP_TAG_URI, "printer-uri-supported", nullptr,
                     ("ipp://" + m_name + "/printers/laser").c_str());
        ippAddInteger(answer, IPP_TAG_JOB, IPP_TAG_INTEGER, "job-id", 1);
        httpClearFields(connection);
        httpSetField(connection, HTTP_FIELD_CONTENT_TYPE, "application/ipp");
        httpSetLength(connection, ippLength(answer));
        httpWriteResponse(connection, HTTP_STATUS_OK);
        while (isGoing(ippWrite(connection, answer))) {
        }
        ippDelete(request);
        ippDelete(answer);
        return true;
    }

    const std::chrono::milliseconds m_pause;
    const bool m_leavesWithPages;
    std::atomic<bool> m_hasLeft = false;
    std::atomic<bool> m_isAtEnd = false;
    int m_callers[4] = {-1, -1, -1, -1};
    std::atomic<bool> m_isCancelled = false;
    std::vector<std::jthread> m_threads;
    std::jthread m_thread{[this] { TakeConnections(); }};
};

} // namespace

TEST(Printer, GivesThePageThatThePreviewShows)
{
    const Printer inkjet = MakeInkjet();
    Printer rightTurning = inkjet;
    rightTurning.turnsRight = true;
    Printer takesAll = inkjet;
    takesAll.customMargins = GetPoints(20, 20, 20, 20);
    const Printer pdf = Printer::MakePdf();
    const PrinterPaper photo = MakePaper("w288h432", 288, 431, GetPoints(9, 9, 9, 9));
    const PrinterPaper borderless = MakePaper("Photo", 288, 432);
    const PrinterPaper plain = MakePaper("A4", 595, 842);
    const PrinterPaper a3 = MakePaper("A3", 842, 1191);
    const PrinterPaper custom = MakePaper("Custom.288x432", 288, 432);
    constexpr auto portrait = QPageLayout::Portrait;
    constexpr auto landscape = QPageLayout::Landscape;
    const struct
    {
        const char* name;
        const Printer& printer;
        PageChoice choice;
        const char* paper;
        QRect printable;
    } cases[] = {
        {"the printer's own paper", inkjet, {}, "4x6", {6, 9, 270, 387}},
        {"across", inkjet, {{}, {}, landscape}, "4x6", {36, 6, 387, 270}},
        {"across, turned to the right", rightTurning, {{}, {}, landscape}, "4x6", {9, 12, 387, 270}},
        {"another paper", inkjet, {inkjet.papers[0], {}, portrait}, "A4", {6, 9, 577, 797}},
        {"borderless", inkjet, {inkjet.papers[2], {}, landscape}, "4x6.Borderless", {0, 0, 432, 288}},
        {"of another printer", inkjet, {photo, {}, portrait}, "4x6", {6, 9, 270, 387}},
        {"of another printer, borderless",
         inkjet,
         {borderless, {}, portrait},
         "4x6.Borderless",
         {0, 0, 288, 432}},
        {"of another printer, that had no borders", inkjet, {plain, {}, portrait}, "A4", {6, 9, 577, 797}},
        {"that it doesn't have", inkjet, {a3, {}, portrait}, "4x6", {6, 9, 270, 387}},
        {"wider margins", inkjet, {{}, GetPoints(50, 0, 0, 0), portrait}, "4x6", {50, 9, 226, 387}},
        {"wider margins across", inkjet, {{}, GetPoints(50, 0, 0, 0), landscape}, "4x6", {36, 50, 387, 226}},
        {"of any size", takesAll, {custom, {}, portrait}, "Custom.288x432", {20, 20, 248, 392}},
        {"a file", pdf, {}, "A4", {28, 28, 539, 786}},
        {"a file without margins", pdf, {{}, QMarginsF(), portrait}, "A4", {0, 0, 595, 842}},
        {"a file of any size", pdf, {inkjet.papers[2], {}, portrait}, "4x6.Borderless", {0, 0, 288, 432}},
    };
    for (const auto& [name, printer, choice, paper, printable] : cases) {
        const PrinterPage page = printer.GetPage(choice);
        EXPECT_EQ(page.paper.key, paper) << name;
        EXPECT_EQ(page.layout.paintRectPoints(), printable) << name;
        // What the user sees in the page setup can be taken back.
        const PageChoice again{page.paper, printer.GetSheetMargins(page.layout), choice.orientation};
        EXPECT_EQ(printer.GetPage(again).layout, page.layout) << name;
    }
}

TEST(PrintServer, IsNotWaitedForLong)
{
    const SilentPrintServer silent;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(PrintServer(0.3).FindPrinters());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
}

TEST(PrintServer, MayTakeThePagesSlowly)
{
    const struct
    {
        const char* name;
        size_t length;
        std::chrono::milliseconds pause;
        bool isPrinted;
    } cases[] = {
        {"always takes some", 1000000, std::chrono::milliseconds(250), true},
        {"takes no more", 1000000, endless, false},
        {"takes all, and doesn't answer", 110000, endless, false},
    };
    const ScratchFolder folder;
    for (const auto& [name, length, pause, isPrinted] : cases) {
        const XpString pages = folder.Write("pages", std::string(length, 'a'));
        const AnsweringPrintServer slow(pause);
        EXPECT_EQ(PrintServer(2).Print("laser", pages, "title", {}), isPrinted) << name;
        EXPECT_EQ(slow.IsCancelled(), !isPrinted) << name;
    }
}

// The printer's computer leaves the network before the pages come, or while it takes them.
TEST(PrintServer, IsNotWaitedForWhenTheUserStops)
{
    using Clock = std::chrono::steady_clock;
    const ScratchFolder folder;
    const XpString pages = folder.Write("pages", std::string(8000000, 'a'));
    for (const bool hasPages : {false, true}) {
        AnsweringPrintServer server({}, hasPages);
        if (!hasPages)
            server.Leave();
        const auto stop = Clock::now() + std::chrono::seconds(1);
        EXPECT_FALSE(PrintServer(30, [&] { return Clock::now() > stop; }).Print("laser", pages, "title", {}));
        EXPECT_LT(Clock::now() - stop, std::chrono::seconds(10)) << hasPages;
    }
}

// The dialogs are the toolkit's. The program finds their controls by name, as this test does: it fails when
// the toolkit has renamed one.
TEST(PrinterDialog, GivesWhatTheUserHasChosen)
{
    const AnsweringPrintServer server;
    Printer printer = Printer::MakePdf();
    printer.name = "laser";
    PageChoice choice;
    choice.paper = printer.papers[3];
    QStringList loaded;
    const auto load = [&](const QString& name) {
        loaded << name;
        return true;
    };
    WhenOpen([](QDialog& dialog) {
        WhenOpen([](QDialog& properties) {
            auto* const papers = properties.findChild<QComboBox*>("pageSizeCombo");
            EXPECT_EQ(papers->currentText(), "A5");
            papers->setCurrentText("A6");
            properties.accept();
        });
        QTest::mouseClick(dialog.findChild<QPushButton*>("properties"), Qt::LeftButton);
        dialog.findChild<QRadioButton*>("pagesRadioButton")->click();
        auto* const pages = dialog.findChild<QLineEdit*>("pagesLineEdit");
        pages->setText("4,7");
        WhenOpen([](QDialog& message) { message.reject(); });
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible()) << "there are three pages";
        pages->setText("1,3");
        dialog.accept();
    });
    QWidget window;
    const auto answers = RunPrinterDialog(printer, choice, load, 3, &window);
    ASSERT_TRUE(answers);
    EXPECT_EQ(loaded, QStringList("laser")) << "before the dialog asks for it";
    EXPECT_EQ(choice.paper->key, "A6");
    EXPECT_EQ(answers->pages.toString(), "1,3");
}

// The printing system gets only the chosen pages, and can't know what their numbers were.
TEST(PrinterDialog, CountsAllPages)
{
    constexpr int all = 0, odd = 1, even = 2;
    const struct
    {
        const char* pages; // the button for them
        const char* list;
        int set;
        const char* expected;
    } cases[] = {
        {"printAll", "", odd, "1,3,5"},
        {"printAll", "", all, "1-5"},
        {"printRange", "", odd, "3"},
        {"printRange", "", all, "2-4"},
        {"pagesRadioButton", "2-4", odd, "3"},
        {"pagesRadioButton", "1,3-5", odd, "1,3,5"},
        {"pagesRadioButton", "2-4", even, "2,4"},
    };
    const AnsweringPrintServer server;
    Printer printer = Printer::MakePdf();
    printer.name = "laser";
    PageChoice choice;
    for (const auto& [button, list, set, expected] : cases) {
        WhenOpen([&](QDialog& dialog) {
            dialog.findChild<QRadioButton*>(button)->click();
            dialog.findChild<QLineEdit*>("pagesLineEdit")->setText(list);
            dialog.findChild<QSpinBox*>("from")->setValue(2);
            dialog.findChild<QSpinBox*>("to")->setValue(4);
            dialog.findChild<QComboBox*>("pageSetCombo")->setCurrentIndex(set);
            dialog.accept();
        });
        QWidget window;
        const auto answers = RunPrinterDialog(
            printer, choice, [](const QString&) { return true; }, 5, &window);
        ASSERT_TRUE(answers);
        EXPECT_EQ(answers->pages.toString(), expected) << button << " " << list << " " << set;
        EXPECT_FALSE(answers->options.contains("page-set") || answers->options.contains("page-ranges"));
    }
}
