#include "BmWidgetView.h"

#include "BmWidgetWindow.h"
#include "DevPaletteView.h"
#include "PaletteHeader.h"
#include "Texts.h"

#include <QAbstractButton>
#include <QContextMenuEvent>
#include <QMenu>
#include <QVBoxLayout>

#include <utility>

namespace {

constexpr int shortestLook = 300; // ms; earlier clicks are meant for what was there before

// Names the controls for screen readers, with the title: several palettes have an "Amount".
void NameControls(QWidget& palette, const QString& title)
{
    palette.setAccessibleName(title);
    for (PaletteRow* const row : palette.findChildren<PaletteRow*>())
        row->SetName(row->accessibleName().isEmpty() ? title : title + ", " + row->accessibleName());
    for (QWidget* const control : palette.findChildren<QWidget*>())
        if (control->focusPolicy() != Qt::NoFocus && control->accessibleName().isEmpty() &&
            !qobject_cast<QAbstractButton*>(control))
            control->setAccessibleName(title);
}

} // namespace

BmWidgetView::BmWidgetView(const QString& title, DevPaletteView* view)
    : m_myView(view), m_header(new PaletteHeader(title)),
      m_floatingWindow(new BmWidgetWindow(title, view->metaObject()->className(), this))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_header);
    layout->addWidget(view);
    view->hide();
    NameControls(*view, title);
    m_clickPause.setSingleShot(true);
    m_clickPause.setInterval(shortestLook);
    connect(&m_clickPause, &QTimer::timeout, view,
            [view] { view->setAttribute(Qt::WA_TransparentForMouseEvents, false); });
    connect(m_header, &PaletteHeader::Toggled, this, &BmWidgetView::closePanel);
    connect(m_header, &PaletteHeader::Floated, this, &BmWidgetView::floatPanel);
    connect(m_floatingWindow, &BmWidgetWindow::Docked, this, &BmWidgetView::floatPanel);
}

void BmWidgetView::closePanel()
{
    if (!m_isFloating)
        SetOpen(!m_isOpen);
}

void BmWidgetView::SetOpen(bool isOpen)
{
    if (std::exchange(m_isOpen, isOpen) == isOpen)
        return;
    if (QWidget* const focus = m_myView->focusWidget(); focus && focus->hasFocus())
        focus->clearFocus(); // the toolkit would give it to the next palette
    m_myView->setVisible(isOpen);
    if (isOpen)
        RefuseClicks();
    m_header->ShowState(isOpen, m_isFloating);
    emit Toggled(isOpen);
}

// Palettes above have opened or closed. Only the place in the window counts: a notice moves the versions
// within their splitter, but not on the screen.
void BmWidgetView::moveEvent(QMoveEvent*)
{
    const int top = mapTo(window(), QPoint()).y();
    if (std::exchange(m_top, top) != top)
        RefuseClicks();
}

void BmWidgetView::RefuseClicks()
{
    if (m_isFloating)
        return;
    m_myView->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_clickPause.start();
}

void BmWidgetView::floatPanel()
{
    // While it changes its window, a field reports what was typed, perhaps for a picture that has gone.
    m_myView->setLockControles(true);
    SetOpen(false);
    m_isFloating = !m_isFloating;
    if (m_isFloating) {
        m_floatingWindow->setView(m_myView);
    } else {
        m_floatingWindow->hide();
        layout()->addWidget(m_myView);
        m_myView->hide();
    }
    m_header->ShowState(false, m_isFloating);
    m_myView->setLockControles(false);
}

void BmWidgetView::resetPalette()
{
    if (m_isFloating)
        floatPanel();
    SetOpen(false);
    m_floatingWindow->clearAutosaveData();
}

void BmWidgetView::setHiddenIfFloating(bool isHidden)
{
    if (m_isFloating)
        m_floatingWindow->setVisible(!isHidden);
}

void BmWidgetView::_enableControls(bool isEnabled)
{
    m_myView->setEnabled(isEnabled);
    m_header->SetQuiet(!isEnabled);
}

void BmWidgetView::contextMenuEvent(QContextMenuEvent* event)
{
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (!m_isFloating) {
        menu->addAction(GetText(m_isOpen ? "Strings/PaletteMenu/Shrink" : "Strings/PaletteMenu/Expand"), this,
                        &BmWidgetView::closePanel);
        menu->addSeparator();
    }
    menu->addAction(GetText(m_isFloating ? "Strings/PaletteMenu/Close" : "Strings/PaletteMenu/Float"), this,
                    &BmWidgetView::floatPanel);
    menu->popup(event->globalPos());
}
