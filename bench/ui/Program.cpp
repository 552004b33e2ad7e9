// How long a photographer waits for the whole program: from its start until the thumbnails are painted, from
// a double click until the picture is there, and from letting go of a slider until the picture follows: the
// median of several movements. Each run is a program of its own with real mouse events, and counts what
// stands in its window. In "jpegs", the time that this machine needs on one thread to encode a picture of the
// same size:
//
//     bench_ui_Program RAW_FILE [RUNS]
//
// The file is among the first in its folder. Runs without a display unless QT_QPA_PLATFORM names one.

#include "ApplicationController.h"
#include "BfDocument.h"
#include "BmView.h"
#include "BmWidgetView.h"
#include "BmWindowController.h"
#include "CBcThumbnailBrowser.h"
#include "Icons.h"
#include "Look.h"
#include "PaletteRow.h"
#include "PaletteSlider.h"
#include "ScratchFolder.h"
#include "SingleInstance.h"
#include "Texts.h"
#include "ThumbnailView.h"
#include "Yardstick.h"

#include <QApplication>
#include <QBackingStore>
#include <QStyleOptionSlider>
#include <QTest>
#include <QTimer>

#include <array>
#include <condition_variable>
#include <csignal>
#include <functional>
#include <mutex>
#include <set>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr QSize windowSize{2560, 1440};
constexpr QSize pictureSize{6000, 4000}; // of the yardstick
constexpr double patience = 60;
constexpr double quietTime = 0.5; // after which nothing more is expected

enum Figure
{
    Thumbnails,
    Open,
    OpenComplete,
    Slider,
    SliderComplete,
    NoAnswerAtStart,
    NoAnswerAtOpen,
    NoAnswerAtSlider,
    FigureCount,
};
using Figures = std::array<double, FigureCount>; // seconds

constexpr const char* names[] = {
    "start until the thumbnails are painted",
    "double click until the picture is painted",
    "  until it is complete",
    "slider released until the changed picture is painted",
    "  until it is complete",
    "longest time without an answer: start",
    "  double click",
    "  slider",
};

// Asks the main thread again and again how long an event waits for its turn.
class AnswerWatch : public QObject
{
public:
    // Returns the longest wait since the last call, in seconds.
    double TakeLongest()
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_longest, 0);
    }

protected:
    void customEvent(QEvent*) override
    {
        const std::lock_guard lock(m_mutex);
        m_longest = std::max(m_longest, SecondsSince(m_asked));
        m_isAnswered = true;
        m_answered.notify_one();
    }

private:
    void Ask(const std::stop_token& stop)
    {
        std::unique_lock lock(m_mutex);
        while (!stop.stop_requested()) {
            m_asked = Clock::now();
            m_isAnswered = false;
            QCoreApplication::postEvent(this, new QEvent(QEvent::User));
            m_answered.wait(lock, stop, [this] { return m_isAnswered; });
            m_answered.wait_for(lock, stop, std::chrono::milliseconds(1), [] { return false; });
        }
    }

    std::mutex m_mutex; // guards the next four
    std::condition_variable_any m_answered;
    Clock::time_point m_asked;
    bool m_isAnswered = false;
    double m_longest = 0;
    std::jthread m_thread{[this](const std::stop_token& stop) { Ask(stop); }};
};

// Looks at a widget whenever it was painted.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        m_isPainted |= event->type() == QEvent::Paint && receiver == m_widget;
        ++m_depth;
        const bool result = QApplication::notify(receiver, event);
        if (--m_depth == 0 && std::exchange(m_isPainted, false))
            Look(true);
        return result;
    }

    // Runs the program until the condition is true, which is asked each time the widget was painted, and now
    // and then in between.
    void RunUntil(const QWidget& widget, const std::function<bool(bool isPainted)>& condition)
    {
        m_widget = &widget;
        m_condition = condition;
        m_start = Clock::now();
        QTimer timer;
        connect(&timer, &QTimer::timeout, this, [this] { Look(false); });
        timer.start(20);
        exec();
        m_widget = nullptr;
    }

private:
    void Look(bool isPainted)
    {
        if (m_condition(isPainted))
            exit();
        if (SecondsSince(m_start) < patience)
            return;
        std::fprintf(stderr, "Nothing happens to %s.\n", m_widget->metaObject()->className());
        std::_Exit(1);
    }

    int m_depth = 0;
    bool m_isPainted = false;
    const QWidget* m_widget = nullptr;
    std::function<bool(bool)> m_condition;
    Clock::time_point m_start;
};

