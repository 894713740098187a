#pragma once

#include <functional>
#include <string>

class QORCompoundFile;

// A tessellated-geometry file whose streams were changed, with the checksum of what they hold now. The
// function gets each stream with its path, such as "SceneGraph/MainDataStream".
std::string Forge(const std::string& file,
                  const std::function<void(const std::string& path, std::string& bytes)>& change);

// The bytes of such a file, with the checksum of what it holds now. Empty when it can't be written.
std::string SaveForged(QORCompoundFile& file);
