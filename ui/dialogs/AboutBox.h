#pragma once

#include <QDialog>

// Shows the program's name, its version and what it is for.
class AboutBox : public QDialog
{
    Q_OBJECT

public:
    explicit AboutBox(QWidget* parent = nullptr);
};
