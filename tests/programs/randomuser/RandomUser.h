#pragma once

#include "BmCommand.h"
#include "PictureHome.h"

#include <QMouseEvent>
#include <QPoint>
#include <QPointer>
#include <QStringList>

#include <chrono>
#include <future>
#include <random>
#include <string>

class QDialog;
class QFileDialog;
class QMenu;
class QWindow;

// Does whatever a user can do with mouse and keyboard, at random, in all windows and dialogs of the program.
// Each step follows from the seed and its number alone, so that a seed does much the same each time; how the
// program's threads take turns is up to the machine.
//
// Uses only the folders of its home, although the folder tree and the file dialogs show all others too.
class RandomUser : public QObject
{
    Q_OBJECT

public:
    using Clock = std::chrono::steady_clock;

    RandomUser(unsigned seed, Clock::time_point end, const PictureHome& home);
    ~RandomUser() override;

    // Returns the files with which to start the program. After that, the user works with it for a while, and
    // then tries to quit until it ends.
    QStringList Start();
    // For when the program has ended: aborts if it hasn't given back its memory.
    void CheckRest();

    bool IsTimeOver() const { return Clock::now() >= m_end; }
    double GetMostMemory() const { return m_mostMemory; } // in gigabytes

private:
    // Called instead of a web browser when the program shows its help.
    Q_INVOKABLE void ReadHelp(const QUrl& page);

    void Schedule(int delay);
    void Step();
    void CheckMemory(double limit);
    bool StayHome();
    QStringList ChooseFiles();

    void UseWindow();
    void UseMenu(QMenu& menu);
    void UseDialog(QDialog& dialog);
    void UseControls(QWidget& part);
    void ChooseFile(QFileDialog& dialog);
    void RunCommand();
    void Run(BmCommand command);
    void OpenMenu();
    void UsePictures();
    void UseSeveralPictures();
    void UseOpenPicture();
    void DropFiles(QWidget& window);
    void StartAgain();

    void Click(QWidget& part);
    void ClickAt(QWidget& part, const QPoint& point, int dragPercent = 15);
    void Release();
    void Drag();
    void Turn(QWidget& part);  // the wheel
    void Press(QWidget& part); // a key
    void TypeNumber(QWidget& part);
    void SendMouse(QEvent::Type type, Qt::MouseButton button);

    int Choose(int count); // 0 to count - 1
    bool Happens(int percent) { return Choose(100) < percent; }
    template <class List>
    const auto& ChooseFrom(const List& list)
    {
        return list[size_t(Choose(int(std::size(list))))];
    }
    Qt::KeyboardModifiers ChooseModifiers();
    // Any place inside of any child.
    QPoint ChoosePoint(QWidget& part);
    QPoint ChooseFolder(QWidget& window);
    bool IsAllowed(const QWidget& window, const QPoint& point) const;
    void Say(const std::string& text) const;

    const unsigned m_seed;
    const Clock::time_point m_end;
    const PictureHome& m_home;
    const int m_log;
    std::mt19937 m_random;
    unsigned m_step = 0;
    unsigned m_lastStep = 0; // the user quits after this step
    double m_mostMemory = 0;

    QPointer<QWidget> m_window; // where the pointer is
    QPoint m_point;
    Qt::KeyboardModifiers m_modifiers;
    Qt::MouseButton m_button = Qt::NoButton; // is being held
    int m_time = 0;                          // of the mouse, in milliseconds
    std::future<bool> m_secondStart;
};
