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

// The base of the windows that show how far a long operation is. It has a text, a bar, and a button that
// stops the operation, as Escape does.
class ProgressWindow : public QDialog
{
    Q_OBJECT

public:
    // Work that takes no longer than this shows no WorkWindow: it would be gone before anybody has read it.
    static constexpr std::chrono::milliseconds shortTime{400};

    // Returns the visible window of work that can be stopped; null when there is none.
    static ProgressWindow* FindRunning();
    // Stops that work, if any. Returns when it has ended.
    static void StopRunning();

signals:
    // The work has ended, and the window stays for the user to read.
    void EndShown();

protected:
    explicit ProgressWindow(const QString& title, QWidget* parent);

    // `part` is 0 to 1. `count` ("3 of 20") may be empty.
    void ShowProgress(const QString& stage, double part, const QString& count = {});
    // For work that can't tell how far it is, nor be stopped.
    void ShowWork(const QString& stage);
    // Shows that the work is being stopped, which may take a while.
    void ShowStopping();

    void showEvent(QShowEvent* event) override;

    bool m_isAwaited = false;  // whether StopRunning waits for the end
    QVBoxLayout* const m_rows; // the progress; derived classes may add more below it
    ButtonRow* const m_buttons;
    QPushButton* const m_buttonAbort;

private:
    ElidedLabel* const m_stage;
    TextLabel* const m_count;
    QProgressBar* const m_bar;
    QElapsedTimer m_sinceShown;
};
