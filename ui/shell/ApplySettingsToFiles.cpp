#include "ApplySettingsToFiles.h"

#include "BcImageSaveSettings.h"
#include "ProgressDialogController.h"

void ApplySettingsToFiles(BcImageSaveSettings& worker, const std::vector<XpChosenFile>& files,
                          const BfDevelopmentParameters& settings, QWidget* window)
{
    ProgressDialogController progress(ProgressJob::ApplySettings, int(files.size()), window);
    if (worker.SaveSettings({files, settings}) == XpOK)
        progress.exec();
}
