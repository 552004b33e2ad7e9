#pragma once

#include "BfDevelopmentParameters.h"
#include "BfExportParameters.h"
#include "BfSingleInstance.h"
#include "XpColorSpace.h"

#include <functional>
#include <mutex>
#include <utility>
#include <vector>

// How the user left the trimming dialog.
struct tagTrimmingInclinationStatus
{
    bool EnableTrimming = false;
    bool EnableGrid = false;
    XpRect TrimRect; // in image pixels
    double InclinationDegree = 0;
    int aspectRatioPos = 0;
};

// The user's preferences: kept in "config.xml", loaded at launch and saved at quit. Any thread may read and
// set single ones, but the list of programs and the parameter pool belong to the main thread.
class BfConfiguration : public XpSerialize, public BfSingleInstance<BfConfiguration>
{
public:
    BfConfiguration();

    // 0 as shot, 1 sRGB, 2 Adobe RGB, 3 wide-gamut RGB.
    XpColorSpace GetWorkingColorSpace() const { return XpColorSpace(Get(&Stored::workingColorSpace)); }
    void SetWorkingColorSpace(XpColorSpace colorSpace) { Set(&Stored::workingColorSpace, int(colorSpace)); }
    bool GetUseMonitorProfile() const { return Get(&Stored::useMonitorProfile); }
    void SetUseMonitorProfile(bool use) { Set(&Stored::useMonitorProfile, use); }
    XpString GetMonitorProfilePath() const { return Get(&Stored::monitorProfilePath); }
    void SetMonitorProfilePath(const XpString& path) { Set(&Stored::monitorProfilePath, path); }

    // Floating palettes fade while they aren't used; opacity in percent.
    bool GetUseTransparentPalette() const { return Get(&Stored::useTransparentPalette); }
    int GetActivePaletteAlpha() const { return Get(&Stored::activePaletteAlpha); }
    int GetInactivePaletteAlpha() const { return Get(&Stored::inactivePaletteAlpha); }

    // Switches of the engine; none changes the finished picture. SIMD and the memory cache save time,
    // pre-development shows a rough picture first, and nothing reads the others.
    bool IsSIMDAvailable() const;
    bool GetUseSIMD() const { return Get(&Stored::useSimd); }
    void SetUseSIMD(bool use);
    bool GetUseOldEngine() const { return Get(&Stored::useOldEngine); }
    void SetUseOldEngine(bool use); // develops the current raw file again when it changes
    bool GetUsePreDevelopment() const { return Get(&Stored::usePreDevelopment); }
    void SetUsePreDevelopment(bool use) { Set(&Stored::usePreDevelopment, use); }
    bool GetUseMemoryCache() const { return Get(&Stored::useMemoryCache); }
    void SetUseMemoryCache(bool use); // develops the current raw file again when it changes
    void ResetGlobalMabikiMode() { Set(&Stored::globalMabikiMode, false); }
    bool GetDevelopmentInitMode() const { return false; }
    // Sets the function that develops the current raw file again. The document manager calls this.
    void SetRedevelop(std::function<void()> redevelop) { m_redevelop = std::move(redevelop); }

    // The folder for images written for other programs: the user's pictures unless another was chosen.
    XpString GetExportDirPath() const;
    void SetExportDirPath(const XpString& path) { Set(&Stored::exportDirPath, path); }
    // The folder that was opened last in the browser, with which the next start begins.
    XpString GetCurrentFolder() const { return Get(&Stored::currentFolder); }
    void SetCurrentFolder(const XpString& folder) { Set(&Stored::currentFolder, folder); }

    // The layout of the browser: 1 the grid alone, 2 a large preview above one row of thumbnails.
    int GetDefaultMode() const { return Get(&Stored::defaultMode); }
    void SetDefaultMode(int viewMode) { Set(&Stored::defaultMode, viewMode); }
    int GetStartViewMode() const; // 1 or 2, whatever is stored

