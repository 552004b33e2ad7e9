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

// Builds all of a new raw file that lies before its samples: directories with mostly fixed places, made from
// those of the old file and from the opened image, and room for the two previews. What the owner has written
// into the old file stays; values too long for the header go to an appendix at the file's end.
class CHeaderBuilder
{
public:
    // False when the file lacks what every raw file has, or its samples don't have the size of the image's.
    [[nodiscard]] bool ReadSource(TIFFTagParser::ITIFFSourceAccessor& source,
                                  const quor_velmic::VmPNX& image);
    // For a source that is the conversion of a first-generation file: takes over from `original` what the
    // conversion leaves out.
    void AddFromOriginal(TIFFTagParser::ITIFFSourceAccessor& original);
    // Makes the header for an image that has a current version. Returns false when the image can't be
    // described, or when something is too long for its place.
    [[nodiscard]] bool Build(quor_velmic::VmPNX& image, const std::string& software);

    // Places the appendix behind all else in the file, which ends at `place`. To be called before the header
    // is written, because that refers to the appendix. Returns false when the file gets too long.
    [[nodiscard]] bool PlaceAppendix(uint64_t place);

    // In the file, the samples follow the header, and the directory of the versions follows these.
    std::span<uint8_t> GetHeader() { return m_header; }
    // Mostly empty.
    std::span<const uint8_t> GetAppendix() const { return m_appendix; }
    // The room for the previews, which the caller fills.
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
    // Sorts the entries by tag. Values that the section has no room for go elsewhere in the header, or to the
    // appendix.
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
    std::vector<size_t> m_appendixFields; // positions of the header's fields that point into the appendix
    bool m_fits = true;
};

} // namespace PNXWriter
