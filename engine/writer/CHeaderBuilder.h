#pragma once

#include "IfdBlock.h"
#include "SourceTags.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace quor_velmic {
class IVmImage;
class VmPNX;
} // namespace quor_velmic

namespace PNXWriter {

// Builds all of a new raw file that lies before its samples: directories with fixed places, made from those
// of the old file and from the opened image, and room for the two previews. What the owner has written into
// the old file stays, byte for byte; values that are too long for the header follow at the file's end.
class CHeaderBuilder
{
public:
    // False when the file lacks what every raw file has, or does not hold the samples of the image.
    [[nodiscard]] bool ReadSource(TIFFTagParser::ITIFFSourceAccessor& source,
                                  const quor_velmic::VmPNX& image);
    // For a file that was converted to be read: takes over what the conversion leaves out.
    void AddFromOriginal(TIFFTagParser::ITIFFSourceAccessor& original);
    // The image has a current version. False when the image can't be described, or when something is too long
    // for its place.
    [[nodiscard]] bool Build(quor_velmic::VmPNX& image, const std::string& software);

    // Where all else in the file ends. Before the header is written; false when the file gets too long.
    [[nodiscard]] bool PlaceAppendix(uint64_t place);

    // The samples follow, and the directory of the versions follows these.
    std::span<uint8_t> GetHeader() { return m_header; }
    // The end of the file; mostly empty.
    std::span<const uint8_t> GetAppendix() const { return m_appendix; }
    // Where the previews belong: empty so far.
    std::span<uint8_t> GetPreviewArea() { return Area(Preview); }
    std::span<uint8_t> GetThumbnailArea() { return Area(Thumbnail); }

    // Where the samples and the directory of the versions lie in the old file; 0 when it has no versions.
    uint32_t GetSourceRawOffset() const { return m_sourceRawOffset; }
    uint32_t GetSourceVersions() const;
    uint32_t GetRawLength() const { return m_rawLength; }

private:
    // In the order of the file.
    enum Section
    {
        MainIfd,
        ExifIfd,
        MakerNote,
        GpsIfd,
        InteroperabilityIfd,
        ThumbnailIfd,
        Thumbnail,
        DevelopingInformation,
        PrivateIfd,
        DevelopingData,
        CurrentVersion,
        RawIfd,
        Preview,
        RawData,
        SectionCount,
    };

    void PlaceSections();
    std::span<uint8_t> Area(Section section);
    void Put(Section section, std::span<const uint8_t> bytes);
    void PutIfd(Section section, std::vector<quor_velmic::IfdEntry> entries, uint32_t next = 0);
    // In the order of the tags. Values that the section has no room for go elsewhere.
    void PutOpenIfd(Section section, std::vector<quor_velmic::IfdEntry> entries, uint32_t next = 0);

    void PutMainIfd(const quor_velmic::IVmImage& image, const std::string& software);
    void PutExifIfd(const quor_velmic::IVmImage& image);
    void PutMakerNote(const quor_velmic::IVmImage& image);
    void PutGpsIfd();
    void PutThumbnailIfd(const quor_velmic::IVmImage& image);
    void PutDevelopingInformation();
    void PutPrivateIfd(const quor_velmic::VmPNX& image);
    void PutRawIfd(const quor_velmic::VmPNX& image);

    SourceTags m_source;
    int m_formatVersion = 0; // of the new file
    int32_t m_width = 0;     // of the sensor's plane
    int32_t m_height = 0;
    uint32_t m_sourceRawOffset = 0;
    uint32_t m_rawLength = 0;
    std::array<uint32_t, SectionCount> m_places{};
    std::vector<uint8_t> m_header;
    uint32_t m_sparePlace = 0; // from here to the thumbnail, the header is free
    std::vector<uint8_t> m_appendix;
    std::vector<size_t> m_appendixFields; // fields of the header that name places in it
    bool m_fits = true;
};

} // namespace PNXWriter
