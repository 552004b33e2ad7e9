#pragma once

#include <QWidget>

// What the tabs of the preferences have in common: they show what is stored, and store what the user has
// changed when the dialog is confirmed.
class SettingsTabBase : public QWidget
{
    Q_OBJECT

public:
    using QWidget::QWidget;

    void _apply();
    bool _isModified() const { return m_modified; }
    // Whether all can be stored. If not, tells the user why.
    virtual bool Check() const { return true; }

protected:
    // To be called whenever the user changes something.
    void _setModified() { m_modified = true; }
    virtual void Store() const = 0;

private:
    bool m_modified = false;
};
