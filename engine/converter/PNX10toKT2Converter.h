#pragma once

#include "FirstGenerationReader.h"
#include "KTDevParam.h"
#include "RawPlaneDecoder.h"
#include "WriterResult.h"

#include <cstdint>
#include <cstdio>
#include <functional>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

namespace quor_velmic {

// Turns a first-generation raw file into a KT2 container of fixed layout. One object converts one file, on
// one thread.
class PNX10toKT2Converter
{
public:
    PNX10toKT2Converter() = default;
    PNX10toKT2Converter(const PNX10toKT2Converter&) = delete;
    PNX10toKT2Converter& operator=(const PNX10toKT2Converter&) = delete;
    ~PNX10toKT2Converter();

    // The source may be at any position, and stays open. The destination is created or truncated, but only
    // after all of the source except its raw data was read. After a failure the caller deletes it.
    [[nodiscard]] WriterResult Convert(FILE* source, const char* destination);

    // The steps of Convert, each in its turn, for callers that do something in between. A result other than
    // WriterDone ends the conversion.
    [[nodiscard]] WriterResult Read0thIFDTag(FILE* source);
    [[nodiscard]] WriterResult ReadScreennail();
    // Reads the maker note, too.
    [[nodiscard]] WriterResult ReadExifIFDTag();
    // The camera's settings for the picture.
    [[nodiscard]] WriterResult ReadTOMakerNote();
    [[nodiscard]] WriterResult Read1stTiffIFDTag();
    [[nodiscard]] WriterResult ReadThumbnail();
    [[nodiscard]] WriterResult OpenDestination(const char* path);
    // The previews, and the IFDs that other programs know, except for that of the raw plane.
    [[nodiscard]] WriterResult WriteStandardIfds();
    // Everything else that stands before the raw plane.
    [[nodiscard]] WriterResult WriteDevelopmentSettings();
    [[nodiscard]] WriterResult rawConvert(const std::function<void()>& columnPairDecoded = {});
    // Writes the samples with their high bytes first: swaps the bytes in `plane`, and leaves them so.
    [[nodiscard]] WriterResult WriteRawPlane(std::span<uint16_t> plane);
    [[nodiscard]] WriterResult CloseDestination();

    // Known after WriteDevelopmentSettings.
    const VarGCNrParam& NoiseReduction() const { return m_settings.noiseReduction; }
    // Filled by rawConvert.
    std::span<uint16_t> RawPlane() { return {m_plane.get(), planeSamples}; }
    // Whether the file ends before its picture does. Such a file is converted all the same.
    bool IsCutOff() const { return m_isCutOff; }

private:
    [[nodiscard]] WriterResult Write(std::initializer_list<std::span<const uint8_t>> blocks);

    FirstGenerationReader m_reader;
    FirstGenerationIfd m_ifd0;
    FirstGenerationIfd m_exif;
    FirstGenerationIfd m_makerNote;
    FirstGenerationIfd m_ifd1;
    QLBImageParam m_sourceSettings;
    std::vector<uint8_t> m_screennail;
    std::vector<uint8_t> m_thumbnail;
    KTDevSettings m_settings;
    std::unique_ptr<uint16_t[]> m_plane;
    bool m_isCutOff = false;
    FILE* m_destination = nullptr;
};

} // namespace quor_velmic
