#include "BmWidgetWindow.h"

#include "BmWidgetView.h"
#include "DevPaletteView.h"
#include "IBmWindowController.h"
#include "IconButton.h"
#include "Icons.h"
#include "PlaceToolWindow.h"
#include "Texts.h"
#include "XpUserDefaults.h"

#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QMenu>
#include <QPainter>
#include <QScreen>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include <algorithm>
#include <cstdio>

namespace {

constexpr int frameWidth = 1;
constexpr int titleHeight = 24;
constexpr int titleX = 12;
constexpr int buttonMargin = 4;
constexpr int distance = 16; // from the column

// Whether so much of the title can be seen that the window can be dragged.
bool IsReachable(const QPoint& place)
{
    return QGuiApplication::screenAt(place + QPoint(titleX, titleHeight / 2)) != nullptr;
}

} // namespace

BmWidgetWindow::BmWidgetWindow(const QString& title, const char* name, BmWidgetView* embeddedWidget)
    : QWidget(embeddedWidget, Qt::Tool | Qt::FramelessWindowHint), m_embeddedWidget(embeddedWidget),
      m_placeKey(XpString("AutoSaveFlag ") + name)
{
    setAttribute(Qt::WA_TranslucentBackground); // its corners are round
    setWindowTitle(title);

    auto* strip = new QHBoxLayout;
    strip->setContentsMargins(titleX, 0, buttonMargin, 0);
    strip->addStrut(titleHeight);
    // Keeps room for the title, which is painted.
    strip->addSpacing(QFontMetrics(Look::GetTitleFont()).horizontalAdvance(title) + titleX);
    strip->addStretch();
    auto* dock = new IconButton("dock", GetText("Strings/PaletteMenu/Close"));
    dock->setIcon(Icons::Get("dock", Look::quietText));
    strip->addWidget(dock);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(frameWidth, frameWidth, frameWidth, frameWidth);
    layout->setSpacing(0);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addLayout(strip);
    connect(dock, &QToolButton::clicked, this, &BmWidgetWindow::Docked);
}

void BmWidgetWindow::setView(DevPaletteView* view)
{
    layout()->addWidget(view);
    view->show();
    layout()->activate(); // the place depends on the size
    if (!RestorePlace())
        setAppropriatePosition();
    setFocus(); // or the first control would have it
    show();
}

bool BmWidgetWindow::RestorePlace()
{
    XpString text;
    QPoint place;
    if (!XpUserDefaults::GetStandard().Get(m_placeKey, &text) ||
        std::sscanf(text, "%d %d", &place.rx(), &place.ry()) != 2 || !IsReachable(place))
        return false;
    move(place);
    MoveOntoScreen(*this);
    return true;
}

void BmWidgetWindow::setAppropriatePosition()
{
    const QRect frame(m_embeddedWidget->mapToGlobal(QPoint()), m_embeddedWidget->size());
    QRect screen = m_embeddedWidget->screen()->availableGeometry();
    const int left = frame.left() - distance - width();
    const int right = frame.right() + 1 + distance;
    const IBmWindowController* controller = BmGetWindowController();
    const bool isColumnAtRight = !controller || controller->_windowType() == 0;
    const bool isAtLeft = isColumnAtRight ? left >= screen.left() : right + width() > screen.right() + 1;
    const int lowest = std::max(screen.bottom() + 1 - height(), screen.top());
    const QPoint place(isAtLeft ? left : right, std::clamp(frame.top(), screen.top(), lowest));
    if (isAtLeft)
        screen.setRight(place.x() + width() - 1); // the column stays free
    else
        screen.setLeft(place.x());
    move(FindFreePlace(*this, place, screen));
}

void BmWidgetWindow::clearAutosaveData()
{
    XpUserDefaults::GetStandard().SetString(m_placeKey, "");
}

void BmWidgetWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || event->position().y() > frameWidth + titleHeight)
        return;
    m_isHeld = true;
    // If the program was busy, the release of the mouse button is already waiting, and must come first: the
    // desktop wouldn't hear of it, and the window would follow the pointer until the next click. Where the
    // desktop moves no windows, the program does.
    QTimer::singleShot(0, this, [this, grip = event->position().toPoint()] {
        if (m_isHeld && !windowHandle()->startSystemMove())
            m_grip = grip;
    });
}

void BmWidgetWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_grip)
        return;
    QPoint place = event->globalPosition().toPoint() - *m_grip;
    place.setY(std::max(place.y(), screen()->geometry().top()));
    move(place);
}

void BmWidgetWindow::mouseReleaseEvent(QMouseEvent*)
{
    m_isHeld = false;
    m_grip.reset();
}

void BmWidgetWindow::contextMenuEvent(QContextMenuEvent* event)
{
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(GetText("Strings/PaletteMenu/Close"), this, &BmWidgetWindow::Docked);
    menu->popup(event->globalPos());
}

void BmWidgetWindow::moveEvent(QMoveEvent*)
{
    if (!isVisible() || !ArePlacesKnown())
        return;
    XpString place;
    place.Format("%d %d", x(), y());
    XpUserDefaults::GetStandard().SetString(m_placeKey, place);
}

void BmWidgetWindow::hideEvent(QHideEvent*)
{
    (void)XpUserDefaults::GetStandard().Synchronize(); // a place that can't be written is lost, no more
}

// The desktop can close windows too: the palette must not go with it.
void BmWidgetWindow::closeEvent(QCloseEvent*)
{
    emit Docked();
}

void BmWidgetWindow::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF frame = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.setPen(Look::edge);
    painter.setBrush(Look::panel);
    painter.drawRoundedRect(frame, Look::corner, Look::corner);
    painter.setPen(Look::hover);
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(frame.adjusted(1, 1, -1, -1), Look::corner - 1, Look::corner - 1);

    const QRect title(frameWidth, frameWidth, width() - 2 * frameWidth, titleHeight);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Look::raised);
    painter.drawRoundedRect(title, Look::corner - 1, Look::corner - 1);
    painter.drawRect(title.adjusted(0, Look::corner, 0, 0));

    painter.setFont(Look::GetTitleFont());
    const QRect place = title.adjusted(titleX, 0, -buttonMargin - Look::iconButtonSize, 0);
    style()->drawItemText(&painter, place, Qt::AlignLeft | Qt::AlignVCenter, palette(), true, windowTitle(),
                          QPalette::WindowText);
}
