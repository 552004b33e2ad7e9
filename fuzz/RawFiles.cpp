// Opens, develops and saves raw files whose bytes, those of the enciphered block too, are changed as the
// input says: the first byte chooses a file and, from 128 on, a save; the next two are its length, and then
// every six bytes are a place and the four bytes to put there.

#include "KeyStream.h"
#include "MemoryFile.h"
#include "OpenImage.h"
#include "RawFile.h"
#include "ScratchFolder.h"
#include "TIFFTagParser.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr uint32_t fileKey = 0x1A2B3C4D;

struct PlainFile
{
    std::vector<uint8_t> bytes;
    size_t blockStart;
    size_t blockEnd;

    static void Cipher(std::vector<uint8_t>& bytes, size_t start, size_t end)
    {
        end = std::min(end, bytes.size() / 4 * 4);
        if (start >= end)
            return;
        KeyStreamState state;
        KeyStreamInit(state, fileKey);
        KeyStreamXor(state, bytes.data() + start, bytes.data() + end);
    }
};

PlainFile MakePlain(int formatVersion, int modelId, int packing, bool bigEndian)
{
    RawFileOptions options;
    options.width = 32;
    options.height = 16;
    options.formatVersion = formatVersion;
    options.modelId = modelId;
    options.packing = packing;
    options.bigEndian = bigEndian;
    options.key = fileKey;
    RawFile raw(options);
    raw.header.SetText(305, "ZOR-3 v1.01");
    raw.exif.Set(0x9209, TagType::Short, {1});
    raw.AddStyle("Sepia");
    raw.AddWhiteBalancePresets();
    raw.AddRangeAdjustment(RangeAdjustment::Automatic);
    raw.AddLens({});
    for (int i = 0; i < 2; ++i) {
        TagSet& version = raw.AddVersion("Version", "2011:02:03 09:05:07");
        version.Set(0x9000, TagType::Short, {0, 100, 511});
        version.Set(0x9004, TagType::Short, {0, 300, 511});
    }
    raw.MakeRewritable();
    raw.makerNote.Set(0xB02C, TagType::Long, {24, 32}); // small previews make for quick saves
    PlainFile file{raw.Bytes(), 0, 0};

    TIFFTagParser::TIFFSourceAccessorMemory source(file.bytes);
    TIFFTagParser::TIFF tiff(source);
    const auto information = tiff.OpenIFD(tiff.OpenFirstIFD().GetOffset(50740));
    file.blockStart = information.GetLong(0x7200);
    file.blockEnd = file.blockStart + information.GetLong(0x7201);
    PlainFile::Cipher(file.bytes, file.blockStart, file.blockEnd);
    return file;
}

// Develops the picture with every stage that the file allows.
void Develop(quor_velmic::IVmImage& image)
{
    using namespace quor_velmic;
    static const int started = InitializeEngine(1);
    VmUserParameter settings;
    if (image.GetVersionCount() > 0)
        settings = *image.GetVersion(0);
    settings.enableNR = 1;
    settings.nrGain = 30;
    settings.enableKVD = settings.enableKVD == 0 ? 1 : settings.enableKVD;
    settings.DistortionCorrection = 1;
    VmRenderRequest request;
    request.image = &image;
    request.parameter = &settings;
    for (const auto mode : {VmRenderModeRough, VmRenderModeHalf, VmRenderModeFull}) {
        request.requestWord = VmImageTypePNX | mode;
        VmHandle handle = 0;
        if (started == 0 && StartRendering(&request, &handle) == VmErrorNone)
            WaitRendering(handle);
    }
}

void Save(quor_velmic::IVmImage& image, const std::vector<uint8_t>& bytes)
{
    static const ScratchFolder folder;
    const XpString source =
        folder.Write("a.pnx", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    (void)quor_velmic::SaveAsPnx((folder / "b.pnx").c_str(), source.c_str(), "Luvara", &image, nullptr);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size)
{
    static const std::array files{
        MakePlain(0x3230, 320, 0, false), MakePlain(0x3210, 295, 1, true), MakePlain(0x3200, 260, 2, false),
        MakePlain(0x2100, 2, 0, false),   MakePlain(0x2100, 256, 0, true), MakePlain(0x3230, 259, 1, false),
    };
    if (size < 3)
        return 0;
    const bool isSaved = input[0] >= 128;
    const PlainFile& plain = files[input[0] % 128 % files.size()];
    std::vector<uint8_t> bytes = plain.bytes;
    for (size_t i = 3; i + 6 <= size; i += 6) {
        const size_t place = input[i] | input[i + 1] << 8;
        if (place + 4 <= bytes.size())
            std::memcpy(&bytes[place], &input[i + 2], 4);
    }
    const size_t cut = input[1] | input[2] << 8;
    if (cut < bytes.size() && cut > 0)
        bytes.resize(cut);
    PlainFile::Cipher(bytes, plain.blockStart, plain.blockEnd);

    const MemoryFile file(bytes);
    std::unique_ptr<quor_velmic::IVmImage> image;
    if (quor_velmic::OpenImage(image, file.Get(), 0x1000) == 0 && image->Load(file.Get()) == 0) {
        Develop(*image);
        if (isSaved)
            Save(*image, bytes);
    }
    quor_velmic::ReadCurrentVersion(file.Get());
    return 0;
}