// Returns the colour that the user sees at a point of the widget.
QRgb GetColor(const QWidget& widget, const QPoint& point)
{
    const QWidget& window = *widget.window();
    QBackingStore* const store = window.backingStore();
    const auto* const screen = store ? dynamic_cast<const QImage*>(store->paintDevice()) : nullptr;
    const QPoint place = widget.mapTo(&window, point) * window.devicePixelRatioF();
    return screen && screen->valid(place) ? screen->pixel(place) : 0;
}

// Returns the colours at points all over the widget.
std::vector<QRgb> GetColors(const QWidget& widget)
{
    constexpr int distance = 37;
    std::vector<QRgb> colors;
    for (int y = distance / 2; y < widget.height(); y += distance)
        for (int x = distance / 2; x < widget.width(); x += distance)
            colors.push_back(GetColor(widget, {x, y}));
    return colors;
}

size_t CountDifferences(const std::vector<QRgb>& one, const std::vector<QRgb>& other)
{
    size_t count = 0;
    for (size_t i = 0; i < one.size(); ++i)
        count += i >= other.size() || one[i] != other[i];
    return count;
}

// Whether these are the colours of a picture rather than of an empty place.
bool IsPicture(const std::vector<QRgb>& colors)
{
    return std::set(colors.begin(), colors.end()).size() > colors.size() / 10;
}

template <class Widget>
Widget& Find()
{
    const auto found = BmGetWindow().findChildren<Widget*>();
    if (found.isEmpty())
        std::abort();
    return *found.front();
}

void Use(const QWidget& widget, const QPoint& point,
         void (*act)(QWindow*, Qt::MouseButton, Qt::KeyboardModifiers, QPoint, int))
{
    act(widget.window()->windowHandle(), Qt::LeftButton, {}, widget.mapTo(widget.window(), point), -1);
}

// Whether all thumbnails are painted that the window has room for.
bool AreThumbnailsPainted()
{
    const auto& view = Find<ThumbnailView>();
    const auto items = view.browserController()->GetDisplayedItems();
    int count = 0;
    for (const XpSharedPtr<BcThumbnailItem>& item : *items) {
        const XpRect place = item->GetImageRect();
        const QPoint middle((place.left + place.right) / 2, (place.top + place.bottom) / 2);
        if (!view.rect().contains(middle))
            continue;
        ++count;
        const auto isPicture = [&](const QPoint& point) {
            const QRgb color = GetColor(view, point);
            return color != 0 && color != Look::raised.rgb() && color != Look::canvas.rgb();
        };
        if (!isPicture(middle) && !isPicture(middle + QPoint(20, 10)) && !isPicture(middle - QPoint(20, 10)))
            return false;
    }
    return count > 0;
}

// Measures the seconds until the picture is painted that the action brings, and until it no longer changes.
template <class Act>
void MeasurePicture(Application& application, Act act, double* first, double* complete)
{
    const auto& view = Find<BmView>();
    const std::vector<QRgb> before = GetColors(view);
    std::vector<QRgb> last = before;
    const auto start = Clock::now();
    *first = *complete = 0;
    act();
    application.RunUntil(view, [&](bool isPainted) {
        const double time = SecondsSince(start);
        const std::vector<QRgb> now = isPainted ? GetColors(view) : last;
        if (now != last)
            *complete = time;
        if (*first == 0 && IsPicture(now) && CountDifferences(now, before) > now.size() / 2)
            *first = time;
        last = now;
        const XpSharedPtr<BfDocument> document = BfDocument::GetCurrent();
        return *first > 0 && document && !document->IsRendering() && time > *complete + quietTime;
    });
}

