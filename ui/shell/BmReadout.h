#pragma once

#include <QWidget>

// A line of values in the free part of a toolbar. It takes no room from the buttons: where there is too
// little, the first values are left out.
class BmReadout : public QWidget
{
    Q_OBJECT

public:
    explicit BmReadout(QWidget* parent = nullptr);

    // Values with four blanks between them.
    void Show(const QString& text);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_text;
};
