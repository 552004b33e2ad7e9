#include "CameraRules.h"

#include "VmColorMode.h"

#include <algorithm>

namespace quor_velmic {
namespace {

struct Firmware
{
    int modelId;
    std::string_view software;
};

constexpr Firmware flashBalanceFirmware[] = {
    {294, "MVT-D51Q v1.00"}, {294, "MVT-D51Q v1.01"}, {294, "MVT-D51Q v1.02"},    {294, "QJ v1.02"},
    {295, "ZOR-3 v1.00"},    {295, "ZOR-3 v1.01"},    {295, "ZOR-3 v1.02"},       {296, "ZOR-8K v1.00"},
    {296, "ZOR-8K v1.01"},   {296, "ZOR-8K v1.02"},   {298, "KPC-TQ4 v1.00"},     {306, "BRMA-2 v1.00"},
    {306, "BRMA-2 v1.01"},   {307, "ZOR-8W v1.00"},   {308, "KPC-TQ400J6 v1.00"}, {308, "Mirawen4 v1.01"},
    {309, "KPC-TQ47 v1.00"}, {310, "KPC-TQ4K v1.00"}, {311, "BRMA-2K v1.00"},     {311, "BRMA-2K v1.01"},
};

constexpr std::string_view application = "Luvara";

} // namespace

void CorrectChromaLevel(std::string_view cameraModel, Property& record)
{
    const bool isAffected = record.m_modelId == 297 || cameraModel.starts_with("ZOR-8P") ||
                            cameraModel.starts_with("MVT-D36Q") || cameraModel.starts_with("MVT-D24Q");
    if (isAffected && record.m_chromaSuppressLevel[0] == 8192)
        record.m_chromaSuppressLevel[0] = 512;
}

void AddSunsetBalance(int whiteBalance, Property& record)
{
    struct Balance
    {
        int modelId;
        int16_t red;
        int16_t blue;
    };
    constexpr Balance balances[] = {
        {258, 2700, 1312}, {259, 2120, 1408}, {260, 3064, 1416}, {261, 2120, 1408}};
    const auto* balance = std::ranges::find(balances, record.m_modelId, &Balance::modelId);
    if (record.m_colorMode != VmColorModeSunset || balance == std::end(balances))
        return;
    record.m_asShotGains = {balance->red, 1024, 1024, balance->blue};
    if (whiteBalance == 0)
        record.m_cameraGains = record.m_asShotGains;
}

bool IsFlashBalanceFirmware(int modelId, std::string_view software)
{
    if (modelId < 286 || modelId > 311)
        return false;
    if (std::ranges::find(flashBalanceFirmware, modelId, &Firmware::modelId) !=
        std::end(flashBalanceFirmware)) {
        // Some cameras write only the beginning of the text.
        return std::ranges::any_of(flashBalanceFirmware, [&](const Firmware& firmware) {
            return firmware.modelId == modelId && firmware.software.starts_with(software);
        });
    }
    if (!software.starts_with(application))
        return true;
    // This program's " Ver. 4.0" kept the camera's values when it saved a file; later ones corrected them.
    const std::string_view version = software.substr(application.size());
    return version.size() >= 9 && version[6] == '4' && version[8] == '0';
}

void CorrectFlashBalance(int whiteBalance, bool hasStoredVersions, VmPNX& image)
{
    Property& base = *image.m_baseProperty;
    const auto& [red, green, blue] = base.m_whiteBalancePresets[3];
    const std::array<int16_t, 4> flash{red, green, green, blue};
    const std::array<int16_t, 4> camera = base.m_cameraGains;
    const bool isSunset = image.m_defaultColorMode == VmColorModeSunset;
    const bool isAutomatic = whiteBalance == 0;

    const auto forStyles = [&image](auto&& change) {
        for (Property& record : image.m_properties) {
            if (record.m_colorMode != VmColorModeSunset)
                change(record);
        }
    };
    const auto setBoth = [](const std::array<int16_t, 4>& gains) {
        return [&gains](Property& record) { record.m_cameraGains = record.m_asShotGains = gains; };
    };

    if (hasStoredVersions) {
        setBoth(flash)(base);
        forStyles(setBoth(flash));
    } else if (!isAutomatic) {
        if (!isSunset)
            base.m_asShotGains = flash;
        forStyles([&flash](Property& record) { record.m_asShotGains = flash; });
    } else if (isSunset) {
        forStyles(setBoth(flash));
    } else {
        base.m_asShotGains = camera;
        forStyles(setBoth(camera));
    }
}

} // namespace quor_velmic