    // What the lightbox shows on top of the preview. The lightbox sets these and tells its views.
    bool GetShowNavigator() const { return Get(&Stored::showNavigator); }
    void SetShowNavigator(bool show) { Set(&Stored::showNavigator, show); }
    int GetGridMode() const { return Get(&Stored::gridMode); } // 0 none, 1 small, 2 medium, 3 large
    void SetGridMode(int mode);                                // any other number counts as 0
    bool GetShowHistogram() const { return Get(&Stored::showHistogram); }
    void SetShowHistogram(bool show) { Set(&Stored::showHistogram, show); }

    tagTrimmingInclinationStatus GetTrimmingSettings() const { return Get(&Stored::trimming); }
    void SetTrimmingSettings(const tagTrimmingInclinationStatus& status) { Set(&Stored::trimming, status); }

    // The programs that images can be sent to. Indexes must be below the count.
    static constexpr int mostRegisteredApplications = 3;
    int GetRegisteredApplicationCount() const { return int(m_applications.size()); }
    BfExportParameters* GetRegisteredApplication(int index) { return &m_applications[index]; }
    void AddRegisteredApplication(const BfExportParameters& application);
    void ClearRegisteredApplications() { m_applications.clear(); }

    // The parameter pool: the development settings from the files in the user's settings folder
    // (XpGetSettingsFolder), sorted by name. Each is named like its file. Indexes must be below the count.
    int GetParameterPoolCount() const { return int(m_pool.size()); }
    BfDevelopmentParameters* GetParameterPoolItem(int index) { return &m_pool[index].parameters; }
    // Moves the file to the Trash. The entry stays when that fails.
    XpResult RemoveParameterPoolItem(int index);
    // Reads the settings folder again. To be called after a settings file was written.
    void LoadParameterPool();

    // These read and write the dictionary "Configuration". Preferences that it lacks keep their values. Load
    // fails and changes nothing when the counts of the lists are missing or a value is of the wrong kind;
    // otherwise it also empties the parameter pool.
    XpResult Load(XpIniElement* root) override;
    XpResult Save(XpIniElement* root) override;
    // The user is told when the file can't be loaded. SaveToFile then keeps a damaged file beside the new
    // one. It doesn't replace one that could not be read at all, but returns the reason.
    XpResult LoadFromFile(const XpString& path) override;
    XpResult SaveToFile(const XpString& path) override;

private:
    // What "config.xml" keeps beside the lists.
    struct Stored
    {
        int workingColorSpace = 0;
        bool useMonitorProfile = false;
        XpString monitorProfilePath;
        bool useTransparentPalette = false;
        int activePaletteAlpha = 100;
        int inactivePaletteAlpha = 70;
        bool useSimd = true;
        bool useOldEngine = false;
        bool usePreDevelopment = true;
        bool useMemoryCache = true;
        bool globalMabikiMode = false;
        XpString exportDirPath;
        XpString currentFolder;
        int defaultMode = 1;
        bool showNavigator = true;
        int gridMode = 0;
        bool showHistogram = false;
        tagTrimmingInclinationStatus trimming; // only its two switches are saved
    };
    struct Keys;

    struct PoolItem
    {
        XpString path;
        BfDevelopmentParameters parameters;
    };

    template <class T>
    T Get(T Stored::*setting) const
    {
        const std::lock_guard lock(m_mutex);
        return m_stored.*setting;
    }
    // Returns the former value.
    template <class T>
    T Set(T Stored::*setting, T value)
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_stored.*setting, std::move(value));
    }

    void ApplyEngineSwitches() const;
    void LoadApplications(const XpIniElement& entry, int count);

    mutable std::mutex m_mutex; // guards m_stored
    Stored m_stored;

    std::vector<BfExportParameters> m_applications;
    std::vector<PoolItem> m_pool;
    std::function<void()> m_redevelop;
    XpResult m_fileState = XpOK; // why "config.xml" could not be loaded; XpOK otherwise
};

inline BfConfiguration* BfGetConfiguration() // null when there is none
{
    return BfConfiguration::GetInstance();
}
