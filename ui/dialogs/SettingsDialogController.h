#pragma once

#include <QDialog>

class SettingsTabBase;

// The preferences. exec answers whether the user has confirmed them.
class SettingsDialogController : public QDialog
{
    Q_OBJECT

public:
    explicit SettingsDialogController(QWidget* parent = nullptr);

    void accept() override; // stores the changes of all tabs

private:
    QList<SettingsTabBase*> m_tabs;
};
