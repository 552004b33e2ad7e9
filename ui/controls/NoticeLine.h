#pragma once

#include <QWidget>

class TextLabel;

// Stands above something that isn't as usual, and says why.
class NoticeLine : public QWidget
{
public:
    explicit NoticeLine(const QIcon& icon, QWidget* parent = nullptr);

    void Show(const QString& text); // hides it when there is none

private:
    TextLabel* m_text;
};
