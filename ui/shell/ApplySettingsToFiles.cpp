#include "ApplySettingsToFiles.h"

#include "BcImageSaveSettings.h"
#include "ProgressDialogController.h"

void ApplySettingsToFiles(BcImageSaveSettings& worker, const std::vector<XpString>& rawFiles,
                          const BfDevelopmentParameters& settings, QWidget* window)
{
    ProgressDialogController progress(ProgressJob::ApplySettings, int(rawFiles.size()), window);
    if (worker.SaveSettings({rawFiles, settings}) == XpOK)
        progress.exec();
}
