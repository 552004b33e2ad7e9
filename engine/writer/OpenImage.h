#pragma once

#include "IVmImage.h"
#include "VmUserParameter.h"

#include <cstdint>
#include <memory>
#include <string>

namespace quor_velmic {

class IVmSaveCallback;

// The engine's way from files to images and back. Only SaveAsPnx needs the started engine. Nothing is thrown.

// Opens a picture of a VmImageType from a file that stays the caller's. The samples come with IVmImage::Load.
// The image is null unless the result is 0.
[[nodiscard]] error OpenImage(std::unique_ptr<IVmImage>& image, FILE* file, uint32_t type);

// The development version that was current when a raw file was saved, without opening the image; null when it
// has none.
std::unique_ptr<VmUserParameter> ReadCurrentVersion(FILE* file);

// Writes a raw file anew, with the versions that the image holds and previews developed from them. The source
// may be the destination; it must still hold the samples of the image. Returns a WriterResult.
[[nodiscard]] int SaveAsPnx(const std::string& destinationPath, const std::string& sourcePath,
                            const std::string& software, IVmImage* image, IVmSaveCallback* callback);

} // namespace quor_velmic
