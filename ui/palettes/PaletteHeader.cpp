#include "PaletteHeader.h"

#include "IconButton.h"
#include "Icons.h"
#include "Texts.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

#include <algorithm>
#include <utility>

namespace {

constexpr int lineHeight = 1; // at the top
constexpr int chevronX = 1;   // of the button; its icon is 4 pixels further right
constexpr int titleX = 30;
constexpr int columnWidth = Look::paletteWidth - 1 - Look::scrollBarWidth;
constexpr int shortestClick = 400; // ms

} // namespace

PaletteHeader::PaletteHeader(const QString& title, QWidget* parent)
    : QWidget(parent), m_title(title), m_toggleClose(new IconButton("collapsed", {}, this)),
      m_toggleFloat(new IconButton("float", {}, this))
{
    setFixedHeight(Look::paletteHeaderHeight);
    setAttribute(Qt::WA_Hover); // paints anew when the pointer comes and goes
    m_ClickTimer.setSingleShot(true);
    m_ClickTimer.setInterval(std::max(shortestClick, QApplication::doubleClickInterval()));
    connect(&m_ClickTimer, &QTimer::timeout, this, &PaletteHeader::Toggled);

    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_toggleClose);
    layout->addStretch();
    layout->addWidget(m_toggleFloat);
    connect(m_toggleClose, &QToolButton::clicked, this, &PaletteHeader::Toggled);
    connect(m_toggleFloat, &QToolButton::clicked, this, &PaletteHeader::Floated);
    ShowState(false, false);
}

void PaletteHeader::ShowState(bool isOpen, bool isFloating)
{
    const auto show = [this](IconButton* button, const QIcon& icon, const char* text) {
        button->setIcon(icon);
        button->setToolTip(GetText(text));
        button->setAccessibleName(m_title + ": " + GetText(text));
    };
    show(m_toggleClose, Icons::Get(isOpen ? "expanded" : "collapsed"),
         isOpen ? "Strings/PaletteMenu/Shrink" : "Strings/PaletteMenu/Expand");
    m_toggleClose->setEnabled(!isFloating);
    show(m_toggleFloat, Icons::Get(isFloating ? "dock" : "float", Look::quietText),
         isFloating ? "Strings/PaletteMenu/Close" : "Strings/PaletteMenu/Float");
}

void PaletteHeader::SetQuiet(bool isQuiet)
{
    m_isQuiet = isQuiet;
    update();
}

void PaletteHeader::mousePressEvent(QMouseEvent* event)
{
    m_isPressed = event->button() == Qt::LeftButton;
}

void PaletteHeader::mouseReleaseEvent(QMouseEvent* event)
{
    if (std::exchange(m_isPressed, false) && rect().contains(event->position().toPoint()))
        m_ClickTimer.start();
}

void PaletteHeader::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_ClickTimer.stop();
    if (event->button() == Qt::LeftButton)
        emit Floated();
}

// The buttons of all palettes stand in one line, also where there is no scroll bar beside them.
void PaletteHeader::resizeEvent(QResizeEvent*)
{
    const int besideColumn = std::max(width() - columnWidth, 0);
    layout()->setContentsMargins(chevronX, lineHeight, Look::paletteMargin + besideColumn, 0);
}

void PaletteHeader::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(0, 0, width(), lineHeight, Look::line);
    // A header that moved away from under the pointer isn't always told that the pointer left it.
    if (underMouse() && rect().contains(mapFromGlobal(QCursor::pos())))
        painter.fillRect(rect().adjusted(0, lineHeight, 0, 0), Look::raised);

    painter.setFont(Look::GetTitleFont());
    const QRect place = rect().adjusted(titleX, lineHeight, -Look::paletteMargin - Look::iconButtonSize, 0);
    style()->drawItemText(&painter, place, Qt::AlignLeft | Qt::AlignVCenter, palette(), true,
                          painter.fontMetrics().elidedText(m_title, Qt::ElideMiddle, place.width()),
                          m_isQuiet ? QPalette::PlaceholderText : QPalette::WindowText);
}
