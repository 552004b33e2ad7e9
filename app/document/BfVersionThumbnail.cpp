#include "BfVersionThumbnail.h"

#include "BfDocument.h"
#include "BfNotificationManager.h"
#include "VmRenderRequest.h"

using namespace quor_velmic;

void BfVersionThumbnail::Start(IVmImage& image)
{
    const auto parameters = m_version->GetParameters()->Clone();
    VmRenderRequest request;
    request.image = &image;
    request.parameter = parameters->GetUserParameter();
    request.callback = this;
    request.requestWord = VmImageTypePNX | VmRenderModeRough;
    (void)m_request.Start(request);
}

void BfVersionThumbnail::OnCompleteRendering(VmHandle, uint32_t, const VmPlanarSet* planes,
                                             const VmRectT<int>* rectInSet, const VmRectT<int>* rectInImage)
{
    const BfEngineCall call;
    const auto current = BfDocument::GetCurrent();
    if (current && current.get() != &m_document)
        return;
    m_look->MakeThumbnail(planes, *rectInSet, *rectInImage);
    BfPostEvent(current, BF_NOTIFY_VERSION_THUMBNAIL_UPDATED);
}
