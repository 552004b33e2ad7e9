// How long a photographer waits for work on many raw files, from its start until the progress window says
// that it is finished, and for one raw file to be saved in the edit layout. In "jpegs" for each picture, the
// time that this machine needs on one thread to encode one of the same size, with the memory that each job
// takes beyond that of the idle program:
//
//     bench_ui_ManyFiles RAW_FILE [FILES]
//
// Works on copies in the folder for temporary files. Runs without a display unless QT_QPA_PLATFORM names one.

#include "ApplicationController.h"
#include "ApplySettingsToFiles.h"
#include "BfDocument.h"
#include "BfViewBatch.h"
#include "BfViewDevelopment.h"
#include "BmApplication.h"
#include "BmDocumentController.h"
#include "BmWindowController.h"
#include "ProgressDialogController.h"
#include "ScratchFolder.h"
#include "SingleInstance.h"
#include "Texts.h"
#include "Yardstick.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <algorithm>
#include <csignal>
#include <ctime>
#include <filesystem>

namespace {

namespace fs = std::filesystem;

constexpr XpSize pictureSize{6000, 4000}; // of the yardstick
constexpr int patience = 60000;           // milliseconds
constexpr int quietTime = 4000;           // after which the engine has given its memory back

template <class Condition>
void WaitFor(Condition condition)
{
    if (QTest::qWaitFor(condition, patience))
        return;
    std::fprintf(stderr, "The program does not go on.\n");
    std::_Exit(1);
}

template <class Work>
void Measure(const char* name, int count, Work work)
{
    // Anew for each job: the speed of machines changes.
    const double jpeg = MeasureJpeg(pictureSize.w, pictureSize.h);
    QTest::qWait(quietTime);
    ResetPeak();
    const double idle = GetMemory("VmRSS:");
    const std::clock_t processors = std::clock();
    const auto start = Clock::now();
    work();
    const double time = SecondsSince(start);
    std::printf("%-40s %8.2f jpegs of %.0f ms, %5.0f MB, %.1f processors\n", name, time / count / jpeg,
                jpeg * 1000, (GetMemory("VmHWM:") - idle) / 1024,
                double(std::clock() - processors) / CLOCKS_PER_SEC / time);
    std::fflush(stdout);
}

// Saves several files, and waits until the progress window has gone. When the photographer stops the work
// after `stopAfter` seconds, returns how many seconds the window then stays.
double SaveSeveral(const std::vector<XpString>& files, const XpString& folder, int type,
                   double stopAfter = 1e6)
{
    bfBatchParameters job;
    job.targetFolder = folder;
    job.exportParams.SetType(type);
    job.exportParams.SetBitCount(type == BF_FILE_KIND_TIFF ? 16 : 8);
    for (const XpString& file : files)
        job.fileNameList.push_back({file, fs::path(file.c_str()).stem().c_str()});
    BfViewBatch::BuildTargetPaths(job);
    const std::unique_ptr<BfViewBatch, decltype(&ReleaseViewPeer)> worker(new BfViewBatch, &ReleaseViewPeer);
    ProgressDialogController progress(ProgressJob::SaveSeveral, int(files.size()), &BmGetWindow());
    // The progress window stays open to show its log, until the user closes it.
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        for (QPushButton* const button : progress.findChildren<QPushButton*>())
            if (button->isVisible() && button->text() == GetText("ProgressDialog/Close"))
                button->click();
    });
    user.start(5);
    Clock::time_point stopped;
    QTimer::singleShot(std::chrono::milliseconds(int64_t(stopAfter * 1000)), &progress, [&] {
        stopped = Clock::now();
        progress.reject();
    });
    if (worker->StartBatch(job) == XpOK)
        progress.exec();
    return stopped == Clock::time_point() ? 0 : SecondsSince(stopped);
}

void ApplySettings(const std::vector<XpString>& files, int exposure)
{
    BfDevelopmentParameters settings;
    settings.GetUserParameter()->Exposure = exposure;
    ApplySettingsToFiles(BmApplication::Get().GetSettingsWriter(), {files.begin(), files.end()}, settings,
                         &BmGetWindow());
}

void EditPicture(const XpString& file)
{
    BmGetDocumentController()->OpenFiles({ToQString(file)});
    BfViewDevelopment& model = *BmApplication::Get().getBfViewDevelopment();
    const auto isShown = [&] {
        const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
        return document && document == model.GetDocument() && !document->IsRendering();
    };
    WaitFor(isShown);
    model.SetExposure(90);
    model.ApplyDevelopment();
    WaitFor(isShown);
}

} // namespace

int main(int argc, char** argv)
{
    const int count = argc > 2 ? std::atoi(argv[2]) : 40;
    if (argc < 2 || count < 1) {
        std::fprintf(stderr, "bench_ui_ManyFiles RAW_FILE [FILES]\n");
        return 2;
    }
    const ScratchFolder folder;
    for (const char* const name : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        setenv(name, folder.GetPath(), 1);
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1);
    std::signal(SIGPIPE, SIG_IGN);

    std::vector<XpString> files;
    const fs::path pictures = (folder / "pictures").c_str();
    fs::create_directory(pictures);
    for (int i = 0; i < count; ++i) {
        const fs::path file = pictures / (std::to_string(1000 + i) + ".PNX");
        fs::copy_file(argv[1], file);
        fs::permissions(file, fs::perms::owner_write, fs::perm_options::add);
        files.emplace_back(file.c_str());
    }

    QApplication application(argc, argv);
    QApplication::setApplicationName("luvara");
    QApplication::setQuitOnLastWindowClosed(false);
    ApplicationController controller(BmMakeParts(), std::make_unique<SingleInstance>());
    controller.Start({pictures.c_str()});

    Measure("saved as JPEG files", count, [&] { SaveSeveral(files, folder / "jpeg", 2); });
    // TIFF files are large, so fewer will do.
    const std::vector<XpString> some(files.begin(), files.begin() + std::min(count, 16));
    Measure("saved as 16-bit TIFF files", int(some.size()), [&] { SaveSeveral(some, folder / "tiff", 3); });
    Measure("settings applied for the first time", count, [&] { ApplySettings(files, 60); });
    Measure("settings applied again", count, [&] { ApplySettings(files, 120); });
    for (const int type : {2, 3}) {
        double longest = 0;
        for (const double stopAfter : {0.6, 0.8, 1.0, 1.2, 1.4})
            longest = std::max(longest, SaveSeveral(some, folder / "stopped", type, stopAfter));
        std::printf("%-40s %8.0f ms\n", type == 2 ? "stopped" : "stopped, TIFF files", longest * 1000);
    }
    EditPicture(files.front());
    Measure("one raw file saved in the edit layout", 1, [] { BmGetDocumentController()->Save(); });
    fs::remove_all(folder.GetPath().c_str());
    std::_Exit(0); // without questions about what is open
}
