#pragma once

#include "BfExportParameters.h"
#include "SettingsTabBase.h"

#include <vector>

class QLineEdit;
class QPushButton;
class QTreeWidget;

// The applications that pictures can be sent to, and the folder for the files that they get. The tab changes
// a copy of the list, which is stored when the preferences are confirmed.
class RegisteredApplicationTab : public SettingsTabBase
{
    Q_OBJECT

public:
    explicit RegisteredApplicationTab(QWidget* parent = nullptr);
    bool Check() const override;

private:
    void Store() const override;
    void ShowApplications(int selectedRow);
    void _updateControls();
    int GetSelectedRow() const;
    XpString GetTargetFolder() const;

    void receiveAdd();
    void receiveEdit();
    void receiveDelete();
    void receiveSelectTargetFolder();

    std::vector<BfExportParameters> m_applications;
    QTreeWidget* m_tableApplications;
    QPushButton* m_buttonAdd;
    QPushButton* m_buttonEdit;
    QPushButton* m_buttonDelete;
    QLineEdit* m_textTargetFolder;
};
