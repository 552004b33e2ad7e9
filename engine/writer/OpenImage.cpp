#include "OpenImage.h"

#include "CPNXWriter.h"
#include "PNXParser.h"
#include "VmJPEG.h"
#include "VmPNX.h"
#include "VmRenderRequest.h"
#include "VmTIFF.h"

namespace quor_velmic {
namespace {

// Fails after a read error, since the parser takes what it couldn't read for missing, even all versions.
error OpenPNX(std::unique_ptr<IVmImage>& image, FILE* file)
{
    auto raw = std::make_unique<VmPNX>();
    const error code = PNXParser(file).Parse(*raw);
    if (ferror(file))
        return VmErrorUnreadable;
    if (code != VmErrorNone)
        return code;
    image = std::move(raw);
    return VmErrorNone;
}

error OpenTIFF(std::unique_ptr<IVmImage>& image, FILE* file)
{
    auto picture = std::make_unique<VmTIFF>();
    if (const error code = picture->Open(file))
        return code;
    image = std::move(picture);
    return VmErrorNone;
}

} // namespace

error OpenImage(std::unique_ptr<IVmImage>& image, FILE* file, uint32_t type)
{
    image.reset();
    if (!file)
        return VmErrorInvalid;
    try {
        switch (type & 0xFF00) {
        case VmImageTypePNX:
            return OpenPNX(image, file);
        case VmImageTypeJPEG:
            image = std::make_unique<VmJPEG>();
            return VmErrorNone;
        case VmImageTypeTIFF:
            return OpenTIFF(image, file);
        default:
            return VmErrorUnsupported;
        }
    } catch (...) {
        image.reset();
        return VmErrorNoMemory;
    }
}

std::unique_ptr<VmUserParameter> ReadCurrentVersion(FILE* file)
{
    try {
        return file ? PNXParser(file).ReadCurrentVersion() : nullptr;
    } catch (...) {
        return nullptr;
    }
}

int SaveAsPnx(const std::string& destinationPath, const std::string& sourcePath, const std::string& software,
              IVmImage* image, IVmSaveCallback* callback)
{
    return PNXWriter::CPNXWriter().Save(destinationPath, sourcePath, software, dynamic_cast<VmPNX*>(image),
                                        callback);
}

} // namespace quor_velmic
