#pragma once

#include "XpString.h"

#include <vector>

class BcImageSaveSettings;
class BfDevelopmentParameters;
class QWidget;

// Stores the settings in raw files, as a new version of each, and shows the progress.
void ApplySettingsToFiles(BcImageSaveSettings& worker, const std::vector<XpString>& rawFiles,
                          const BfDevelopmentParameters& settings, QWidget* window);
