#pragma once

#include "BfExportParameters.h"
#include "ExportControls.h"

#include <QDialog>
#include <QIcon>

class QComboBox;
class QLineEdit;
class QPushButton;

// One application that pictures can be sent to: its name, its program and what it gets.
class RegisterApplicationSettingsWindow : public QDialog
{
    Q_OBJECT

public:
    explicit RegisterApplicationSettingsWindow(const BfExportParameters& application,
                                               QWidget* parent = nullptr);

    // Returns the application as the user has entered it.
    BfExportParameters _exportParameters() const;

private:
    void MakeControls();
    void _updateControls();
    void receiveBrowse();
    void SetProgram(const QString& path, const QString& name);
    void BrowseFiles();

    const BfExportParameters m_application; // before the user changed anything
    QLineEdit* m_textName;
    QLineEdit* m_textPath;
    QPushButton* m_buttonBrowse;
    QComboBox* m_popupType;
    ExportControls m_format;
    QPushButton* m_buttonOk;
};

// Returns the icon of the program at this path, or a common one if it has none.
QIcon GetApplicationIcon(const XpString& program);
