#include "PlaceToolWindow.h"

#include "Look.h"

#include <QWidget>

namespace {

constexpr int distance = 16;
constexpr int barsHeight = Look::menuBarHeight + Look::toolBarHeight + Look::infoBarHeight;

} // namespace

void PlaceToolWindow(QWidget& tool)
{
    if (tool.testAttribute(Qt::WA_Moved) || !tool.parentWidget())
        return;
    const QRect window = tool.parentWidget()->window()->geometry();
    tool.move(std::max(window.left(), window.right() - Look::paletteWidth - distance - tool.width()),
              window.top() + barsHeight + distance);
}
