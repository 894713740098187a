#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Order-independent transparency: what waits until all of it is there, and is then mixed pixel by pixel from
// far to near. Several threads may add to it at once, each in bands of pixels of its own.
class SoftLayers {
 public:
  // Of a picture whose bands have so many pixels; the last one may have fewer.
  void SetPicture(uint32_t* colors, float* depths, size_t pixelCount, size_t bandSize);
  void Begin() { _bands.resize(_mixedDepths.size()); }
  // What hides what lies behind it leaves its depth, and doesn't show if something has come before it since.
  void Add(size_t place, float z, uint32_t color, bool hides);
  void End();
  void Drop() { _bands.clear(); }

  // Of the nearest that was mixed in each pixel and hides nothing.
  void ForgetDepths();
  void ForgetDepths(size_t first, size_t count);
  void AddDepths(std::vector<float>& nearest) const;

 private:
  // What waits for one pixel; 0 ends the chain.
  struct Fragment {
    uint32_t next;
    float z;
    uint32_t color;
  };
  // Empty until something waits there.
  struct Band {
    std::vector<Fragment> fragments;  // the first one stands for none
    uint32_t lastHiding = 0;
    std::vector<uint32_t> last;  // of each pixel
  };

  void Mix(size_t band);

  uint32_t* _colors = nullptr;
  float* _depths = nullptr;
  size_t _bandSize = 1;
  std::vector<Band> _bands;
  std::vector<std::vector<float>> _mixedDepths;  // in each band; empty until there is some
};
