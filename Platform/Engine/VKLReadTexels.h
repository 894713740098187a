#pragma once

#include <any>
#include <functional>
#include <string>
#include <string_view>

#include "Engine/VKLTexture.h"

namespace VKL {

// Knows which texels in memory came from which file, or picture in a scene file. Textures of equal files
// share them, and images of equal pictures, each until it changes; so whoever keeps something for texels
// keeps it once for all who show the picture.
class QOR_EXPORT vReadTexels {
 public:
  struct Texels {
    vSharedBytes bytes;  // null for what nobody is to share
    std::any about;      // what else the reader found out
  };

  // What is still in memory of a file that held these bytes, or else what `read` answers. Only files of one
  // kind are alike.
  static Texels Get(std::string_view file, const std::string& kind, const std::function<Texels()>& read);
  // Whether nobody else has these texels, or will get them.
  static bool TakeOver(const vSharedBytes& texels);
};

}  // namespace VKL
