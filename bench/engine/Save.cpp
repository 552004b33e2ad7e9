#include "Camera.h"
#include "IVmRendererCallback.h"
#include "OpenImage.h"
#include "ScratchFolder.h"
#include "VmEngine.h"
#include "VmRenderRequest.h"

#include <benchmark/benchmark.h>

using namespace quor_velmic;

namespace {

constexpr int versionCount = 3;

// A file of 24 million samples with three versions: the camera's, and two of other exposures.
class SavedFile
{
public:
    SavedFile()
    {
        m_isGood = BenchmarkFile().Save(m_path.c_str()) && InitializeEngine() == 0;
        std::FILE* file = std::fopen(m_path, "rb");
        m_isGood = m_isGood && !OpenImage(m_image, file, VmImageTypePNX) && !m_image->Load(file);
        std::fclose(file);
        while (m_isGood && m_image->GetVersionCount() > 1)
            m_image->RemoveVersion(1);
        while (m_isGood && m_image->GetVersionCount() < versionCount) {
            VmUserParameter version = *m_image->GetVersion(0);
            version.Exposure = 100 * m_image->GetVersionCount();
            m_isGood = m_image->AddVersion(version) == VmErrorNone;
        }
        if (m_isGood)
            m_image->SetCurrentVersion(0);
    }
    ~SavedFile() { TerminateEngine(); }

    bool IsGood() const { return m_isGood; }
    IVmImage& Image() { return *m_image; }
    const char* Path() const { return m_path; }

private:
    ScratchFolder m_folder;
    XpString m_path = m_folder / "a.kt2";
    std::unique_ptr<IVmImage> m_image;
    bool m_isGood = false;
};

// The part of a save that can't be left out: its new versions must be developed.
void DevelopThreeVersions(benchmark::State& state)
{
    SavedFile file;
    if (!file.IsGood()) {
        state.SkipWithError("the file does not open");
        return;
    }
    for (auto _ : state) {
        for (int i = 0; i < versionCount; ++i) {
            VmRenderRequest request;
            request.image = &file.Image();
            request.parameter = file.Image().GetVersion(i);
            request.requestWord = VmImageTypePNX | VmRenderModeFull;
            VmHandle handle = 0;
            if (StartRendering(&request, &handle))
                state.SkipWithError("the picture could not be developed");
            WaitRendering(handle);
        }
    }
}

void SaveThreeVersions(benchmark::State& state)
{
    SavedFile file;
    if (!file.IsGood()) {
        state.SkipWithError("the file does not open");
        return;
    }
    for (auto _ : state)
        if (SaveAsPnx(file.Path(), file.Path(), "Luvara Ver. 4.2", &file.Image(), nullptr))
            state.SkipWithError("the file could not be saved");
}

BENCHMARK(DevelopThreeVersions)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SaveThreeVersions)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
