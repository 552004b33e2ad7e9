#pragma once

#include "XpString.h"

#include <QDialog>

#include <optional>

class QCheckBox;
class QPushButton;
class QTreeWidget;

// What a colour profile says about itself.
struct BmProfileData
{
    XpString name;
    XpString type; // "mntr" for screens
    XpString maker;

    // Returns nothing when the file holds no profile.
    static std::optional<BmProfileData> Read(const XpString& path);
};

// Lets the user choose one of the installed colour profiles.
class SelectProfileWindow : public QDialog
{
    Q_OBJECT

public:
    // Lists only profiles of this type, until the user wants to see all.
    explicit SelectProfileWindow(const XpString& profileType, QWidget* parent = nullptr);

    // Returns the path of the chosen profile, once exec was accepted.
    XpString _profilePath() const;

private:
    void AddProfiles();
    void _filterProfiles();

    const XpString m_profileType;
    QCheckBox* m_checkShowOnlyMonitorProfile;
    QTreeWidget* m_tableProfiles;
    QPushButton* m_buttonOk;
};
