#pragma once

#include <QWidget>

class QPushButton;
class TextLabel;

// What a view shows when it has nothing to show: in the middle of the canvas a pale icon, one sentence, a
// quiet one that says what to do, and a button if there is one thing to do.
class EmptyView : public QWidget
{
    Q_OBJECT

public:
    explicit EmptyView(QWidget* parent = nullptr);

    // Any of them may be empty; without its text the button is hidden.
    void Show(const char* icon, const QString& sentence, const QString& advice, const QString& button = {});

signals:
    void ButtonClicked();

protected:
    void changeEvent(QEvent* event) override;

private:
    void DrawIcon();

    QByteArray m_iconName;
    TextLabel* m_icon;
    TextLabel* m_sentence;
    TextLabel* m_advice;
    QPushButton* m_button;
};
