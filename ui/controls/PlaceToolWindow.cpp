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
constexpr int gap = 8;       // between two of them
constexpr int titleBar = 40; // the desktop's, as high as they get
constexpr int barsHeight = Look::menuBarHeight + Look::toolBarHeight + Look::infoBarHeight;

} // namespace

void PlaceToolWindow(QWidget& tool)
{
    if (tool.testAttribute(Qt::WA_Moved) || !tool.parentWidget())
        return;
    const QRect window = tool.parentWidget()->window()->geometry();
    const int lowest = tool.screen()->availableGeometry().bottom() + 1 - titleBar - tool.height();
    const QPoint place(std::max(window.left(), window.right() - Look::paletteWidth - distance - tool.width()),
                       std::max(window.top(), std::min(window.top() + barsHeight + distance, lowest)));
    QRect area = tool.screen()->availableGeometry();
    area.setRight(place.x() + tool.width() - 1);
    tool.move(FindFreePlace(tool, place, area));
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
