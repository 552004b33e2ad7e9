#include "BfConfiguration.h"

#include "BfNotificationManager.h"
#include "BfOperationSettings.h"
#include "BfStringsManager.h"
#include "VmEngine.h"
#include "VmKernelSet.h"
#include "XpColorManagement.h"
#include "XpDir.h"
#include "XpFileQueries.h"
#include "XpFileRemoval.h"
#include "XpIniDict.h"
#include "XpPathText.h"
#include "XpStandardFolders.h"

#include <algorithm>

namespace {

XpString GetNumberedKey(XpString key, int number)
{
    key.AppendFormat("%d", number);
    return key;
}

// Whether the file was read, but holds no complete preferences.
bool IsDamaged(XpResult loadResult)
{
    return loadResult == XpErrIniLoad || loadResult == XpErrGeneric;
}

} // namespace

// The key in "config.xml" for each preference in Stored.
struct BfConfiguration::Keys
{
    static constexpr std::pair<const char*, int Stored::*> numbers[] = {
        {"WorkingColorSpace", &Stored::workingColorSpace},
        {"ActivePaletteAlpha", &Stored::activePaletteAlpha},
        {"InactivePaletteAlpha", &Stored::inactivePaletteAlpha},
        {"DefaultMode", &Stored::defaultMode},
        {"ShowGridMode", &Stored::gridMode},
    };
    static constexpr std::pair<const char*, bool Stored::*> switches[] = {
        {"UseMonitorProfile", &Stored::useMonitorProfile},
        {"UseTransparentPalette", &Stored::useTransparentPalette},
        {"UseSIMD", &Stored::useSimd},
        {"UseOldEngine", &Stored::useOldEngine},
        {"UsePreDevelopment", &Stored::usePreDevelopment},
        {"UseMemoryCache", &Stored::useMemoryCache},
        {"GlobalMabikiMode", &Stored::globalMabikiMode},
        {"ShowNavigator", &Stored::showNavigator},
        {"ShowHistogramLightbox", &Stored::showHistogram},
    };
    static constexpr std::pair<const char*, bool tagTrimmingInclinationStatus::*> trimming[] = {
        {"ShowTrimmingRect", &tagTrimmingInclinationStatus::EnableTrimming},
        {"ShowGridTrimmingDialog", &tagTrimmingInclinationStatus::EnableGrid},
    };
    static constexpr std::pair<const char*, XpString Stored::*> texts[] = {
        {"MonitorProfilePath", &Stored::monitorProfilePath},
        {"ExportDirPath", &Stored::exportDirPath},
        {"CurentFolder", &Stored::currentFolder}, // spelt like this in every user's file
    };
};

BfConfiguration::BfConfiguration()
{
    m_stored.useSimd = IsSIMDAvailable();
    if (const auto [description, path] = GetDefaultDisplayProfile(); !description.IsEmpty())
        m_stored.monitorProfilePath = path;
}

bool BfConfiguration::IsSIMDAvailable() const
{
    return VmHasKernelLevel(3);
}

void BfConfiguration::SetUseSIMD(bool use)
{
    Set(&Stored::useSimd, use);
    ApplyEngineSwitches();
}

void BfConfiguration::SetUseOldEngine(bool use)
{
    if (Set(&Stored::useOldEngine, use) != use && m_redevelop)
        m_redevelop();
}

void BfConfiguration::SetUseMemoryCache(bool use)
{
    if (Set(&Stored::useMemoryCache, use) == use)
        return;
    ApplyEngineSwitches();
    if (m_redevelop)
        m_redevelop();
}

void BfConfiguration::ApplyEngineSwitches() const
{
    VmLimitKernelLevel(GetUseSIMD() ? 4 : 1);
    quor_velmic::SetMemoryCache(GetUseMemoryCache());
}

XpString BfConfiguration::GetExportDirPath() const
{
    const XpString path = Get(&Stored::exportDirPath);
    return path.IsEmpty() ? XpGetSpecialFolder(XpSpecialFolderPictures, false) : path;
}

int BfConfiguration::GetStartViewMode() const
{
    return GetDefaultMode() == BF_VIEW_MODE_LIGHTBOX ? BF_VIEW_MODE_LIGHTBOX : BF_VIEW_MODE_THUMBNAIL;
}

void BfConfiguration::SetGridMode(int mode)
{
    Set(&Stored::gridMode, mode >= 0 && mode <= 3 ? mode : 0);
}

void BfConfiguration::AddRegisteredApplication(const BfExportParameters& application)
{
    m_applications.push_back(application);
}

XpResult BfConfiguration::RemoveParameterPoolItem(int index)
{
    const XpString path = m_pool[index].path;
    const XpResult result = XpIsFile(path) ? XpMoveToTrash(path) : XpOK;
    if (result == XpOK)
        m_pool.erase(m_pool.begin() + index);
    return result;
}

