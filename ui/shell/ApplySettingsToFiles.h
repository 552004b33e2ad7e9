#pragma once

#include "XpChosenFile.h"

#include <vector>

class BcImageSaveSettings;
class BfDevelopmentParameters;
class QWidget;

// Stores the settings in the raw files among `files`, as a new version of each, and shows the progress. Tells
// the user which files were left out, unless they have stopped the work.
void ApplySettingsToFiles(BcImageSaveSettings& worker, const std::vector<XpChosenFile>& files,
                          const BfDevelopmentParameters& settings, QWidget* window);
