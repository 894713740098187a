#pragma once

#include <string>

// An assembly with instanced parts, edges, textured materials, lights, a camera and an ambiance. Writes a PNG
// file and an exchange package into the folder; false when that fails.
bool DrawAssembly(const std::string& folder);
// What another program sees of the package, through the camera that it holds.
bool DrawPackage(const std::string& package, const std::string& picture);
