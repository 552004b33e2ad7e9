#pragma once

#include "XpFileType.h"

#include <QString>

#include <initializer_list>

// For the toolkit's file dialogs: lists all files of these types, whatever extension they have. The name is a
// key of the texts.
QString MakeFileFilter(const char* name, std::initializer_list<XpFileType> types);
