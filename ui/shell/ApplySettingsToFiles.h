#pragma once

#include "XpChosenFile.h"

#include <vector>

class BcImageSaveSettings;
class BfDevelopmentParameters;
class QWidget;

// Stores the settings in the raw files among them, as a new version of each, and shows the progress. The user
// is told of the others.
void ApplySettingsToFiles(BcImageSaveSettings& worker, const std::vector<XpChosenFile>& files,
                          const BfDevelopmentParameters& settings, QWidget* window);
