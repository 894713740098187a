#pragma once

#include <functional>
#include <string>

// A tessellated-geometry file whose streams were changed, with the checksum of what they hold now. The
// function gets each stream with its path, such as "SceneGraph/MainDataStream".
std::string Forge(const std::string& file,
                  const std::function<void(const std::string& path, std::string& bytes)>& change);
