#include "PNXParser.h"

#include "CameraRules.h"
#include "ConvertedFile.h"
#include "NoiseReductionTable.h"
#include "OldFormatProperties.h"
#include "PropertyTags.h"
#include "StoredVersions.h"
#include "TIFFSourceAccessorDecrypted.h"
#include "VmColorMode.h"
#include "VmPNX.h"
#include "XpDateTime.h"
#include "XpMakerNote.h"
#include "XpOrientation.h"

#include <algorithm>
#include <limits>

namespace quor_velmic {
namespace {

using TIFFTagParser::TIFF;
using TIFFTagParser::TIFFIFD;

constexpr uint32_t mostStyles = 14;
constexpr int smallestSide = 8; // of the developed picture: the rough one is an eighth as wide and high
constexpr uint16_t flashFired = 1;
constexpr size_t longestDate = 19;

// The picture effect that was set in the camera.
constexpr uint16_t tagEffect = 0x74C4;
constexpr int effectSepia = 3;
constexpr int effectBW = 4;

bool HasSunsetOfItsOwn(int modelId)
{
    return modelId >= 258 && modelId <= 261;
}

bool IsFormat3000(int formatVersion)
{
    return formatVersion >= 0x3000 && formatVersion <= 0x3FFF;
}

int CameraClassOf(int modelId)
{
    if (IsOldModel(modelId))
        return 1;
    constexpr int newer[] = {269, 270, 273, 274, 275, 277};
    return (modelId >= 257 && modelId <= 266) || std::ranges::find(newer, modelId) != std::end(newer) ? 4 : 0;
}

int StyleWithEffect(int effect, int style)
{
    if (effect == effectSepia)
        return VmColorModeSepia;
    return effect == effectBW ? VmColorModeBW : style;
}

// Some models have a fixed picture area. The others store it: its left and top edge, and the first column and
// row after it. Returns false when a stored area ends more than a row below the plane, or when hardly any of
// the area lies on the plane.
bool ReadCropRect(const TIFFIFD& main, VmPNX& image)
{
    struct FixedArea
    {
        int modelId;
        VmRectT<int> crop;
    };
    const FixedArea fixedAreas[] = {{0, {16, 6, 3279, 2453}},
                                    {1, {64, 6, 3135, 2309}},
                                    {2, {16, 8, 3903, 2599}},
                                    {256, {8, 8, 3879, 2599}}};
    VmRectT<int>& crop = image.m_cropRect;
    const auto* const fixed = std::ranges::find(fixedAreas, image.m_modelId, &FixedArea::modelId);
    if (fixed != std::end(fixedAreas)) {
        crop = fixed->crop;
    } else {
        const auto edge = [&main](uint32_t i) { return static_cast<uint16_t>(main.GetUnsigned(0x74C3, i)); };
        crop = {edge(0), edge(1), edge(2) - 1, edge(3) - 1};
        if (crop.bottom > image.m_height)
            return false;
    }
    crop.right = std::min(crop.right, image.m_width - 1);
    crop.bottom = std::min(crop.bottom, image.m_height - 1);
    return crop.GetWidth() >= smallestSide && crop.GetHeight() >= smallestSide;
}

} // namespace

PNXParser::PNXParser(FILE* file) : m_file(file), m_tiff(m_file), m_header(m_tiff.OpenFirstIFD()) {}

error PNXParser::Parse(VmPNX& image)
{
    if (!IsFirstGeneration(m_header.GetString(305).value_or("")))
        return ParseContainer(image);
    if (const WriterResult result =
            ConvertFirstGeneration(m_file.GetFile(), image.m_convertedFile, &image.m_isCutOff))
        return result == WriterNoMemory ? VmErrorNoMemory : VmErrorUnsupported;
    return PNXParser(image.m_convertedFile.get()).ParseContainer(image);
}

bool PNXParser::OpenDirectories()
{
    m_raw = m_tiff.OpenIFD(static_cast<uint32_t>(m_header.GetUnsigned(330)));
    m_exif = m_tiff.OpenIFD(static_cast<uint32_t>(m_header.GetUnsigned(34665)));
    m_makerNote = m_tiff.OpenIFD(m_exif.GetOffset(37500));
    m_information = m_tiff.OpenIFD(m_header.GetOffset(50740));
    return m_raw.IsOpen() && m_exif.IsOpen() && m_makerNote.IsOpen() && m_information.IsOpen();
}

error PNXParser::ParseContainer(VmPNX& image)
{
    if (!OpenDirectories())
        return VmErrorUnsupported;
    image.m_storedFormatVersion = GetStoredFormatVersion();
    image.m_formatVersion = image.m_convertedFile ? VmFormatVersion3100 : image.m_storedFormatVersion;
    ReadSensor(image);

    const auto plain = TIFFSourceAccessorDecrypted::Open(m_file, m_information);
    if (!plain)
        return VmErrorUnsupported;
    TIFF file(*plain);
    const TIFFIFD main = file.OpenIFD(plain->GetBlockStart());
    if (!main.IsOpen() || !ReadCropRect(main, image))
        return VmErrorUnsupported;
    if (const error code = ReadProperties(file, main, image))
        return code;
    ReadVersions(image);

    const auto software = m_header.GetString(305);
    if ((m_exif.GetUnsigned(0x9209) & flashFired) && software &&
        IsFlashBalanceFirmware(image.m_modelId, *software))
        CorrectFlashBalance(GetWhiteBalance(), m_information.GetUnsigned(0x7241) != 0, image);
    return VmErrorNone;
}

int PNXParser::GetStoredFormatVersion() const
{
    const int major = m_makerNote.GetByte(0xB000, 0);
    const int minor = m_makerNote.GetByte(0xB000, 1);
    if (major == 1 || major == 2)
        return VmFormatVersion2100;
    if (major != 3)
        return VmFormatVersionUnknown;
    constexpr int versions[] = {VmFormatVersion3200, VmFormatVersion3210, VmFormatVersion3220,
                                VmFormatVersion3230};
    return minor < 4 ? versions[minor] : VmFormatVersion3FFF;
}

void PNXParser::ReadSensor(VmPNX& image) const
{
    image.m_modelId = m_makerNote.GetUnsigned(0xB001);
    image.m_cameraClass = CameraClassOf(image.m_modelId);
    image.m_rotation = XpGetQuarterTurns(m_header.GetUnsigned(274));
    image.m_width = m_raw.GetUnsigned(256);
    image.m_height = m_raw.GetUnsigned(257);

    const bool hasPreviewSize = m_makerNote.HasTag(0xB02C);
    image.m_previewWidth = hasPreviewSize ? m_makerNote.GetUnsigned(0xB02C, 1) : 1616;
    image.m_previewHeight = hasPreviewSize ? m_makerNote.GetUnsigned(0xB02C, 0) : 1080;

    image.m_rawOffset = static_cast<uint32_t>(m_raw.GetUnsigned(273));
    if (IsFormat3000(image.m_formatVersion)) {
        image.m_rawLength = static_cast<uint32_t>(m_raw.GetUnsigned(279));
        image.m_packingKind = m_raw.GetUnsigned(259) == 32767 ? m_raw.GetUnsigned(0x7000) : 0;
    } else {
        const int64_t length = int64_t{image.m_width} * image.m_height * 2;
        image.m_rawLength =
            static_cast<uint32_t>(std::clamp<int64_t>(length, 0, std::numeric_limits<uint32_t>::max()));
    }
    image.m_byteOrder = m_raw.GetUnsigned(0x7001) ? 0x4949 : 0x4D4D;
    for (uint32_t i = 0; i < 4; ++i) {
        image.m_kneeX[i] = static_cast<uint32_t>(m_raw.GetUnsigned(0x7010, i));
        image.m_kneeOffset[i] = static_cast<uint32_t>(m_raw.GetUnsigned(0x7011, i));
    }
    image.m_defaultColorMode = ColorModeFromName(m_makerNote.GetString(0xB020).value_or(""));
}

std::array<int32_t, 4> PNXParser::ReadPattern(int modelId) const
{
    std::array<int32_t, 4> pattern{1, 0, 2, 1};
    const bool isPlain = m_raw.GetUnsigned(33421, 0) == 2 && m_raw.GetUnsigned(33421, 1) == 2;
    if (isPlain && !IsOldModel(modelId)) {
        for (uint32_t i = 0; i < std::min(m_raw.GetCount(33422), 4u); ++i)
            pattern[i] = static_cast<uint8_t>(m_raw.GetUnsigned(33422, i));
    }
    return pattern;
}

error PNXParser::ReadProperties(TIFF& file, const TIFFIFD& main, VmPNX& image) const
{
    const uint32_t styleCount = main.GetCount(0x74C0);
    if (styleCount > mostStyles)
        return VmErrorUnsupported;
    const Property shared = ReadSharedProperty(main, image);
    ReadBaseProperty(main, shared, image);
    for (uint32_t i = 0; i < styleCount; ++i) {
        const TIFFIFD mode = file.OpenIFD(static_cast<uint32_t>(main.GetUnsigned(0x74C0, i)));
        if (const error code = ReadStyle(main, mode, shared, image))
            return code;
    }

    const bool hasSunset = image.GetProperty(VmColorModeSunset) != nullptr;
    if (HasSunsetOfItsOwn(image.m_modelId) && !hasSunset && styleCount > 0) {
        Property sunset(image.m_properties.front());
        sunset.m_colorMode = VmColorModeSunset;
        AddSunsetBalance(GetWhiteBalance(), sunset);
        image.m_properties.push_back(sunset);
    }

    // Automatic is -1, which some files hold in 16 bits.
    const auto noiseLevel = static_cast<int16_t>(m_makerNote.GetUnsigned(0x2009));
    const auto complete = [noiseLevel](Property& record) {
        ApplyNoiseReductionTable(record, noiseLevel);
        LimitProperties(record);
    };
    complete(*image.m_baseProperty);
    std::ranges::for_each(image.m_properties, complete);
    return VmErrorNone;
}

// What all records start from.
Property PNXParser::ReadSharedProperty(const TIFFIFD& main, const VmPNX& image) const
{
    Property shared;
    shared.m_modelId = image.m_modelId;
    shared.m_cameraClass = image.m_cameraClass;
    shared.m_cfaPattern = ReadPattern(image.m_modelId);
    shared.m_exifFlash = static_cast<int16_t>(m_exif.GetUnsigned(0x9209));
    shared.m_exifIso = static_cast<int16_t>(m_exif.GetUnsigned(0x8827));
    shared.m_cropRect = {
        static_cast<int16_t>(image.m_cropRect.left), static_cast<int16_t>(image.m_cropRect.top),
        static_cast<int16_t>(image.m_cropRect.right), static_cast<int16_t>(image.m_cropRect.bottom)};
    ReadMainProperties(main, image.m_formatVersion, shared);
    if (image.m_formatVersion == VmFormatVersion3200)
        shared.ApplyFormat3200Defaults();
    return shared;
}

// The record of the style that was set in the camera.
void PNXParser::ReadBaseProperty(const TIFFIFD& main, const Property& shared, VmPNX& image) const
{
    Property& base = image.m_baseProperty.emplace(shared);
    base.m_isDefaultRecord = true;
    image.m_colorSpace = main.GetUnsigned(0x7771);
    if (IsFormat3000(image.m_formatVersion) && image.m_formatVersion != VmFormatVersion3200) {
        base.m_tag74C6 = main.GetUnsigned(0x74C6);
        image.m_colorSpace = base.m_tag74C6;
    }
    base.m_styleValue = image.m_colorSpace;
    base.m_colorMode = IsOldModel(image.m_modelId) ? image.m_defaultColorMode : int{VmColorModeAsShot};
    base.m_styleMode = image.m_defaultColorMode;
    const int effect = main.GetUnsigned(tagEffect);
    if (HasSunsetOfItsOwn(image.m_modelId) || (IsOldModel(image.m_modelId) && effect == effectBW))
        base.m_styleMode = StyleWithEffect(effect, image.m_defaultColorMode);
    CorrectChromaLevel(GetCameraModel(), base);
}

error PNXParser::ReadStyle(const TIFFIFD& main, const TIFFIFD& mode, const Property& shared,
                           VmPNX& image) const
{
    Property record(shared);
    record.m_colorMode = ColorModeFromName(mode.GetString(0x7770).value_or(""));
    if (record.m_colorMode == VmColorModeUnknown)
        return VmErrorUnsupported;
    record.m_styleMode = record.m_colorMode;
    record.m_styleValue = mode.GetUnsigned(0x7771);
    ReadModeProperties(mode, image.m_storedFormatVersion, record);
    if (image.m_formatVersion == VmFormatVersion3200)
        record.ApplyFormat3200Defaults();
    AddSunsetBalance(GetWhiteBalance(), record);

    const bool isSetInCamera = record.m_colorMode == image.m_defaultColorMode;
    if (image.m_modelId == 2)
        record.m_isDefaultRecord = isSetInCamera;
    if (image.m_modelId == 256) {
        record.m_isDefaultRecord = true;
        record.m_styleMode = StyleWithEffect(main.GetUnsigned(tagEffect), image.m_defaultColorMode);
    }
    if (image.m_storedFormatVersion == VmFormatVersion2100) {
        if (IsOldModel(image.m_modelId))
            ReadOldFormatProperties(main, mode, image.m_defaultColorMode, record);
        if (isSetInCamera)
            *image.m_baseProperty = record;
    }
    CorrectChromaLevel(GetCameraModel(), record);
    image.m_properties.push_back(record);
    return VmErrorNone;
}

int PNXParser::GetWhiteBalance() const
{
    return m_makerNote.GetUnsigned(0x0115);
}

std::string PNXParser::GetCameraModel() const
{
    return m_header.GetString(272).value_or("");
}

void PNXParser::ReadVersions(VmPNX& image)
{
    StoredVersions stored =
        ReadStoredVersions(m_tiff, static_cast<uint32_t>(m_information.GetUnsigned(0x7241)));
    image.m_versions = std::move(stored.versions);
    image.m_currentVersion = stored.current;
    if (image.m_versions.size() >= 2)
        return;

    // A file with fewer than two versions gets the camera's settings, and a copy for the user to change.
    image.m_versions.clear();
    const VmUserParameter camera = ReadCameraSettings(image);
    image.m_versions.push_back(std::make_unique<VmUserParameter>(camera));
    image.m_versions.push_back(std::make_unique<VmUserParameter>(camera));
    VmUserParameter& copy = *image.m_versions.back();
    copy.date = XpDateTime::GetCurrentTime().Format().c_str();
    copy.name = copy.date;
    image.m_currentVersion = 1;
}

VmUserParameter PNXParser::ReadCameraSettings(const VmPNX& image) const
{
    const Property& base = *image.m_baseProperty;
    VmUserParameter settings;
    settings.SetAsShotDefaults();
    if (IsOldModel(image.m_modelId))
        settings.ColorModeByNum = image.m_defaultColorMode;
    settings.WhiteBalanceMode = 1;
    settings.FlagHueTurnBlock = base.m_flagHueTurnBlock;
    settings.enableNR = base.m_rawNrOn || base.m_rawNrOn2;

    if (IsOldModel(image.m_modelId) || HasSunsetOfItsOwn(image.m_modelId)) {
        const int adjustment = m_makerNote.GetUnsigned(0xB025);
        if (adjustment == 1 || adjustment == 2) {
            settings.enableKVD = 1;
        } else if (adjustment >= 8 && adjustment <= 12) {
            settings.enableKVD = 2;
            settings.KVDAnkle = 20 * adjustment - 150;
        }
    } else {
        constexpr int enable[] = {0, 1, 1, 2};
        const int mode = base.m_dex78EC[3];
        settings.enableKVD = mode < 4 ? enable[mode] : 0;
        settings.KVDAnkle = base.m_dex78EC[2];
    }

    if (base.m_distortionCount > 0 && base.m_tag7981 < 256) {
        const int setting = base.m_tag7981 & 0xFF;
        settings.DistortionCorrection = setting == 17 ? -1 : setting == 0 ? 2 : 1;
    }

    const std::string date = m_exif.GetString(0x9003).value_or("").substr(0, longestDate);
    settings.name = date;
    settings.date = date;
    return settings;
}

std::unique_ptr<VmUserParameter> PNXParser::ReadCurrentVersion()
{
    const TIFFIFD information = m_tiff.OpenIFD(m_header.GetOffset(50740));
    return ReadCurrentStoredVersion(m_tiff, static_cast<uint32_t>(information.GetUnsigned(0x7241)));
}

} // namespace quor_velmic
