#include "PNX10toKT2Converter.h"

#include "KeyStream.h"

#include <bit>
#include <new>
#include <utility>

namespace quor_velmic {

namespace {

// Every block of the container has its place; they are written in this order.
constexpr uint32_t exifOffset = 404;
constexpr uint32_t makerNoteOffset = 858;
constexpr uint32_t interoperabilityOffset = 1217;
constexpr uint32_t ifd1Offset = 1247;
constexpr uint32_t previewsOffset = 1469;
constexpr uint32_t developingInformationOffset = 230734;
constexpr uint32_t settingsOffset = 230812;
constexpr uint32_t modeDependentOffset = 234704;
constexpr uint32_t applicationOffset = 237284;
constexpr uint32_t rawIfdOffset = 254672;
constexpr uint32_t rawPlaneOffset = 254944;

constexpr uint32_t tiffHeaderSize = 8;
constexpr uint32_t previewsSize = developingInformationOffset - previewsOffset;

// Stored in every file beside the settings that it enciphers.
constexpr uint32_t settingsKey = 0x4B543221;

using LongValue = FirstGenerationReader::LongValue;

constexpr LongValue ifd0Values[] = {{270, 32, 271}, {271, 16, 272}, {272, 16, 282},
                                    {282, 8},       {283, 8},       {306, 20}};
constexpr LongValue ifd1Values[] = {{271, 16, 272}, {272, 16, 282}, {282, 8}, {283, 8}, {306, 20}};
constexpr LongValue exifValues[] = {{0x829A, 8}, {0x829D, 8}, {0x9003, 20}, {0x9004, 20},
                                    {0x9102, 8}, {0x9204, 8}, {0x9205, 8},  {0x920A, 8}};

// The maker note begins with a text of its own.
constexpr uint32_t makerNoteHeaderSize = 12;

// An entry with the source's value in the size that the container has for it.
IfdEntry Copy(const FirstGenerationIfd& source, uint16_t tag, TiffType type, uint32_t count = 1)
{
    const uint32_t value = source.Value(tag);
    switch (type) {
    case TIFF_SHORT:
        return Number(tag, type, static_cast<uint32_t>(static_cast<int16_t>(value)), count);
    case TIFF_LONG:
        return Number(tag, type, value, count);
    case TIFF_UNDEFINED:
        return Number(tag, type, count == 1 ? value & 0xFF : value, count);
    default:
        IfdEntry entry{tag, type, count, source.Bytes(tag)};
        entry.value.resize(type == TIFF_ASCII ? count : 8);
        return entry;
    }
}

std::vector<uint8_t> MainIfd(const FirstGenerationIfd& source, size_t screennailLength)
{
    constexpr uint8_t header[tiffHeaderSize] = {'I', 'I', 42, 0, tiffHeaderSize, 0, 0, 0};
    std::vector<uint8_t> block = IfdBlock(tiffHeaderSize, ifd1Offset,
                                          {
                                              Number(254, TIFF_LONG, 1),
                                              Copy(source, 259, TIFF_SHORT),
                                              Copy(source, 270, TIFF_ASCII, 28),
                                              Copy(source, 271, TIFF_ASCII, 24),
                                              Copy(source, 272, TIFF_ASCII, 24),
                                              Copy(source, 274, TIFF_SHORT),
                                              Copy(source, 282, TIFF_RATIONAL),
                                              Copy(source, 283, TIFF_RATIONAL),
                                              Copy(source, 296, TIFF_SHORT),
                                              Copy(source, 306, TIFF_ASCII, 20),
                                              Number(330, TIFF_LONG, rawIfdOffset),
                                              Number(513, TIFF_LONG, previewsOffset),
                                              Number(514, TIFF_LONG, static_cast<uint32_t>(screennailLength)),
                                              Number(34665, TIFF_LONG, exifOffset),
                                              Number(50740, TIFF_BYTE, developingInformationOffset, 4),
                                          });
    block.insert(block.begin(), std::begin(header), std::end(header));
    block.resize(exifOffset);
    return block;
}

std::vector<uint8_t> ExifIfd(const FirstGenerationIfd& source)
{
    return IfdBlock(exifOffset, 0,
                    {
                        Copy(source, 0x829A, TIFF_RATIONAL),
                        Copy(source, 0x829D, TIFF_RATIONAL),
                        Copy(source, 0x8822, TIFF_SHORT),
                        Copy(source, 0x8827, TIFF_SHORT),
                        Copy(source, 0x9000, TIFF_UNDEFINED, 4),
                        Copy(source, 0x9003, TIFF_ASCII, 20),
                        Copy(source, 0x9004, TIFF_ASCII, 20),
                        Copy(source, 0x9101, TIFF_UNDEFINED, 4),
                        Copy(source, 0x9102, TIFF_RATIONAL),
                        Copy(source, 0x9204, TIFF_SRATIONAL),
                        Copy(source, 0x9205, TIFF_RATIONAL),
                        Copy(source, 0x9207, TIFF_SHORT),
                        Copy(source, 0x9208, TIFF_SHORT),
                        Copy(source, 0x9209, TIFF_SHORT),
                        Copy(source, 0x920A, TIFF_RATIONAL),
                        // This is not the length of the maker note, but readers go by its IFD.
                        Number(0x927C, TIFF_UNDEFINED, makerNoteOffset, 258),
                        Copy(source, 0xA000, TIFF_UNDEFINED, 4),
                        Copy(source, 0xA001, TIFF_SHORT),
                        Number(0xA002, TIFF_LONG, 640),
                        Number(0xA003, TIFF_LONG, 480),
                        Number(0xA005, TIFF_LONG, interoperabilityOffset),
                        Copy(source, 0xA300, TIFF_UNDEFINED),
                        Copy(source, 0xA301, TIFF_UNDEFINED),
                        Copy(source, 0xA401, TIFF_SHORT),
                        Copy(source, 0xA402, TIFF_SHORT),
                        Copy(source, 0xA403, TIFF_SHORT),
                        Copy(source, 0xA406, TIFF_SHORT),
                        Copy(source, 0xA408, TIFF_SHORT),
                        Copy(source, 0xA409, TIFF_SHORT),
                        Copy(source, 0xA40A, TIFF_SHORT),
                    });
}

std::vector<uint8_t> MakerNoteIfd(const FirstGenerationIfd& source)
{
    const uint32_t lens = source.Value(0xB029);
    return IfdBlock(
        makerNoteOffset, 0,
        {
            Number(0x2000, TIFF_UNDEFINED, static_cast<uint32_t>(static_cast<int8_t>(source.Value(0x2000)))),
            Number(0xB000, TIFF_BYTE, 2, 4),
            Number(0xB001, TIFF_SHORT, 256),
            {0xB020, TIFF_ASCII, 9, {'N', 'o', 'n', 'e', 0, 0, 0, 0, 0}},
            Copy(source, 0xB021, TIFF_LONG),
            Copy(source, 0xB022, TIFF_LONG),
            Copy(source, 0xB023, TIFF_LONG),
            Copy(source, 0xB024, TIFF_LONG),
            Copy(source, 0xB025, TIFF_LONG),
            Copy(source, 0xB026, TIFF_LONG),
            Copy(source, 0xB027, TIFF_LONG),
            // The source has a position in its own file here.
            Number(0xB028, TIFF_LONG, 0),
            Number(0xB029, TIFF_LONG, lens <= 19 ? lens : 0),
            Number(0xB040, TIFF_SHORT, 0),
            Number(0xB041, TIFF_SHORT, 0),
            Number(0xB042, TIFF_SHORT, 2),
            Number(0xB043, TIFF_SHORT, 1),
            Number(0xB044, TIFF_SHORT, 1),
            Number(0xB045, TIFF_SHORT, 0),
            Number(0xB046, TIFF_SHORT, 0),
            Number(0xB047, TIFF_SHORT, 1),
            Number(0xB048, TIFF_SSHORT, 0),
            Number(0xB049, TIFF_SHORT, 0),
            Number(0xB04A, TIFF_SHORT, 0),
            Number(0xB04B, TIFF_SHORT, 0),
            {0xB04C, TIFF_RATIONAL, 1, {0, 0, 0, 0, 0x23, 0xB0, 0x04, 0}},
            Number(0xB04D, TIFF_SHORT, 0),
            Number(0xB04E, TIFF_SHORT, 1),
        });
}

std::vector<uint8_t> InteroperabilityIfd()
{
    return IfdBlock(interoperabilityOffset, 0,
                    {
                        {1, TIFF_ASCII, 4, {'R', '9', '8', 0}},
                        {2, TIFF_UNDEFINED, 4, {'0', '1', '0', '0'}},
                    });
}

std::vector<uint8_t> ThumbnailIfd(const FirstGenerationIfd& source, size_t screennailLength,
                                  size_t thumbnailLength)
{
    return IfdBlock(ifd1Offset, 0,
                    {
                        Copy(source, 254, TIFF_LONG),
                        Copy(source, 259, TIFF_SHORT),
                        Copy(source, 271, TIFF_ASCII, 24),
                        Copy(source, 272, TIFF_ASCII, 24),
                        Copy(source, 274, TIFF_SHORT),
                        Copy(source, 282, TIFF_RATIONAL),
                        Copy(source, 283, TIFF_RATIONAL),
                        Copy(source, 296, TIFF_SHORT),
                        Copy(source, 306, TIFF_ASCII, 20),
                        Number(513, TIFF_LONG, static_cast<uint32_t>(previewsOffset + screennailLength)),
                        Number(514, TIFF_LONG, static_cast<uint32_t>(thumbnailLength)),
                    });
}

std::vector<uint8_t> DevelopingInformationIfd()
{
    return IfdBlock(developingInformationOffset, 0,
                    {
                        Number(0x7200, TIFF_LONG, settingsOffset),
                        Number(0x7201, TIFF_LONG, applicationOffset - settingsOffset),
                        Number(0x7220, TIFF_SHORT, 1),
                        Number(0x7221, TIFF_UNDEFINED, settingsKey, 4),
                        Number(0x7240, TIFF_LONG, applicationOffset),
                        Number(0x7241, TIFF_LONG, 0),
                    });
}

std::vector<uint8_t> EncipheredSettings(const KTDevSettings& settings)
{
    std::vector<uint8_t> block = IfdBlock(settingsOffset, 0, settings.main.entries);
    const std::vector<uint8_t> modeDependent =
        IfdBlock(modeDependentOffset, 0, settings.modeDependent.entries);
    block.insert(block.end(), modeDependent.begin(), modeDependent.end());
    KeyStreamState state;
    KeyStreamInit(state, settingsKey);
    KeyStreamXor(state, block.data(), block.data() + block.size());
    return block;
}

std::vector<uint8_t> RawIfd(const FirstGenerationIfd& source)
{
    std::vector<uint8_t> block = IfdBlock(rawIfdOffset, 0,
                                          {
                                              Number(254, TIFF_LONG, 0),
                                              Number(256, TIFF_LONG, planeWidth),
                                              Number(257, TIFF_LONG, planeHeight),
                                              Number(258, TIFF_SHORT, 14),
                                              Number(259, TIFF_SHORT, 1),
                                              Number(262, TIFF_SHORT, 32803),
                                              Copy(source, 274, TIFF_SHORT),
                                              Number(277, TIFF_SHORT, 1),
                                              Number(284, TIFF_SHORT, 1),
                                              Number(296, TIFF_SHORT, 2),
                                              {282, TIFF_RATIONAL, 1, {72, 0, 0, 0, 1, 0, 0, 0}},
                                              {283, TIFF_RATIONAL, 1, {72, 0, 0, 0, 1, 0, 0, 0}},
                                              Number(33421, TIFF_SHORT, 2 << 16 | 2, 2),
                                              // Green, red; blue, green.
                                              {33422, TIFF_BYTE, 4, {1, 0, 2, 1}},
                                              Number(0x7000, TIFF_SHORT, 0),
                                              Number(0x7001, TIFF_SHORT, 0),
                                              Number(273, TIFF_LONG, rawPlaneOffset),
                                              Number(278, TIFF_LONG, planeHeight),
                                              Number(279, TIFF_LONG, planeSamples * sizeof(uint16_t)),
                                          });
    block.resize(rawPlaneOffset - rawIfdOffset);
    return block;
}

} // namespace

PNX10toKT2Converter::~PNX10toKT2Converter()
{
    if (m_destination != nullptr)
        fclose(m_destination);
}

WriterResult PNX10toKT2Converter::Convert(FILE* source, const char* destination)
{
    if (source == nullptr || destination == nullptr)
        return WriterFailed;
    const std::function<WriterResult()> steps[] = {
        [&] { return Read0thIFDTag(source); },
        [&] { return ReadScreennail(); },
        [&] { return ReadExifIFDTag(); },
        [&] { return ReadTOMakerNote(); },
        [&] { return Read1stTiffIFDTag(); },
        [&] { return ReadThumbnail(); },
        [&] { return OpenDestination(destination); },
        [&] { return WriteStandardIfds(); },
        [&] { return WriteDevelopmentSettings(); },
        [&] { return rawConvert(); },
        [&] { return WriteRawPlane(RawPlane()); },
        [&] { return CloseDestination(); },
    };
    try {
        for (const auto& step : steps) {
            const WriterResult result = step();
            if (result != WriterDone)
                return result;
        }
        return WriterDone;
    } catch (const std::bad_alloc&) {
        return WriterNoMemory;
    }
}

WriterResult PNX10toKT2Converter::Read0thIFDTag(FILE* source)
{
    m_reader = FirstGenerationReader(source);
    return m_reader.ReadFirstIfd(ifd0Values, m_ifd0);
}

// The container has a fixed place for both previews together. If there is no room, the thumbnail is left out,
// or both when the screennail alone is too large: the picture itself matters more.
WriterResult PNX10toKT2Converter::ReadScreennail()
{
    const uint32_t length = m_ifd0.Value(514);
    m_screennail.resize(length <= previewsSize ? length : 0);
    return m_reader.ReadPreview(m_ifd0.Value(513), m_screennail);
}

WriterResult PNX10toKT2Converter::ReadThumbnail()
{
    const uint32_t length = m_ifd1.Value(514);
    m_thumbnail.resize(uint64_t{m_ifd0.Value(514)} + length <= previewsSize ? length : 0);
    return m_reader.ReadPreview(m_ifd1.Value(513), m_thumbnail);
}

WriterResult PNX10toKT2Converter::ReadExifIFDTag()
{
    const WriterResult result = m_reader.ReadIfd(m_ifd0.Value(34665), exifValues, m_exif);
    if (result != WriterDone)
        return result;
    return m_reader.ReadIfd(uint64_t{m_exif.Value(0x927C)} + makerNoteHeaderSize, {}, m_makerNote);
}

WriterResult PNX10toKT2Converter::ReadTOMakerNote()
{
    return m_reader.ReadTOMakerNote(m_ifd0.Value(50740), m_sourceSettings);
}

WriterResult PNX10toKT2Converter::Read1stTiffIFDTag()
{
    // A file without thumbnail is no reason to refuse the picture.
    return m_ifd0.next == 0 ? WriterDone : m_reader.ReadIfd(m_ifd0.next, ifd1Values, m_ifd1);
}

WriterResult PNX10toKT2Converter::OpenDestination(const char* path)
{
    m_destination = fopen(path, "wb");
    return m_destination != nullptr ? WriterDone : WriterNotWritten;
}

WriterResult PNX10toKT2Converter::Write(std::initializer_list<std::span<const uint8_t>> blocks)
{
    for (const std::span<const uint8_t> block : blocks)
        if (!block.empty() && fwrite(block.data(), 1, block.size(), m_destination) != block.size())
            return WriterNotWritten;
    return WriterDone;
}

WriterResult PNX10toKT2Converter::WriteStandardIfds()
{
    return Write({
        MainIfd(m_ifd0, m_screennail.size()),
        ExifIfd(m_exif),
        MakerNoteIfd(m_makerNote),
        InteroperabilityIfd(),
        ThumbnailIfd(m_ifd1, m_screennail.size(), m_thumbnail.size()),
        m_screennail,
        m_thumbnail,
        std::vector<uint8_t>(previewsSize - m_screennail.size() - m_thumbnail.size()),
    });
}

WriterResult PNX10toKT2Converter::WriteDevelopmentSettings()
{
    m_settings = DefaultKTDevSettings(modeDependentOffset);
    ImageParamConvert(m_sourceSettings, m_settings);
    return Write({
        DevelopingInformationIfd(),
        EncipheredSettings(m_settings),
        std::vector<uint8_t>(rawIfdOffset - applicationOffset),
        RawIfd(m_ifd0),
    });
}

WriterResult PNX10toKT2Converter::rawConvert(const std::function<void()>& columnPairDecoded)
{
    RawStream stream;
    const WriterResult result = m_reader.ReadRawStream(m_ifd0.Value(330), stream);
    if (result != WriterDone)
        return result;
    m_plane = std::make_unique_for_overwrite<uint16_t[]>(planeSamples);
    m_isCutOff = !Huffman2BayerRaw({stream.bytes.get(), stream.length}, RawPlane(), columnPairDecoded);
    return WriterDone;
}

WriterResult PNX10toKT2Converter::WriteRawPlane(std::span<uint16_t> plane)
{
    if constexpr (std::endian::native == std::endian::little)
        for (uint16_t& sample : plane)
            sample = static_cast<uint16_t>(sample << 8 | sample >> 8);
    return Write({{reinterpret_cast<const uint8_t*>(plane.data()), plane.size_bytes()}});
}

WriterResult PNX10toKT2Converter::CloseDestination()
{
    return fclose(std::exchange(m_destination, nullptr)) == 0 ? WriterDone : WriterNotWritten;
}

} // namespace quor_velmic
