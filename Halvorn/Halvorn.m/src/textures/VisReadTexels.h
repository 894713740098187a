#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "textures/VisTexture.h"

// Knows which texels in memory came from which file. Textures of equal files share them, each until it
// changes; so whoever keeps something for texels keeps it once for all who show the picture.
class VisReadTexels {
 public:
  using Content = VisTexture::CPUDataWithHeader;

  // What is still in memory of a file that held these bytes, or else what `read` answers. Only files of one
  // kind are alike.
  static Content Get(std::string_view file, const std::string& kind, const std::function<Content()>& read);
  // Whether nobody else has these texels, or will get them.
  static bool TakeOver(const VKL::vSharedBytes& texels);
};
