#include "BfOperationSettings.h"

#include "BfNotificationManager.h"

int BfGetViewMode()
{
    const BfOperationSettings* settings = BfGetOperationSettings();
    return settings ? settings->GetViewMode() : 0;
}

void NotifyToolChanged()
{
    BfPostEvent({}, BF_NOTIFY_TOOL_CHANGED);
}
