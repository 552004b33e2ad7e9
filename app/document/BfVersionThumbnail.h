#pragma once

#include "BfEngineRequest.h"
#include "BfVersionData.h"
#include "IVmRendererCallback.h"

class BfDocument;

// The development of a small picture of one version, until the document gives it up.
class BfVersionThumbnail : private quor_velmic::IVmRendererCallback
{
public:
    BfVersionThumbnail(const BfDocument& document, XpSharedPtr<BfVersionData> version)
        : m_document(document), m_version(std::move(version))
    {
    }

    // A failure isn't reported: the version then just gets no new thumbnail.
    void Start(quor_velmic::IVmImage& image);
    const XpSharedPtr<BfVersionLook>& GetLook() const { return m_look; }

private:
    void OnCompleteRendering(quor_velmic::VmHandle handle, uint32_t mode,
                             const quor_velmic::VmPlanarSet* planes,
                             const quor_velmic::VmRectT<int>* rectInSet,
                             const quor_velmic::VmRectT<int>* rectInImage) override;
    void OnProgressRendering(quor_velmic::VmHandle, uint32_t, double) override {}
    void OnErrorRendering(quor_velmic::VmHandle, uint32_t, quor_velmic::error) override {}

    const BfDocument& m_document;
    const XpSharedPtr<BfVersionData> m_version;
    const XpSharedPtr<BfVersionLook> m_look = m_version->GetLook(); // of its present settings
    BfEngineRequest m_request;
};
