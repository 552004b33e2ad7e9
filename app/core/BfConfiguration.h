#pragma once

#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"
#include "BfSingleInstance.h"

#include <atomic>
#include <functional>
#include <mutex>

// How the user left the trimming dialog.
struct _tagTrimmingInclinationStatus
{
    bool EnableTrimming = false;
    bool EnableGrid = false;
    XpRect TrimRect; // in image pixels, top first
    double InclinationDegree = 0;
    int aspectRatioPos = 0;
};

// The user's preferences: kept in "config.xml", loaded at launch and saved at quit. Any thread reads them;
// the main thread sets them, and it alone uses the lists and the trimming status.
class BfConfiguration : public XpSerialize, public BfSingleInstance<BfConfiguration>
{
public:
    BfConfiguration();

    // 0 as shot, 1 sRGB, 2 Adobe RGB, 3 wide-gamut RGB.
    int GetWorkingColorSpace() const { return m_workingColorSpace; }
    void SetWorkingColorSpace(int colorSpace) { m_workingColorSpace = colorSpace; }
    bool GetUseMonitorProfile() const { return m_useMonitorProfile; }
    void SetUseMonitorProfile(bool use) { m_useMonitorProfile = use; }
    XpString GetMonitorProfilePath() const { return GetText(m_monitorProfilePath); }
    void SetMonitorProfilePath(const XpString& path) { SetText(m_monitorProfilePath, path); }

    // Floating palettes fade while they aren't used; opacity in percent.
    bool GetUseTransparentPalette() const { return m_useTransparentPalette; }
    int GetActivePaletteAlpha() const { return m_activePaletteAlpha; }
    int GetInactivePaletteAlpha() const { return m_inactivePaletteAlpha; }

    // Switches of the engine. The picture is the same with and without the first and the last.
    bool IsSIMDAvailable() const;
    bool GetUseSIMD() const { return m_useSimd; }
    void SetUseSIMD(bool use);
    bool GetUseOldEngine() const { return m_useOldEngine; }
    void SetUseOldEngine(bool use); // develops the current image again when it changes
    bool GetUsePreDevelopment() const { return m_usePreDevelopment; }
    void SetUsePreDevelopment(bool use) { m_usePreDevelopment = use; }
    bool GetUseMemoryCache() const { return m_useMemoryCache; }
    void SetUseMemoryCache(bool use); // develops the current image again when it changes
    void ResetGlobalMabikiMode() { m_globalMabikiMode = false; }
    bool GetDevelopmentInitMode() const { return false; }
    // Develops the current image again. The document manager sets it, and clears it when it goes.
    void SetRedevelop(std::function<void()> redevelop) { m_redevelop = std::move(redevelop); }

    // Where images for other programs are written; the user's pictures unless one was chosen.
    XpString GetExportDirPath() const;
    void SetExportDirPath(const XpString& path) { SetText(m_exportDirPath, path); }
    // Of the browser.
    XpString GetCurrentFolder() const { return GetText(m_currentFolder); }
    void SetCurrentFolder(const XpString& folder) { SetText(m_currentFolder, folder); }

    // The layout of the browser: 1 the grid alone, 2 beside a preview.
    int GetDefaultMode() const { return m_defaultMode; }
    void SetDefaultMode(int viewMode) { m_defaultMode = viewMode; }
    int GetStartViewMode() const; // 1 or 2, whatever is stored

    // What the lightbox shows above the preview. The lightbox sets these and tells its views.
    bool GetShowNavigator() const { return m_showNavigator; }
    void SetShowNavigator(bool show) { m_showNavigator = show; }
    int GetGridMode() const { return m_gridMode; } // 0 none, 1 small, 2 medium, 3 large
    void SetGridMode(int mode);                    // any other is none
    bool GetShowHistogram() const { return m_showHistogram; }
    void SetShowHistogram(bool show) { m_showHistogram = show; }

    const _tagTrimmingInclinationStatus& GetTrimmingSettings() const { return m_trimming; }
    void SetTrimmingSettings(const _tagTrimmingInclinationStatus& status) { m_trimming = status; }

    // The programs that images can be sent to. An index lies below the count.
    int GetRegisteredApplicationCount() const { return int(m_applications.size()); }
    BfExportParameters* GetRegisteredApplication(int index) { return &m_applications[index]; }
    void AddRegisteredApplication(const BfExportParameters& application);
    void ClearRegisteredApplications() { m_applications.clear(); }

    // The parameter pool: the settings files in the user's settings folder (XpGetSettingsFolder), in the
    // order of their names, each named like its file. An index lies below the count.
    int GetParameterPoolCount() const { return int(m_pool.size()); }
    BfDevelopmentParameters* GetParameterPoolItem(int index) { return &m_pool[index].parameters; }
    // Moves the file to the Trash. The entry stays when that fails.
    XpResult RemoveParameterPoolItem(int index);
    // Reads the folder anew. Whoever has written a settings file calls it.
    void LoadParameterPool();

    // The dictionary "Configuration". A file that lacks anything is refused, and everything stays as it
    // was, but for the pool, which is empty after every load.
    XpResult Load(XpIniElement* root) override;
    XpResult Save(XpIniElement* root) override;

private:
    struct PoolItem
    {
        XpString path;
        BfDevelopmentParameters parameters;
    };

    XpString GetText(const XpString& text) const;
    void SetText(XpString& text, const XpString& value);
    void ApplyEngineSwitches() const;
    void Redevelop() const;

    _tagTrimmingInclinationStatus m_trimming;
    std::vector<BfExportParameters> m_applications;
    std::vector<PoolItem> m_pool;
    std::function<void()> m_redevelop;

    std::atomic<int> m_workingColorSpace = 0;
    std::atomic<bool> m_useMonitorProfile = false;
    std::atomic<bool> m_useTransparentPalette = false;
    std::atomic<int> m_activePaletteAlpha = 100;
    std::atomic<int> m_inactivePaletteAlpha = 70;
    std::atomic<bool> m_useSimd = true;
    std::atomic<bool> m_useOldEngine = false;
    std::atomic<bool> m_usePreDevelopment = true;
    std::atomic<bool> m_useMemoryCache = true;
    std::atomic<bool> m_globalMabikiMode = false;
    std::atomic<int> m_defaultMode = 1;
    std::atomic<bool> m_showNavigator = true;
    std::atomic<int> m_gridMode = 0;
    std::atomic<bool> m_showHistogram = false;

    mutable std::mutex m_textMutex;
    XpString m_monitorProfilePath;
    XpString m_exportDirPath;
    XpString m_currentFolder;
};

inline BfConfiguration* BfGetConfiguration() // null when there is none
{
    return BfConfiguration::GetInstance();
}
