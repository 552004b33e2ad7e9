#pragma once

#include <QIcon>
#include <QWidget>

// Shows an icon, sharp on every screen.
class IconLabel : public QWidget
{
    Q_OBJECT

public:
    IconLabel(const QIcon& icon, int size, QWidget* parent = nullptr);

    void SetIcon(const QIcon& icon);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QIcon m_icon;
};
