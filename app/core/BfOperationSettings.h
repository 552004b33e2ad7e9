#pragma once

#include "BfSingleInstance.h"
#include "XpTypes.h"

#include <atomic>

enum bfViewMode : xpint32
{
    BF_VIEW_MODE_THUMBNAIL = 1, // the grid alone
    BF_VIEW_MODE_LIGHTBOX = 2,  // a large preview above one row of thumbnails
    BF_VIEW_MODE_EDIT = 3,      // documents in tabs
};

enum bfTool : xpint32
{
    BF_TOOL_HAND = 0,
    BF_TOOL_ZOOM = 1,
    BF_TOOL_SELECT_AREA = 2,
};

// What all windows share: the mouse tool and the view mode. The main thread sets both, any thread reads
// them.
class BfOperationSettings : public BfSingleInstance<BfOperationSettings>
{
public:
    // BfDocumentController::SetTool sets it and tells the views.
    int GetTool() const { return m_tool; }
    void SetTool(int tool) { m_tool = tool; }

    // BfApplication::ChangeViewMode sets it and tells the views. 0 until the first layout is shown.
    int GetViewMode() const { return m_viewMode; }
    void SetViewMode(int viewMode) { m_viewMode = viewMode; }

private:
    std::atomic<int> m_tool = BF_TOOL_HAND;
    std::atomic<int> m_viewMode = 0;
};

inline BfOperationSettings* BfGetOperationSettings() // null when there is none
{
    return BfOperationSettings::GetInstance();
}
int BfGetViewMode(); // 0 without operation settings

// Tells the views that what the mouse does has changed, for instance because picking a grey point ended.
void NotifyToolChanged();
