#pragma once

#include "BfDevelopmentParameters.h"

#include <optional>

// Development settings on their way from one picture to another. For the main thread. The user is told of
// what can't be read. The open picture takes them with BfViewDevelopment::ApplyParameters.

// The type under which the settings lie on the clipboard, as a property list.
inline constexpr char settingsClipboardType[] = "Quor Raw Format Development Parameters";

XpResult CopySettings(const BfDevelopmentParameters& settings);
// Returns nothing when the clipboard holds no settings.
std::optional<BfDevelopmentParameters> GetCopiedSettings();
std::optional<BfDevelopmentParameters> LoadSettingsFile(const XpString& path);
// Returns the settings of the current version in a raw file.
std::optional<BfDevelopmentParameters> ReadStoredSettings(const XpString& rawFile);
