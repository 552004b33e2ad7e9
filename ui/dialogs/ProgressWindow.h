#pragma once

#include <QDialog>
#include <QElapsedTimer>

#include <chrono>

class ButtonRow;
class ElidedLabel;
class QProgressBar;
class QPushButton;
class QVBoxLayout;
class TextLabel;

// What all windows have that show how far a long operation is: what is being done, a bar, and a button that
// stops it, as Escape does.
class ProgressWindow : public QDialog
{
    Q_OBJECT

public:
    // What takes no longer shows no window: it would be gone before it is read.
    static constexpr std::chrono::milliseconds shortTime{400};

    // That of the work that is going on and can be stopped; null when there is none.
    static ProgressWindow* FindRunning();
    // Stops that work, if any. Returns when it has ended.
    static void StopRunning();

signals:
    // The work has ended, and the window stays for the user to read.
    void EndShown();

protected:
    explicit ProgressWindow(const QString& title, QWidget* parent);

    // `part` is 0 to 1. Without a count the bar says enough.
    void ShowProgress(const QString& stage, double part, const QString& count = {});
    // For work that can't tell how far it is, nor be stopped.
    void ShowWork(const QString& stage);
    // The user has had enough; what is under way may still take a while.
    void ShowStopping();

    void showEvent(QShowEvent* event) override;

    QVBoxLayout* const m_rows; // the progress; more may follow below it
    ButtonRow* const m_buttons;
    QPushButton* const m_buttonAbort;

private:
    ElidedLabel* const m_stage;
    TextLabel* const m_count;
    QProgressBar* const m_bar;
    QElapsedTimer m_sinceShown;
};
