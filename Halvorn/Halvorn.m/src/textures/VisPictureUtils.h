#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORPixelImage;

// Compares pictures, forgiving small differences of colour and features that moved by a few pixels.
class QOR_EXPORT VisPictureUtils {
 public:
  enum ECompareMode : int32_t {
    eCompareOneWay = 0,   // a pixel of the second picture must be found nearby in the first
    eCompareBothWays = 1  // and that of the first in the second
  };

  // Errors are differences of a channel, from 0 to 1 for bytes.
  struct QOR_EXPORT ErrorInfo {
    ErrorInfo() = default;
    ErrorInfo(const ErrorInfo& other) { *this = other; }
    ErrorInfo& operator=(const ErrorInfo& other);
    ~ErrorInfo() { Reset(); }
    void Reset();

    QORPixelImage* errorImage = nullptr;  // the differences of the pixels in error; holds a reference
    float maxError = 0;
    float meanError = 0;    // of the pixels in error
    uint32_t maxShift = 0;  // the farthest that a pixel was looked for
    uint32_t errorCount = 0;
  };

  // Whether at most maxErrorCount pixels differ by more than the tolerance and have no match within the
  // radius. Takes RGB, RGBA and the floating formats, and cube maps, each of whose faces is judged by itself.
  // Pictures of different size, kind or format don't match. An error image that the info holds is drawn into
  // when it has the size and format, else replaced.
  static bool Compare(const QORPixelImage& first, const QORPixelImage& second, ECompareMode mode,
                      float tolerance, unsigned radius, unsigned maxErrorCount, ErrorInfo* info = nullptr);

  // A grey picture, white where the error image is not black, which the caller releases. Null for a cube map
  // and without an image.
  static QORPixelImage* CreateErrorLocalization(const ErrorInfo& info);
  static QORPixelImage* CreateErrorLocalization(const QORPixelImage& errorImage);
};
