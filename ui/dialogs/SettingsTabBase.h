#pragma once

#include <QWidget>

class SettingsDialogController;

// What the tabs of the preferences have in common: they show what is stored, and store it when the user
// confirms.
class SettingsTabBase : public QWidget
{
    Q_OBJECT

public:
    using QWidget::QWidget;

    // Stores what the user has changed; nothing when that is nothing.
    virtual void _apply() = 0;
    bool _isModified() const { return m_modified; }

protected:
    void _setModified(bool modified) { m_modified = modified; }

private:
    bool m_modified = false;
};
