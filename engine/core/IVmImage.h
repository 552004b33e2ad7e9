#pragma once

#include "VmError.h"
#include "VmRectT.h"
#include "XpColorSpace.h"

#include <cstdio>
#include <stop_token>

namespace quor_velmic {

struct Property;
struct VmDevelopmentCache;
class VmPlanar;
class VmUserParameter;

// An opened picture, whatever file it came from: its size, its samples, how its camera wants it
// developed, and the development versions stored in it. Whoever opened it deletes it, after the last
// request on it has ended. Requests change nothing in it but the cache.
class IVmImage
{
public:
    virtual ~IVmImage() = default;

    virtual int GetRotation() const = 0; // quarter turns, 0..3
    virtual void SetRotation(int rotation) = 0;
    virtual const char* GetName() const = 0; // may be null
    virtual void SetName(const char* name) = 0;

    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;
    virtual int GetPreviewWidth() const = 0;
    virtual int GetPreviewHeight() const = 0;
    virtual VmRectT<int> GetCropRect() const = 0;
    virtual VmSizeT<int> GetEighthSize() const = 0; // of the cropped picture
    virtual VmSizeT<int> GetHalfSize() const = 0;

    virtual int GetFormatVersion() const = 0;       // the format as which the picture is developed
    virtual int GetStoredFormatVersion() const = 0; // the format of the file that was read
    virtual int GetModelId() const = 0;             // -1 when there is no camera behind the picture
    virtual XpColorSpace GetColorSpace() const = 0;
    // JPEG and TIFF pictures are sRGB until this is called. Raw files ignore it and keep their own.
    virtual void SetColorSpace(XpColorSpace colorSpace) = 0;

    virtual int GetPropertyCount() const = 0;
    virtual int GetDefaultColorMode() const = 0;
    virtual bool IsColorModeAvailable(int colorMode) const = 0;
    virtual const Property* GetProperty(int colorMode) const = 0; // null when there is none

    // Reads the samples. Returns within a moment when `stop` is requested, mostly with VmErrorCancelled.
    [[nodiscard]] virtual error Load(FILE* file, const std::stop_token& stop = {}) = 0;
    virtual VmPlanar* GetSourcePlanar() = 0;
    virtual int GetMaxValue() const = 0;

    virtual int GetVersionCount() const = 0;
    virtual int GetCurrentVersion() const = 0;    // -1 for none
    virtual int SetCurrentVersion(int index) = 0; // returns the one before
    virtual VmUserParameter* GetVersion(int index) = 0;
    [[nodiscard]] virtual error AddVersion(const VmUserParameter& version) = 0;
    virtual error RemoveVersion(int index) = 0;

    // What requests have worked out about the picture, kept for the next ones.
    virtual VmDevelopmentCache& GetCache() = 0;
};

} // namespace quor_velmic
