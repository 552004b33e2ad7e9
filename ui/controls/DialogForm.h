#pragma once

#include <QFormLayout>
#include <QString>

// The rows of a dialog: quiet, right-aligned names at the left, controls at the right, in groups with a
// title and a line between them. The names of all groups have one common edge.
//
// Rows are taken away and shown again with setRowVisible(control, visible).
class DialogForm : public QFormLayout
{
    Q_OBJECT

public:
    explicit DialogForm(QWidget* parent = nullptr);

    // The rows that follow belong to it.
    void AddGroup(const QString& title);
    // The second form lays several controls side by side; a null pointer is the free space between them.
    void AddRow(const QString& name, QWidget* control);
    void AddRow(const QString& name, std::initializer_list<QWidget*> controls);
    // Over the whole width.
    void AddWide(QWidget* control);
    void AddLine();
};
