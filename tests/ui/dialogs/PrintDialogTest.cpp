#include "PrintDialogController.h"

#include "EventLog.h"
#include "Icons.h"
#include "OpenDialog.h"
#include "OpenPicture.h"
#include "PrintIndex.h"
#include "PrintJob.h"
#include "Texts.h"
#include "WaitWithWindows.h"
#include "XpFileQueries.h"
#include "XpRegistry.h"

#include <QBuffer>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPainter>
#include <QPdfWriter>
#include <QPicture>
#include <QProgressBar>
#include <QRadioButton>

#include <csignal>
#include <filesystem>
#include <iterator>
#include <random>
#include <sys/resource.h>

namespace {

class PrintDialogThreads : public OpenPicture
{
protected:
    PrintDialogThreads() { Icons::InstallNamedImages(); }

    BcThumbnailItems MakeItems(size_t count) const
    {
        const auto item = std::make_shared<BcThumbnailItem>(WritePicture("a.jpg"), 0, nullptr, nullptr);
        return BcThumbnailItems(count, item);
    }
    // Prints into a file of the folder. `act` is what the user does when the printing has begun.
    int Print(PrintDialogController& dialog, const char* name, const std::function<void(QDialog&)>& act = {})
    {
        WhenOpen([&, path = m_folder / name](QDialog&) {
            WhenOpen([&, path](QDialog& panel) {
                panel.findChild<QLineEdit*>("fileNameEdit")->setText(ToQString(path));
                if (act)
                    WhenOpen(act);
                panel.accept();
            });
            Press(dialog, GetText("PrintPreview/DefaultButton"));
        });
        return dialog.exec();
    }
    int CountPages(const char* name) const
    {
        const std::string file = ReadWholeFile(m_folder / name);
        int count = 0;
        for (size_t at = 0; (at = file.find("/Type /Page\n", at)) != file.npos; ++at)
            ++count;
        return file.starts_with("%PDF") && file.ends_with("%%EOF\n") ? count : -1;
    }
};

using PrintDialog = PrintDialogThreads; // where nothing is printed

} // namespace

TEST_F(PrintDialogThreads, WritePdfFiles)
{
    {
        PrintDialogController dialog;
        dialog._initialize(Open(WritePicture("a.jpg")));
        EXPECT_TRUE(Print(dialog, "document.pdf"));
        EXPECT_EQ(CountPages("document.pdf"), 1);
    }
    {
        PrintDialogController dialog;
        dialog.PluralPrint(MakeItems(3));
        EXPECT_TRUE(Print(dialog, "several")); // the extension is added
        EXPECT_EQ(CountPages("several.pdf"), 3);
    }
    {
        PrintDialogController dialog;
        ASSERT_TRUE(dialog._initializeWithList(MakeItems(16)));
        EXPECT_TRUE(Print(dialog, "index.pdf"));
        EXPECT_EQ(CountPages("index.pdf"), 2);
    }
}

TEST_F(PrintDialogThreads, KeepTheOldFileWhenStopped)
{
    m_folder.Write("pages/a.pdf", "old");
    PrintDialogController dialog;
    dialog.PluralPrint(MakeItems(40));
    Print(dialog, "pages/a.pdf", [](QDialog& question) {
        WhenOpen([](QDialog& progress) { progress.reject(); });
        Press(question, GetText("Strings/Replace"));
    });
    EXPECT_TRUE(ReadWholeFile(m_folder / "pages/a.pdf") == "old");
    const std::filesystem::directory_iterator left((m_folder / "pages").c_str());
    EXPECT_EQ(std::distance(begin(left), end(left)), 1);
}

// The texts of an index use fonts of the thread that paints it.
TEST_F(PrintDialogThreads, StopAfterAPageOfAnIndex)
{
    PrintDialogController dialog;
    ASSERT_TRUE(dialog._initializeWithList(MakeItems(400)));
    Print(dialog, "a.pdf", [&](QDialog& progress) {
        QObject::connect(&progress, &QDialog::finished, &dialog, &QDialog::reject, Qt::QueuedConnection);
        EXPECT_TRUE(WaitWithWindows([&] { return progress.findChild<QProgressBar*>()->value() > 0; }));
        progress.reject();
    });
    EXPECT_FALSE(XpIsFile(m_folder / "a.pdf"));
}

