#include "PlaceToolWindow.h"

#include "Look.h"

#include <QScreen>
#include <QWidget>

namespace {

constexpr int distance = 16;
constexpr int titleBar = 40; // the desktop's, as high as they get
constexpr int barsHeight = Look::menuBarHeight + Look::toolBarHeight + Look::infoBarHeight;

} // namespace

void PlaceToolWindow(QWidget& tool)
{
    if (tool.testAttribute(Qt::WA_Moved) || !tool.parentWidget())
        return;
    const QRect window = tool.parentWidget()->window()->geometry();
    const int lowest = tool.screen()->availableGeometry().bottom() + 1 - titleBar - tool.height();
    tool.move(std::max(window.left(), window.right() - Look::paletteWidth - distance - tool.width()),
              std::max(window.top(), std::min(window.top() + barsHeight + distance, lowest)));
}
