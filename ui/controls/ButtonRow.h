#pragma once

#include <QHBoxLayout>

class QDialog;
class QPushButton;

// The buttons at the lower right of a dialog. The last one is the default and has a light outline. They say
// what they do ("Move to Trash", not "Yes").
//
//     auto* buttons = new ButtonRow(this);
//     connect(buttons->Add(cancel), &QPushButton::clicked, this, &QDialog::reject);
//     connect(buttons->Add(save), &QPushButton::clicked, this, &MyDialog::Save);
//     layout->addLayout(buttons);
class ButtonRow : public QHBoxLayout
{
    Q_OBJECT

public:
    explicit ButtonRow(QDialog* dialog);

    QPushButton* Add(const QString& text);
    // At the left end, for a remark or a further button.
    void AddLeft(QWidget* widget);

private:
    QDialog* const m_dialog;
    int m_leftCount = 0;
};
