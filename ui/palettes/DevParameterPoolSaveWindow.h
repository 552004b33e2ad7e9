#pragma once

#include "XpString.h"

#include <QDialog>

class QLineEdit;

// Asks for the name under which settings are stored. When it is accepted, GetPath names a file in the
// settings folder that doesn't exist yet, or that the user has agreed to replace.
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
