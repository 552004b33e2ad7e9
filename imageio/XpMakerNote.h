#pragma once

#include "XpGeometry.h"
#include "XpString.h"

class XpTiffTagData;
class XpTiffTagManager;

// Some values in a maker note describe the file itself, and may be wrong in another that is made from it.

// Sets the copy of the date in maker tag 0x3000 to `date`, an Exif date, if it still equals that of IFD0.
void UpdateMakerNoteDate(XpTiffTagManager* tags, const XpString& date);

// Whether maker tag 0x1003 names this size of the picture, and a frame that lies inside.
bool MakerTag1003MatchesSize(const XpSize& size, const XpTiffTagManager& tags);

// Whether a raw file with this text in its Software tag is of the first generation, which has to be converted
// before the engine can read it.
bool IsFirstGeneration(std::string_view software);

// The size of the pictures of an early camera, which doesn't write it into its files; empty for others.
XpSize GetPictureSizeOfModel(const XpString& model);

// Whether maker tag 0x3000 names this size. One that is too short to name any always matches.
bool MakerTag3000MatchesSize(const XpSize& size, const XpTiffTagData& tag);
