#pragma once

#include <QFormLayout>
#include <QString>

#include <initializer_list>

// The rows of a dialog: quiet, right-aligned names at the left, controls at the right, in groups with a
// title and a line between them. The names of all groups have one common edge.
//
// Rows are hidden and shown with setRowVisible(control, visible).
class DialogForm : public QFormLayout
{
    Q_OBJECT

public:
    explicit DialogForm(QWidget* parent = nullptr);

    // Sets the least width of the column with the names, so that several forms line up. Call it before the
    // first row is added.
    void SetNameWidth(int width) { m_nameWidth = width; }

    // The rows that follow belong to it.
    void AddGroup(const QString& title);
    // Also without a name, the control lines up with the others.
    void AddRow(const QString& name, QWidget* control);
    // Several controls side by side; a null pointer is the free space between them. Returns the row as one
    // control, for setRowVisible.
    QWidget* AddRow(const QString& name, std::initializer_list<QWidget*> controls);
    // Over the whole width.
    void AddWide(QWidget* control);
    void AddLine();

private:
    int m_nameWidth = 0;
};
