#include "RadioGroup.h"

#include <QAbstractButton>

void RadioGroup::Show(int id)
{
    // An exclusive group keeps its last button on.
    setExclusive(false);
    for (QAbstractButton* button : buttons())
        button->setChecked(this->id(button) == id);
    setExclusive(true);
}
