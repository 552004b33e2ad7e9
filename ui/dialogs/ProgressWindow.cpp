#include "ProgressWindow.h"

#include "ButtonRow.h"
#include "ElidedLabel.h"
#include "Look.h"
#include "TextLabel.h"
#include "Texts.h"

#include <QApplication>
#include <QEventLoop>
#include <QProgressBar>
#include <QPushButton>

namespace {

constexpr int windowWidth = 446;
constexpr int barSteps = 1000;

// For so many milliseconds, a new window ignores its "Stop" button: the second click of a double click, or a
// held key, was meant for the window before.
constexpr int deafTime = 500;

} // namespace

ProgressWindow::ProgressWindow(const QString& title, QWidget* parent)
    : QDialog(parent), m_rows(new QVBoxLayout), m_buttons(new ButtonRow(this)),
      m_buttonAbort(m_buttons->Add(GetText("ProgressDialog/Stop"))), m_stage(new ElidedLabel),
      m_count(new TextLabel({}, TextLabel::Quiet)), m_bar(new QProgressBar)
{
    setWindowTitle(title);
    setFixedWidth(windowWidth);
    auto* const texts = new QHBoxLayout;
    texts->addWidget(m_stage, 1);
    texts->addWidget(m_count);
    m_bar->setRange(0, barSteps);
    m_bar->setFixedHeight(m_bar->sizeHint().height()); // Qt's least height would have room for a text
    auto* const progress = new QVBoxLayout;
    progress->setSpacing(4);
    progress->addLayout(texts);
    progress->addWidget(m_bar);
    m_rows->setSpacing(Look::dialogMargin);
    m_rows->addLayout(progress);
    auto* const layout = new QVBoxLayout(this);
    layout->setSpacing(Look::dialogMargin);
    layout->addLayout(m_rows);
    layout->addLayout(m_buttons);
    m_buttonAbort->setAutoDefault(false); // Return stops nothing
    m_buttonAbort->setDefault(false);
    connect(m_buttonAbort, &QPushButton::clicked, this, [this] {
        if (m_sinceShown.hasExpired(deafTime))
            reject();
    });
}

ProgressWindow* ProgressWindow::FindRunning()
{
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const progress = qobject_cast<ProgressWindow*>(window);
            progress && progress->m_buttonAbort->isVisible())
            return progress;
    return nullptr;
}

void ProgressWindow::StopRunning()
{
    ProgressWindow* const progress = FindRunning();
    if (!progress)
        return;
    QEventLoop events;
    connect(progress, &ProgressWindow::EndShown, &events, &QEventLoop::quit);
    connect(progress, &QDialog::finished, &events, &QEventLoop::quit);
    progress->m_isAwaited = true;
    progress->reject();
    events.exec();
}

void ProgressWindow::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    m_sinceShown.start();
    // On Wayland, GNOME darkens the main window when a tool tip closes behind a dialog that isn't seen yet,
    // and leaves it so if the work ends before.
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->windowType() == Qt::ToolTip)
            window->hide();
}

void ProgressWindow::ShowProgress(const QString& stage, double part, const QString& count)
{
    m_stage->setText(stage);
    m_bar->setValue(int(part * barSteps));
    m_count->setText(count);
}

void ProgressWindow::ShowWork(const QString& stage)
{
    m_stage->setText(stage);
    m_bar->hide();
    m_buttonAbort->hide();
}

void ProgressWindow::ShowStopping()
{
    m_buttonAbort->setEnabled(false);
    m_buttonAbort->setText(GetText("ProgressDialog/Stopping"));
}
