#pragma once

#include "System/QORExport.h"

struct FT_FaceRec_;
struct FT_LibraryRec_;

// As FT_New_Face, but the file is read, not mapped: one that is cut short later lacks glyphs and does no
// harm.
QOR_EXPORT int QOROpenFreeTypeFace(FT_LibraryRec_* library, const char* path, long index, FT_FaceRec_** face);
