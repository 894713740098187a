#pragma once

#include <string>

#include "Question.h"

// As PNG files.
void Save(const Picture& picture, const std::string& path);
Picture Load(const std::string& path);

// Counts pixels that have none like them within a pixel in the other picture. Shows these in black, and
// others that differ in grey.
int MarkOdd(const Picture& a, const Picture& b, Picture& where);
