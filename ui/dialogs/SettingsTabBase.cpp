#include "SettingsTabBase.h"

#include <utility>

void SettingsTabBase::_apply()
{
    if (std::exchange(m_modified, false))
        Store();
}
