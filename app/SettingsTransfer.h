#pragma once

#include "BfDevelopmentParameters.h"
#include "XpSharedPtr.h"

#include <optional>

class BfDocument;

// Development settings on their way from one picture to another. For the main thread.

// The name under which they lie on the clipboard, as a property list.
inline constexpr char settingsClipboardType[] = "Quor Raw Format Development Parameters";

XpResult CopySettings(const BfDevelopmentParameters& settings);
// What was copied last; nothing when there is nothing, or when the user has been told that it can't be read.
std::optional<BfDevelopmentParameters> GetCopiedSettings();
// As a settings file holds them. Of a file that can't be read the user is told.
std::optional<BfDevelopmentParameters> LoadSettingsFile(const XpString& path);
// Those of the current version in a raw file.
std::optional<BfDevelopmentParameters> ReadStoredSettings(const XpString& rawFile);

// One undo step. The picture keeps its style if it doesn't offer that of the settings.
void ApplySettings(const XpSharedPtr<BfDocument>& document, const BfDevelopmentParameters& settings);
