#include "PlaceToolWindow.h"

#include "Look.h"

#include <QApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>
#include <optional>
#include <vector>

namespace {

constexpr int distance = 16;
constexpr int gap = 8;       // between two tool windows
constexpr int titleBar = 40; // as high as the desktops' title bars get
constexpr int barsHeight = Look::menuBarHeight + Look::toolBarHeight + Look::infoBarHeight;

} // namespace

bool ArePlacesKnown()
{
    return !QGuiApplication::platformName().startsWith("wayland");
}

void PlaceToolWindow(QWidget& tool)
{
    if (tool.testAttribute(Qt::WA_Moved) || !tool.parentWidget())
        return MoveOntoScreen(tool);
    const QRect window = tool.parentWidget()->window()->geometry();
    const int lowest = tool.screen()->availableGeometry().bottom() + 1 - titleBar - tool.height();
    const QPoint place(std::max(window.left(), window.right() - Look::paletteWidth - distance - tool.width()),
                       std::max(window.top(), std::min(window.top() + barsHeight + distance, lowest)));
    QRect area = tool.screen()->availableGeometry();
    area.setRight(place.x() + tool.width() - 1);
    tool.move(FindFreePlace(tool, place, area));
}

void MoveOntoScreen(QWidget& window)
{
    const QRect frame = window.frameGeometry();
    const QList<QScreen*> screens = QGuiApplication::screens();
    QRegion unseen(frame);
    for (const QScreen* const screen : screens)
        unseen -= screen->availableGeometry();
    if (unseen.isEmpty() || screens.isEmpty())
        return;
    const auto getOverlap = [&](const QScreen* screen) {
        const QRect seen = screen->availableGeometry() & frame;
        return seen.width() * seen.height();
    };
    const QRect room = (*std::ranges::max_element(screens, {}, getOverlap))->availableGeometry();
    const QSize size = frame.size().boundedTo(room.size());
    if (size != frame.size())
        window.resize(window.size() - (frame.size() - size));
    window.move(std::clamp(frame.left(), room.left(), room.right() + 1 - size.width()),
                std::clamp(frame.top(), room.top(), room.bottom() + 1 - size.height()));
}

void KeepWindowsOnScreens(QObject* owner)
{
    const auto moveAll = [] {
        for (QWidget* const window : QApplication::topLevelWidgets()) {
            const Qt::WindowType type = window->windowType();
            const bool isMovable = type == Qt::Window || type == Qt::Dialog || type == Qt::Tool;
            // Palettes that are hidden now come back where they were.
            const bool isPlaced = window->isVisible() || window->testAttribute(Qt::WA_Moved);
            if (isMovable && isPlaced && !window->isMaximized() && !window->isFullScreen())
                MoveOntoScreen(*window);
        }
    };
    const auto follow = [owner, moveAll](const QScreen* screen) {
        QObject::connect(screen, &QScreen::geometryChanged, owner, moveAll);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    QObject::connect(qApp, &QGuiApplication::screenAdded, owner, follow);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, owner, moveAll);
}

QPoint FindFreePlace(const QWidget& tool, const QPoint& wanted, const QRect& area)
{
    const bool hasTitleBar = !(tool.windowFlags() & Qt::FramelessWindowHint);
    const QSize size = tool.size() + QSize(0, hasTitleBar ? titleBar : 0);
    std::vector<QRect> taken;
    std::vector<int> columns{wanted.x()};
    std::vector<int> rows{wanted.y()};
    for (const QWidget* const other : QApplication::topLevelWidgets()) {
        if (other == &tool || !other->isVisible() || other->windowType() != Qt::Tool)
            continue;
        const QRect rect = other->frameGeometry().adjusted(-gap, -gap, gap, gap);
        taken.push_back(rect);
        columns.insert(columns.end(), {rect.left() - size.width(), rect.right() + 1});
        rows.insert(rows.end(), {rect.top() - size.height(), rect.bottom() + 1});
    }
    std::optional<QPoint> nearest;
    for (const int x : columns) {
        for (const int y : rows) {
            const QPoint place(x, y);
            const QRect rect(place, size);
            const bool isFree =
                std::ranges::none_of(taken, [&](const QRect& each) { return each.intersects(rect); });
            const bool isNearer =
                !nearest || (place - wanted).manhattanLength() < (*nearest - wanted).manhattanLength();
            if (isFree && isNearer && area.contains(rect))
                nearest = place;
        }
    }
    return nearest.value_or(wanted);
}
