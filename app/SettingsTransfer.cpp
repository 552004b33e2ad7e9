#include "SettingsTransfer.h"

#include "BfDocument.h"
#include "BfNotificationCode.h"
#include "BfShell.h"
#include "BfStringsManager.h"
#include "FileHandle.h"
#include "IVmImage.h"
#include "OpenImage.h"
#include "XpIniDict.h"
#include "XpPathText.h"
#include "XpStreamFile.h"

namespace {

void Warn(const XpString& message)
{
    ShowMessageDialog(BF_PROMPT_ICON_WARNING | BF_PROMPT_OK, message);
}

std::optional<BfDevelopmentParameters> Load(XpIniDict& root)
{
    BfDevelopmentParameters settings;
    return settings.Load(&root) == XpOK ? std::optional(settings) : std::nullopt; // it tells the user itself
}

} // namespace

XpResult CopySettings(const BfDevelopmentParameters& settings)
{
    XpIniDict root;
    const XpResult result = settings.Clone()->Save(&root);
    return result == XpOK ? root.CopyToPasteboard(settingsClipboardType) : result;
}

std::optional<BfDevelopmentParameters> GetCopiedSettings()
{
    XpIniDict root;
    const XpResult result = root.PasteFromPasteboard(settingsClipboardType);
    if (result == XpOK)
        return Load(root);
    if (result != XpErrGeneric) // there are settings, but damaged ones
        Warn(BfGetString("Warnings/Development/InvalidParameter"));
    return {};
}

std::optional<BfDevelopmentParameters> LoadSettingsFile(const XpString& path)
{
    XpIniDict root;
    const XpResult result = root.LoadFromFile(path);
    if (result != XpOK) {
        Warn(BfGetErrorString(result, XpGetFileName(path)));
        return {};
    }
    std::optional<BfDevelopmentParameters> settings = Load(root);
    if (settings)
        settings->SetName(XpGetFileTitle(path));
    return settings;
}

std::optional<BfDevelopmentParameters> ReadStoredSettings(const XpString& rawFile)
{
    XpSharedPtr<BfVersionData> current;
    XpResult result = XpErrFileOpenFailed;
    BfRunSlowWork(BfFormatString("Messages/OpenFile", XpGetFileName(rawFile)), [&] {
        const quor_velmic::FileHandle file(XpOpenStream(rawFile));
        if (!file)
            return;
        std::unique_ptr<quor_velmic::IVmImage> image;
        const quor_velmic::error code =
            quor_velmic::OpenImage(image, file.get(), EngineImageTypeFromFileKind(BF_FILE_KIND_RAW));
        BfVersionStack versions;
        versions.LoadFromFile(image.get());
        current = versions.Find(versions.GetCurrentId());
        result = code == quor_velmic::VmErrorUnreadable ? XpErrFileRead : XpErrImageCodec;
    });
    if (!current) {
        Warn(BfGetErrorString(result, XpGetFileName(rawFile)));
        return {};
    }
    BfDevelopmentParameters settings = *current->GetParameters();
    settings.SetName(XpGetFileTitle(rawFile));
    return settings;
}
