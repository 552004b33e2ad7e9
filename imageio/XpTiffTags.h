#pragma once

#include <cstdint>

// Numbers of tags that several source files use. Others stand where they are used.

constexpr uint16_t tagStripOffsets = 273;
constexpr uint16_t tagOrientation = 274;
constexpr uint16_t tagStripLengths = 279;
constexpr uint16_t tagSoftware = 305;
constexpr uint16_t tagDateTime = 306;
constexpr uint16_t tagTileOffsets = 324;
constexpr uint16_t tagSubIfds = 330;
constexpr uint16_t tagJpegOffset = 513;
constexpr uint16_t tagJpegLength = 514;
constexpr uint16_t tagXmp = 700;
constexpr uint16_t tagExif = 34665;
constexpr uint16_t tagDateTimeOriginal = 36867;
constexpr uint16_t tagMakerNote = 37500;
constexpr uint16_t tagLayers = 37724;
constexpr uint16_t tagColorSpace = 40961;
constexpr uint16_t tagInteroperability = 40965;
constexpr uint16_t tagDngPrivateData = 50740;

// In maker notes.
constexpr uint16_t tagMakerPreview = 0x2001;
constexpr uint16_t tagMakerRating = 0x2002;
constexpr uint16_t tagMakerDate = 0x3000;
constexpr uint16_t tagMakerLensNumber = 0xB027;
constexpr uint16_t tagMakerLens = 0xB02A;

// In raw files.
constexpr uint16_t tagStoredSettings = 0x7241;
constexpr uint16_t tagVersions = 0xD001;
