#pragma once

#include "XpFileType.h"

#include <QString>

#include <initializer_list>

// Returns a filter for the toolkit's file dialogs, with all extensions that files of these types can have.
// `name` is the key of the filter's text.
QString MakeFileFilter(const char* name, std::initializer_list<XpFileType> types);