TEST_F(PrintDialogThreads, LeaveOutPagesOfAnIndexWithoutPictures)
{
    BcThumbnailItems items = MakeItems(16);
    const auto gone = std::make_shared<BcThumbnailItem>(m_folder / "gone.jpg", 0, nullptr, nullptr);
    std::fill_n(items.begin(), PrintIndex::picturesPerPage, gone);
    {
        PrintDialogController dialog;
        ASSERT_TRUE(dialog._initializeWithList(items));
        EXPECT_TRUE(Print(dialog, "second page.pdf"));
        EXPECT_EQ(CountPages("second page.pdf"), 1);
    }
    items.pop_back();
    const PassingEventLog log;
    PrintDialogController dialog;
    ASSERT_TRUE(dialog._initializeWithList(items));
    const int result = Print(dialog, "nothing.pdf", [&](QDialog& progress) {
        QObject::connect(&progress, &QDialog::finished, &dialog, &QDialog::reject, Qt::QueuedConnection);
    });
    EXPECT_FALSE(result) << "stays open";
    EXPECT_FALSE(XpIsFile(m_folder / "nothing.pdf"));
    EXPECT_EQ(std::ranges::count(log->TakeCodes(), int{BF_NOTIFY_SHOW_MESSAGE}), 1);
}

TEST_F(PrintDialog, ShowsAWholeExposureInAnIndexOnLetterPaper)
{
    const BcThumbnailItems items = MakeItems(1);
    items.front()->SetProperties(
        std::make_shared<const BcProperties>(BcProperties{{"Shutter Speed", "1/8000 s"},
                                                          {"Aperture", "F11.0"},
                                                          {"Exposure bias", "-0.3 EV"},
                                                          {"ISO speed rating", "12800"}}));
    const PrintIndex index(items);
    QPicture page; // which keeps texts as they are drawn
    QPainter painter(&page);
    index.PaintPage(painter, {0, 0, 735, 555}, index.LoadPage(0));
    painter.end();
    const QByteArray drawn(page.data(), page.size());
    EXPECT_TRUE(drawn.contains(QByteArray("\0I\0S\0O\0001\0002\0008\0000\0000", 16)));
}

// A second development of a large picture would take as much memory again.
TEST_F(PrintDialogThreads, TakeThePreviewFromThePictureThatIsBeingDeveloped)
{
    const XpSharedPtr<BfDocument> document = Open(WritePicture("a.jpg"));
    const PassingEventLog log;
    {
        PrintDialogController dialog;
        dialog._initialize(document);
    }
    EXPECT_TRUE(document->HasRenderedImage());
    EXPECT_EQ(std::ranges::count(log->TakeCodes(), int{BF_COMMAND_SAVE}), 0) << "a development of its own";
}

