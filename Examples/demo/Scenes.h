#pragma once

#include <string>

// A gear train in its housing: in perspective, and as a drawing in four views. Writes PNG files into the
// folder, and the scene itself; false when that fails or when there is no graphics driver.
bool DrawScenes(const std::string& folder);
// The picture in perspective, of the scene in the file.
bool DrawFile(const std::string& file, const std::string& picture);
