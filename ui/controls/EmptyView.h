#pragma once

#include <QWidget>

class IconLabel;
class QPushButton;
class TextLabel;

// What a view shows when it has nothing to show: in the middle of the canvas a pale icon, one sentence, a
// quiet one that says what to do, and a button if there is one thing to do.
class EmptyView : public QWidget
{
    Q_OBJECT

public:
    explicit EmptyView(QWidget* parent = nullptr);

    // What is empty is left out.
    void Show(const char* icon, const QString& sentence, const QString& advice, const QString& button = {});

signals:
    void ButtonClicked();

private:
    IconLabel* m_icon;
    TextLabel* m_sentence;
    TextLabel* m_advice;
    QPushButton* m_button;
};