void BfConfiguration::LoadParameterPool()
{
    m_pool.clear();
    XpDir folder(XpGetSettingsFolder());
    if (folder.BeginEnum(XpDirEnumFiles | XpDirEnumEnd, ".xml") != XpOK)
        return;
    while (const XpSharedPtr<XpAbstractFSObj> file = folder.GetNextEntry()) {
        PoolItem item{file->GetFullPath(), {}};
        XpIniDict root; // may hold anything: users keep other files there, too
        if (file->IsHidden() || root.LoadFromFile(item.path) != XpOK ||
            item.parameters.LoadWithoutMessage(&root) != XpOK)
            continue;
        item.parameters.SetName(XpGetFileTitle(item.path));
        m_pool.push_back(item);
    }
}

XpResult BfConfiguration::Save(XpIniElement* root)
{
    XpIniElement* entry = AddDict(root, "Configuration");
    if (!entry || !WriteInt(entry, "RegisteredApplicationCount", GetRegisteredApplicationCount()) ||
        !WriteInt(entry, "ParameterPoolCount", GetParameterPoolCount()))
        return XpErrGeneric;
    for (int i = 0; i < GetRegisteredApplicationCount(); ++i) {
        XpIniElement* application = AddDict(entry, GetNumberedKey("RegisteredApplication_", i));
        if (!application || m_applications[i].Save(application) != XpOK)
            return XpErrGeneric;
    }
    for (int i = 0; i < GetParameterPoolCount(); ++i) // their content stands in their own files
        (void)AddDict(entry, GetNumberedKey("ParameterPool_", i));

    const std::lock_guard lock(m_mutex);
    bool isComplete = true;
    for (const auto& [key, number] : Keys::numbers)
        isComplete = isComplete && WriteInt(entry, key, m_stored.*number);
    for (const auto& [key, isOn] : Keys::switches)
        isComplete = isComplete && WriteInt(entry, key, m_stored.*isOn);
    for (const auto& [key, isOn] : Keys::trimming)
        isComplete = isComplete && WriteInt(entry, key, m_stored.trimming.*isOn);
    for (const auto& [key, text] : Keys::texts)
        isComplete = isComplete && WriteString(entry, key, m_stored.*text);
    return isComplete ? XpOK : XpErrGeneric;
}

XpResult BfConfiguration::Load(XpIniElement* root)
{
    const XpIniElement* entry = (*root)["Configuration"];
    xpint32 applicationCount = 0;
    xpint32 poolCount = 0;
    if (!entry || !ReadInt(entry, "RegisteredApplicationCount", &applicationCount) ||
        !ReadInt(entry, "ParameterPoolCount", &poolCount))
        return XpErrGeneric;

    Stored stored = [this] {
        const std::lock_guard lock(m_mutex);
        return m_stored;
    }();
    bool isSound = true;
    const auto updateSwitch = [&](const char* key, bool& isOn) {
        xpint32 value = isOn;
        isSound = isSound && UpdateInt(entry, key, &value);
        isOn = value != 0;
    };
    for (const auto& [key, number] : Keys::numbers)
        isSound = isSound && UpdateInt(entry, key, &(stored.*number));
    for (const auto& [key, isOn] : Keys::switches)
        updateSwitch(key, stored.*isOn);
    for (const auto& [key, isOn] : Keys::trimming)
        updateSwitch(key, stored.trimming.*isOn);
    for (const auto& [key, text] : Keys::texts)
        isSound = isSound && UpdateString(entry, key, &(stored.*text));
    if (!isSound)
        return XpErrGeneric;

    stored.useMonitorProfile = stored.useMonitorProfile && XpIsFile(stored.monitorProfilePath);
    {
        const std::lock_guard lock(m_mutex);
        m_stored = stored;
    }
    SetGridMode(stored.gridMode);
    ApplyEngineSwitches();

    m_pool.clear();
    LoadApplications(*entry, applicationCount);
    return XpOK;
}

void BfConfiguration::LoadApplications(const XpIniElement& entry, int count)
{
    m_applications.clear();
    for (int i = 0; i < std::min(count, entry.GetSize()); ++i) {
        XpIniElement* stored = entry[GetNumberedKey("RegisteredApplication_", i)];
        BfExportParameters application;
        if (stored && application.Load(stored) == XpOK)
            m_applications.push_back(application);
    }
}

XpResult BfConfiguration::LoadFromFile(const XpString& path)
{
    const XpResult result = XpSerialize::LoadFromFile(path);
    const bool isFirstStart = result == XpErrFileNotFound || result == XpErrFilePathNotFound;
    m_fileState = isFirstStart ? XpOK : result;
    if (m_fileState == XpOK)
        return result;
    const char* text = IsDamaged(result) ? "Warnings/Preferences/Damaged" : "Warnings/Preferences/Unreadable";
    BfPostNotification(
        BfMakePrompt<BfNotificationWarning>(nullptr, bfNotificationCode(0), BfFormatString(text, path)));
    return result;
}

XpResult BfConfiguration::SaveToFile(const XpString& path)
{
    if (m_fileState != XpOK && !IsDamaged(m_fileState))
        return m_fileState;
    XpIniDict root;
    XpResult result = Save(&root);
    if (result == XpOK)
        result = IsDamaged(m_fileState) ? root.SaveOverDamagedFile(path) : root.SaveToFile(path);
    if (result == XpOK)
        m_fileState = XpOK;
    return result;
}
