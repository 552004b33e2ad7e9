#pragma once

#include <QFormLayout>
#include <QString>

#include <initializer_list>

// The rows of a dialog: quiet, right-aligned names at the left, controls at the right, in groups with a
// title and a line between them. The names of all groups have one common edge.
//
// Rows are taken away and shown again with setRowVisible(control, visible).
class DialogForm : public QFormLayout
{
    Q_OBJECT

public:
    explicit DialogForm(QWidget* parent = nullptr);

    // Of the column with the names, at least: for forms that line up with another one. Before the first row.
    void SetNameWidth(int width) { m_nameWidth = width; }

    // The rows that follow belong to it.
    void AddGroup(const QString& title);
    // Without a name the control stands under the others.
    void AddRow(const QString& name, QWidget* control);
    // Several controls side by side; a null pointer is the free space between them. Answers the row as one
    // control, for setRowVisible.
    QWidget* AddRow(const QString& name, std::initializer_list<QWidget*> controls);
    // Over the whole width.
    void AddWide(QWidget* control);
    void AddLine();

private:
    int m_nameWidth = 0;
};
