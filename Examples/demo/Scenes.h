#pragma once

#include <string>

// A gear train in its housing: in perspective, and as a drawing in four views. Writes PNG files into the
// folder; false when that fails or when there is no graphics driver.
bool DrawScenes(const std::string& folder);