double GetMedian(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// Starts the program as its main function does, and measures while it is used.
Figures RunProgram(Clock::time_point start, const QString& file)
{
    std::signal(SIGPIPE, SIG_IGN);
    int argc = 1;
    char name[] = "luvara";
    char* argv[] = {name, nullptr};
    Application application(argc, argv);
    QApplication::setApplicationName("luvara");
    QApplication::setQuitOnLastWindowClosed(false);
    const QString folder = QFileInfo(file).absolutePath();
    std::unique_ptr<SingleInstance> instance = SingleInstance::Begin({folder});
    if (!instance)
        std::abort();
    Look::SetUp(application);
    QApplication::setWindowIcon(Icons::Get("luvara"));
    ApplicationController controller(BmMakeParts(), std::move(instance));

    BmGetWindow().setWindowState(Qt::WindowNoState); // else it would fill a small screen
    BmGetWindow().resize(windowSize);
    bool isComplete = false; // until then, pictures come and move others
    AnswerWatch watch;
    QObject::connect(&Find<ThumbnailView>(), &ThumbnailView::Refreshed, &watch,
                     [&](const BcFolderStatus& status) { isComplete = status.state == BC_FOLDER_LOADED; });
    Figures figures;
    controller.Start({folder});
    application.RunUntil(Find<ThumbnailView>(), [&](bool isPainted) {
        if (isPainted)
            figures[Thumbnails] = SecondsSince(start);
        return isComplete && AreThumbnailsPainted();
    });
    figures[NoAnswerAtStart] = watch.TakeLongest();

    const auto& grid = Find<ThumbnailView>();
    const auto items = grid.browserController()->GetDisplayedItems();
    const auto item = std::ranges::find(*items, ToXpString(file), &BcThumbnailItem::GetPath);
    if (item == items->end())
        std::abort();
    const XpRect place = (*item)->GetImageRect();
    MeasurePicture(
        application,
        [&] {
            Use(grid, {(place.left + place.right) / 2, (place.top + place.bottom) / 2}, QTest::mouseDClick);
        },
        &figures[Open], &figures[OpenComplete]);
    figures[NoAnswerAtOpen] = watch.TakeLongest();

    const auto rows = BmGetWindow().findChildren<PaletteRow*>();
    const auto row = std::ranges::find(rows, int{BF_COMMAND_DEVELOP_EXPOSURE}, &PaletteRow::GetTag);
    if (row == rows.end())
        std::abort();
    // The slider's palette is closed at first, and takes no clicks right after it was opened.
    const QWidget& palette = *(*row)->parentWidget();
    qobject_cast<BmWidgetView*>(palette.parentWidget())->closePanel();
    application.RunUntil(palette,
                         [&](bool) { return !palette.testAttribute(Qt::WA_TransparentForMouseEvents); });
    PaletteSlider& slider = *(*row)->slider;
    std::vector<double> first;
    std::vector<double> complete;
    QPoint knob = slider.rect().center();
    for (const int place : {10, 5, 11, 6, 12, 7, 9, 4, 13}) {
        const QPoint next(slider.width() * place / 16, knob.y());
        Use(slider, knob, QTest::mousePress);
        QTest::mouseMove(slider.window()->windowHandle(), slider.mapTo(slider.window(), next));
        MeasurePicture(
            application, [&] { Use(slider, next, QTest::mouseRelease); }, &first.emplace_back(),
            &complete.emplace_back());
        knob = next;
    }
    figures[Slider] = GetMedian(first);
    figures[SliderComplete] = GetMedian(complete);
    figures[NoAnswerAtSlider] = watch.TakeLongest();
    return figures;
}

// Measures in a process of its own, which is started as the program is.
bool RunInChild(const char* program, const char* file, Figures* figures)
{
    int ends[2];
    if (pipe(ends) != 0)
        return false;
    const std::string start = std::to_string(Clock::now().time_since_epoch().count());
    const pid_t child = fork();
    if (child == 0) {
        dup2(ends[1], 3);
        execl("/proc/self/exe", program, file, "once", start.c_str(), nullptr);
        std::_Exit(1);
    }
    close(ends[1]);
    const bool isComplete = read(ends[0], figures, sizeof(*figures)) == sizeof(*figures);
    close(ends[0]);
    waitpid(child, nullptr, 0);
    return isComplete;
}

} // namespace

int main(int argc, char** argv)
{
    if (argc == 4) {
        const Clock::time_point start{Clock::duration(std::atoll(argv[3]))};
        const Figures figures = RunProgram(start, QFileInfo(argv[1]).absoluteFilePath());
        return write(3, &figures, sizeof(figures)) == sizeof(figures) ? 0 : 1;
    }
    const int runs = argc > 2 ? std::atoi(argv[2]) : 5;
    if (argc < 2 || runs < 1) {
        std::fprintf(stderr, "bench_ui_Program RAW_FILE [RUNS]\n");
        return 2;
    }
    const ScratchFolder home;
    for (const char* const name : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        setenv(name, home.GetPath(), 1);
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("LUVARA_RESOURCES", LUVARA_RESOURCES, 1);

    const double jpeg = MeasureJpeg(pictureSize.width(), pictureSize.height());
    std::printf("One jpeg takes %.0f ms here.\n%-55s %8s %8s\n", jpeg * 1000, "jpegs", "best", "median");
    std::vector<Figures> all(size_t(runs), Figures{});
    for (Figures& figures : all)
        if (!RunInChild(argv[0], argv[1], &figures))
            return 1;
    for (size_t i = 0; i < FigureCount; ++i) {
        std::ranges::sort(all, {}, [i](const Figures& figures) { return figures[i]; });
        std::printf("%-55s %8.2f %8.2f\n", names[i], all.front()[i] / jpeg, all[all.size() / 2][i] / jpeg);
    }
    return 0;
}
