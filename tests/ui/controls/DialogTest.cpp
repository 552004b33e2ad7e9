#include "ButtonRow.h"
#include "ControlStateReminder.h"
#include "RadioGroup.h"

#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <gtest/gtest.h>

#include <tuple>

TEST(ButtonRow, MakesTheLastButtonTheDefault)
{
    QDialog dialog;
    auto* layout = new QVBoxLayout(&dialog);
    auto* name = new QLineEdit;
    layout->addWidget(name);
    auto* buttons = new ButtonRow(&dialog);
    layout->addLayout(buttons);
    QObject::connect(buttons->Add("Cancel"), &QPushButton::clicked, &dialog, &QDialog::reject);
    QObject::connect(buttons->Add("Save"), &QPushButton::clicked, &dialog, &QDialog::accept);
    dialog.show();
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST(RadioGroup, CanShowNoSelection)
{
    QWidget parent;
    RadioGroup group;
    QList<int> chosen;
    QObject::connect(&group, &QButtonGroup::idClicked, [&](int id) { chosen << id; });
    for (int id = 0; id < 3; ++id)
        group.addButton(new QRadioButton(&parent), id);
    for (const int id : {1, -1, 2}) {
        group.Show(id);
        EXPECT_EQ(group.checkedId(), id);
    }
    EXPECT_TRUE(chosen.isEmpty());
    group.button(0)->click();
    EXPECT_EQ(group.checkedId(), 0);
    EXPECT_EQ(chosen, QList<int>{0});
}

TEST(ControlStateReminder, BringsADialogBackAsItWasLeft)
{
    const auto open = [](QDialog& dialog) {
        dialog.setWindowTitle("Batch");
        auto* tick = new QPushButton(&dialog);
        tick->setCheckable(true);
        tick->setGeometry(20, 5, 100, 17);
        auto* menu = new QComboBox(&dialog);
        menu->addItems({"one", "two", "three"});
        menu->move(0, 40);
        auto* field = new QLineEdit(&dialog);
        field->move(0, 80);
        return std::tuple(tick, menu, field);
    };
    QDialog first;
    const auto [tick, menu, field] = open(first);
    EXPECT_EQ(ControlStateReminder::_craeteUniqueName(tick), "Batch-QPushButton-014005064011");
    tick->setChecked(true);
    menu->setCurrentIndex(2);
    field->setText("Table-");
    for (const QWidget* control :
         {static_cast<QWidget*>(tick), static_cast<QWidget*>(menu), static_cast<QWidget*>(field)})
        ControlStateReminder::_store(control);

    QDialog second;
    const auto [newTick, newMenu, newField] = open(second);
    newMenu->removeItem(0);
    for (QWidget* control :
         {static_cast<QWidget*>(newTick), static_cast<QWidget*>(newMenu), static_cast<QWidget*>(newField)})
        ControlStateReminder::_load(control);
    EXPECT_TRUE(newTick->isChecked());
    EXPECT_EQ(newMenu->currentText(), "three");
    EXPECT_EQ(newField->text(), "Table-");
    newMenu->clear();
    newMenu->addItems({"four", "five"});
    newMenu->setCurrentIndex(1);
    ControlStateReminder::_load(newMenu); // what was chosen is gone
    EXPECT_EQ(newMenu->currentText(), "four");
}
