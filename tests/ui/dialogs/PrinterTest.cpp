#include "PrintServer.h"
#include "ScratchFolder.h"

#include <QRect>
#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>

namespace {

QMarginsF GetPoints(double left, double top, double right, double bottom)
{
    return QMarginsF(left, top, right, bottom) * (25.4 / 72);
}

PrinterPaper MakePaper(const char* key, int width, int height, const QMarginsF& margins = {})
{
    return {key, QPageSize(QSize(width, height), key, QPageSize::ExactMatch), margins};
}

// With other margins on each side, as many inkjets have them.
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
    const PrinterPaper a3 = MakePaper("A3", 842, 1191);
    const PrinterPaper custom = MakePaper("Custom.300x500", 300, 500);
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
        {"that it doesn't have", inkjet, {a3, {}, portrait}, "4x6", {6, 9, 270, 387}},
        {"wider margins", inkjet, {{}, GetPoints(50, 0, 0, 0), portrait}, "4x6", {50, 9, 226, 387}},
        {"wider margins across", inkjet, {{}, GetPoints(50, 0, 0, 0), landscape}, "4x6", {36, 50, 387, 226}},
        {"of any size", takesAll, {custom, {}, portrait}, "Custom.300x500", {20, 20, 260, 460}},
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

// It takes a connection, and then says nothing.
TEST(PrintServer, IsNotWaitedForLong)
{
    const ScratchFolder folder;
    const XpString path = folder / "socket";
    sockaddr_un address{AF_UNIX, {}};
    std::strncpy(address.sun_path, path.c_str(), sizeof address.sun_path - 1);
    const int server = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(server, 5), 0);
    const auto start = std::chrono::steady_clock::now();
    qputenv("CUPS_SERVER", path.c_str());
    // On a thread that hasn't read the setting before.
    std::thread([] { EXPECT_FALSE(PrintServer(0.3).FindPrinters()); }).join();
    qputenv("CUPS_SERVER", "/dev/null");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
    close(server);
}
