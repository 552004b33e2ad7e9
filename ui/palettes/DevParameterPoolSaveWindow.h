#pragma once

#include "XpString.h"

#include <QDialog>

class QLineEdit;

// Asks for the name under which settings are stored. It ends with the path of a file in the settings folder,
// which the user agrees to replace if it exists.
class DevParameterPoolSaveWindow : public QDialog
{
    Q_OBJECT

public:
    explicit DevParameterPoolSaveWindow(QWidget* parent = nullptr);

    QString GetName() const;
    XpString GetPath() const;

    void accept() override;

private:
    QLineEdit* m_editName;
};
