#pragma once

#include <string>

// The balls of the materials under a lamp; and the same scene once its materials, lamp and camera have gone
// through documents. Writes two PNG files into the folder, where DrawMaterials has left its effect; false
// when that fails.
bool DrawDocuments(const std::string& folder);
