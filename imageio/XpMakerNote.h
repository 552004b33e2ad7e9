#pragma once

#include "XpGeometry.h"
#include "XpString.h"

class XpTiffTagData;
class XpTiffTagManager;

// The records of the maker note that describe one file and have to follow when another is made from it.

// Moves the date copy in maker tag 0x3000 to `date`, an Exif date, if it still is that of the picture.
void UpdateMakerNoteDate(XpTiffTagManager* tags, const XpString& date);

// Whether maker tag 0x1003 belongs to a picture of this size, with its frame inside.
bool MakerTag1003MatchesSize(const XpSize& size, const XpTiffTagManager& tags);

// Whether a raw file of this camera software is of the first generation, which has to be converted before
// anybody can read it.
bool IsFirstGeneration(std::string_view software);

// The size of the pictures of an early camera, which doesn't write it into its files; empty for others.
XpSize GetPictureSizeOfModel(const XpString& model);

// Whether maker tag 0x3000 names this size. One that is too short to name any always matches.
bool MakerTag3000MatchesSize(const XpSize& size, const XpTiffTagData& tag);
