#pragma once

#include "IVmImage.h"
#include "VmDevelopmentCache.h"
#include "VmPlanar.h"
#include "VmUserParameter.h"
#include "XpColorSpace.h"
#include "XpResult.h"

namespace quor_velmic {

// An ordinary picture, without a camera behind it: it can only be given tone curves and a shading correction.
// Its rows hold red, green and blue in turn. It always has exactly one version of its settings.
class VmPicture : public IVmImage
{
public:
    int GetRotation() const override { return m_rotation; }
    void SetRotation(int rotation) override { m_rotation = rotation; }
    const char* GetName() const override { return nullptr; }
    void SetName(const char*) override {}

    int GetWidth() const override { return m_width; }
    int GetHeight() const override { return m_height; }
    int GetPreviewWidth() const override { return 0; }
    int GetPreviewHeight() const override { return 0; }
    // All of the picture, once it is loaded.
    VmRectT<int> GetCropRect() const override { return m_cropRect; }
    VmSizeT<int> GetEighthSize() const override { return {0, 0}; }
    VmSizeT<int> GetHalfSize() const override { return {0, 0}; }

    int GetStoredFormatVersion() const override { return GetFormatVersion(); }
    int GetModelId() const override { return -1; }
    XpColorSpace GetColorSpace() const override { return m_colorSpace; }
    void SetColorSpace(XpColorSpace colorSpace) override { m_colorSpace = colorSpace; }

    int GetPropertyCount() const override { return 1; }
    int GetDefaultColorMode() const override { return 0; }
    bool IsColorModeAvailable(int) const override { return false; }
    const Property* GetProperty(int) const override { return nullptr; }

    VmPlanar* GetSourcePlanar() override { return &m_source; }
    int GetMaxValue() const override { return 0xFFFF; }

    int GetVersionCount() const override { return 1; }
    int GetCurrentVersion() const override { return 0; }
    int SetCurrentVersion(int) override { return 0; }
    VmUserParameter* GetVersion(int) override { return &m_parameter; }
    error AddVersion(const VmUserParameter& version) override;
    error RemoveVersion(int) override { return VmErrorNone; }

    VmDevelopmentCache& GetCache() override { return m_cache; }

protected:
    // The engine's error code for a codec's result.
    static error ErrorOf(XpResult result);
    // Sets the size and allocates the plane.
    error Create(int width, int height);
    // Exchanges left and right. Pictures that are stored mirrored are put right while they are loaded, so
    // that everybody else only has to know about quarter turns.
    void Mirror();

    int m_rotation = 0;
    int m_width = 0;
    int m_height = 0;
    XpColorSpace m_colorSpace = XpColorSpaceSrgb;
    VmPlanar m_source;

private:
    VmRectT<int> m_cropRect{0, 0, 0, 0};
    VmUserParameter m_parameter;
    VmDevelopmentCache m_cache;
};

} // namespace quor_velmic
