#pragma once

#include <QApplication>
#include <QDialog>
#include <QPushButton>
#include <QTimer>

#include <functional>
#include <utility>

// Lets `act` do what the user would do in the modal dialog that opens next.
inline void WhenOpen(std::function<void(QDialog&)> act)
{
    QTimer::singleShot(0, [act = std::move(act)] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            act(*dialog);
        else
            WhenOpen(act);
    });
}

inline QStringList GetButtonTexts(const QWidget& window)
{
    QStringList texts;
    for (const QPushButton* button : window.findChildren<QPushButton*>())
        if (button->isVisible())
            texts << button->text();
    return texts;
}

// Does nothing when the window has no such button.
inline void Press(const QWidget& window, const QString& text)
{
    for (QPushButton* button : window.findChildren<QPushButton*>())
        if (button->text() == text)
            return button->click();
}
