#pragma once

#include "TIFFTagParser.h"
#include "VmError.h"

#include <memory>

namespace quor_velmic {

struct Property;
class VmPNX;
class VmUserParameter;

// Reads everything but the samples from a camera raw file, which the caller has opened and will close.
class PNXParser
{
public:
    explicit PNXParser(FILE* file);

    // Fills a new image. After an error the image is incomplete and must be thrown away.
    [[nodiscard]] error Parse(VmPNX& image);

    // The development version that was current when the file was saved; null when it has none.
    std::unique_ptr<VmUserParameter> ReadCurrentVersion();

private:
    [[nodiscard]] error ParseContainer(VmPNX& image);
    bool OpenDirectories();
    int GetStoredFormatVersion() const;
    void ReadSensor(VmPNX& image) const;
    std::array<int32_t, 4> ReadPattern(int modelId) const;
    [[nodiscard]] error ReadProperties(TIFFTagParser::TIFF& file, const TIFFTagParser::TIFFIFD& main,
                                       VmPNX& image) const;
    Property ReadSharedProperty(const TIFFTagParser::TIFFIFD& main, const VmPNX& image) const;
    void ReadBaseProperty(const TIFFTagParser::TIFFIFD& main, const Property& shared, VmPNX& image) const;
    [[nodiscard]] error ReadStyle(const TIFFTagParser::TIFFIFD& main, const TIFFTagParser::TIFFIFD& mode,
                                  const Property& shared, VmPNX& image) const;
    int GetWhiteBalance() const; // the camera's setting, 0 for automatic
    std::string GetCameraModel() const;
    void ReadVersions(VmPNX& image);
    VmUserParameter ReadCameraSettings(const VmPNX& image) const;

    TIFFTagParser::TIFFSourceAccessorFILE m_file;
    TIFFTagParser::TIFF m_tiff;
    TIFFTagParser::TIFFIFD m_header;
    TIFFTagParser::TIFFIFD m_raw;
    TIFFTagParser::TIFFIFD m_exif;
    TIFFTagParser::TIFFIFD m_makerNote;
    TIFFTagParser::TIFFIFD m_information;
};

} // namespace quor_velmic
