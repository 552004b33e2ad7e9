#pragma once

#include <QButtonGroup>

// Radio buttons of which one or none is on. idClicked tells what the user chose; Show doesn't send it.
class RadioGroup : public QButtonGroup
{
    Q_OBJECT

public:
    using QButtonGroup::QButtonGroup;

    // An id that no button has switches all off.
    void Show(int id);
};
