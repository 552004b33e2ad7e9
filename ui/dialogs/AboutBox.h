#pragma once

#include <QDialog>

// What the program is called, its version and what it is for.
class AboutBox : public QDialog
{
    Q_OBJECT

public:
    explicit AboutBox(QWidget* parent = nullptr);
};
