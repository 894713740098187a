#pragma once

#include <cstdint>

class IVisTexturePtr;
class QORPixelImage;

// What the images of one document may take: any number of them may name the same bytes, and each may be a
// blank picture, which says little and fills much.
class StrovImageBudget {
 public:
  // Whether a further image of so many bytes may be decoded.
  bool Take(uint64_t bytes, uint64_t documentSize);
  // What came of it; null for nothing.
  void Count(const QORPixelImage* image);
  void Count(const IVisTexturePtr& texture);

 private:
  uint64_t _bytes = 0, _pixels = 0;
};