// The toolkit writes on after an error, and what it writes last may fit.
TEST_F(PrintDialog, KeepsTheOldFileWhenTheDiskIsFull)
{
    const XpString path = m_folder.Write("a.pdf", "old");
    QImage noise(400, 400, QImage::Format_RGB32);
    std::mt19937 random(1);
    for (int y = 0; y < noise.height(); ++y)
        for (int x = 0; x < noise.width(); ++x)
            noise.setPixel(x, y, random());
    rlimit unlimited{};
    getrlimit(RLIMIT_FSIZE, &unlimited);
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit little{100000, unlimited.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    PrintJob job(Printer::MakePdf().GetPage({}), {path, {}, {}}, "a");
    (void)job.AddPage([&](QPainter& painter, const QRect& target) { painter.drawImage(target, noise); });
    EXPECT_EQ(job.Finish(), XpErrFileWrite);
    setrlimit(RLIMIT_FSIZE, &unlimited);
    std::signal(SIGXFSZ, before);
    EXPECT_EQ(ReadWholeFile(path), "old");
}

TEST_F(PrintDialog, RemembersItsChoices)
{
    const XpString picture = WritePicture("a.jpg", 6);
    const auto isWhole = [](const QDialog& dialog) {
        for (const auto* button : dialog.findChildren<QRadioButton*>())
            if (button->text() == GetText("PrintPreview/Fit"))
                return button->isChecked();
        return false;
    };
    {
        PrintDialogController dialog;
        dialog.setDocFileName(picture);
        EXPECT_FALSE(isWhole(dialog));
        for (auto* button : dialog.findChildren<QRadioButton*>())
            if (button->text() == GetText("PrintPreview/Fit"))
                button->click();
        dialog.resize(900, 700);
        dialog.reject();
    }
    PrintDialogController dialog;
    dialog.setDocFileName(picture);
    EXPECT_TRUE(isWhole(dialog));
    EXPECT_EQ(dialog.size(), QSize(800, 700)) << "as large as the screen allows";

    // A width alone makes no window.
    (void)BfOpenRegistryKeyForWrite("Print")->SetInt("NormalPosition_Height", 0);
    PrintDialogController plain;
    plain.setDocFileName(picture);
    EXPECT_GT(plain.sizeHint().height(), 400);
    EXPECT_GE(plain.height(), 400);
}

// The page setup is the toolkit's dialog, whose controls are found by their names.
TEST_F(PrintDialog, TakesWhatThePageSetupShows)
{
    PrintDialogController dialog;
    dialog.setDocFileName(WritePicture("a.jpg"));
    const auto setUp = [&](const char* paper, double leftMargin, const char* newPaper, double newMargin) {
        WhenOpen([&](QDialog& setup) {
            auto* const papers = setup.findChild<QComboBox*>("pageSizeCombo");
            auto* const left = setup.findChild<QDoubleSpinBox*>("leftMargin");
            EXPECT_EQ(papers->currentText(), paper);
            EXPECT_EQ(left->value(), leftMargin);
            EXPECT_TRUE(setup.findChild<QRadioButton*>("landscape")->isChecked());
            papers->setCurrentText(newPaper);
            EXPECT_EQ(left->value(), 10) << "no longer that of the other paper";
            left->setValue(newMargin);
            setup.accept();
        });
        Press(dialog, GetText("PrintPreview/PageSetup"));
    };
    setUp("A4", 10, "A5", 30);
    setUp("A5", 30, "A6", 0);
    setUp("A6", 0, "Custom", 20);
    setUp("Custom", 20, "A4", 10);
}

TEST(PrintPage, FitsOrFillsThePaper)
{
    const struct
    {
        QSize picture;
        bool isWhole;
        QRect covered;
    } cases[] = {
        {{200, 100}, true, {10, 35, 100, 50}},
        {{200, 100}, false, {10, 10, 100, 100}},
        {{300, 297}, true, {10, 10, 100, 100}}, // nearly the page's edges
    };
    for (const auto& [size, isWhole, covered] : cases) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QImage paper(120, 120, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        PaintPicturePage(painter, {10, 10, 100, 100}, picture, isWhole);
        painter.end();
        QRect red;
        for (int y = 0; y < 120; ++y)
            for (int x = 0; x < 120; ++x)
                if (paper.pixelColor(x, y) == Qt::red)
                    red |= QRect(x, y, 1, 1);
        EXPECT_EQ(red, covered) << size.width() << " " << isWhole;
    }
}

TEST(PrintPage, ShowsNoSquaresOnPaper)
{
    const struct
    {
        QSize picture;
        bool isWhole;
        int dotsPerInch; // of the printer
        QSize pixels;    // in the file
    } cases[] = {
        {{1800, 1200}, true, 1200, {1800, 1200}},
        {{800, 600}, true, 1200, {3000, 2250}},
        {{2, 2}, true, 600, {2400, 2400}},
        {{3000, 40}, false, 1200, {3000, 2400}}, // not what lies outside of the page
    };
    for (const auto& [size, isWhole, dotsPerInch, pixels] : cases) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        writer.setPageLayout({QPageSize(QSize(720, 576)), QPageLayout::Portrait, {}});
        writer.setResolution(dotsPerInch);
        QPainter painter(&writer);
        painter.setWindow(0, 0, 720, 576);
        PaintPicturePage(painter, {0, 0, 720, 576}, picture, isWhole);
        painter.end();
        const QByteArray found =
            QStringLiteral("/Width %1\n/Height %2\n").arg(pixels.width()).arg(pixels.height()).toLatin1();
        EXPECT_TRUE(file.data().contains(found)) << size.width();
    }
}
