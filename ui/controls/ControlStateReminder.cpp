#include "ControlStateReminder.h"

#include "RadioGroup.h"
#include "Texts.h"
#include "XpUserDefaults.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>

#include <algorithm>

namespace {

XpString MakeName(const QWidget* window, const char* className, const QRect& place)
{
    XpString name = ToXpString(window->windowTitle());
    name.AppendFormat("-%s-%03x%03x%03x%03x", className, unsigned(place.x()), unsigned(place.y()),
                      unsigned(place.width()), unsigned(place.height()));
    return name;
}

const QComboBox* AsMenu(const QWidget* control)
{
    const auto* box = qobject_cast<const QComboBox*>(control);
    return box && !box->isEditable() ? box : nullptr;
}

} // namespace

XpString ControlStateReminder::_craeteUniqueName(const QWidget* control)
{
    return MakeName(control->window(), control->metaObject()->className(), control->geometry());
}

XpString ControlStateReminder::_craeteUniqueName(const RadioGroup* group)
{
    QRect place;
    for (const QAbstractButton* button : group->buttons())
        place |= button->geometry();
    return MakeName(group->buttons().constFirst()->window(), group->metaObject()->className(), place);
}

void ControlStateReminder::_store(const QWidget* control)
{
    XpUserDefaults& defaults = XpUserDefaults::GetStandard();
    const XpString name = _craeteUniqueName(control);
    if (const QComboBox* menu = AsMenu(control)) {
        if (menu->currentIndex() >= 0)
            defaults.SetString(name, ToXpString(menu->currentText()));
    } else if (const auto* button = qobject_cast<const QAbstractButton*>(control)) {
        defaults.SetInt(name, button->isChecked());
    } else if (const auto* field = qobject_cast<const QLineEdit*>(control)) {
        defaults.SetString(name, ToXpString(field->text()));
    } else if (const auto* box = qobject_cast<const QComboBox*>(control)) {
        defaults.SetString(name, ToXpString(box->currentText()));
    }
}

void ControlStateReminder::_load(QWidget* control)
{
    const XpUserDefaults& defaults = XpUserDefaults::GetStandard();
    const XpString name = _craeteUniqueName(control);
    XpString text;
    int state = 0;
    if (auto* button = qobject_cast<QAbstractButton*>(control)) {
        if (defaults.Get(name, &state))
            button->setChecked(state);
    } else if (!defaults.Get(name, &text)) {
        return;
    } else if (AsMenu(control)) {
        auto* menu = static_cast<QComboBox*>(control);
        menu->setCurrentIndex(std::max(menu->findText(ToQString(text)), 0));
    } else if (auto* field = qobject_cast<QLineEdit*>(control)) {
        field->setText(ToQString(text));
    } else if (auto* box = qobject_cast<QComboBox*>(control)) {
        box->setEditText(ToQString(text));
    }
}

void ControlStateReminder::_store(const RadioGroup* group)
{
    XpUserDefaults::GetStandard().SetInt(_craeteUniqueName(group), group->checkedId());
}

void ControlStateReminder::_load(RadioGroup* group)
{
    int id = -1;
    if (XpUserDefaults::GetStandard().Get(_craeteUniqueName(group), &id))
        group->Show(id);
}
