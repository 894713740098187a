/*
 * Compares two pictures pixel by pixel, with a tolerance and an optional search among neighbours,
 * and records the differences as numbers and as an error image. Compare rejects pictures that
 * differ in size, format or kind, provides an error image where needed and passes on to
 * Comparison, which works on bytes or floats. Cube maps take the same way face by face, and their
 * numbers are merged. The info holds a reference to its error image, which CreateErrorLocalization
 * can turn into a mask.
 */
#include "textures/VisPictureUtils.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "textures/QORVizCubicEnvMap.h"

namespace {

using ErrorInfo = VisPictureUtils::ErrorInfo;

struct Size {
  explicit Size(const QORPixelImage& image) { image.GetSize(width, height); }
  bool operator==(const Size&) const = default;
  int width = 0, height = 0;
};

// The tolerance is a share of 255 for byte pictures and taken as it is for floating ones. With
// radius 0 a pixel is compared only with its counterpart. Up to maxErrorCount errors still make a
// match.
struct Rules {
  bool isBothWays;
  float tolerance;
  unsigned radius, maxErrorCount;
};

bool IsCubeMap(const QORPixelImage& image) {
  // Compare casts to the cube map class on the strength of this answer.
  return image.GetMetaObject()->IsAKindOf(QORVizCubicEnvMap::MetaObject());
}

// Takes over the reference.
void SetErrorImage(ErrorInfo& info, QORPixelImage* image) {
  if (info.errorImage) info.errorImage->Release();
  info.errorImage = image;
}

// Two pictures with channels of one type. Errors are counted in the units of that type.
template <class Channel>
class Comparison {
 public:
  // For bytes a tolerance of 0.01 becomes 2.55 and is cut to 2, so a difference of 3 is the first
  // error. Byte differences are whole numbers, so the cut loses nothing.
  Comparison(const Channel* first, const Channel* second, Size size, int channels, const Rules& rules)
      : _first(first),
        _second(second),
        _size(size),
        _channels(channels),
        _rules(rules),
        _tolerance(Unit == 1 ? rules.tolerance : std::trunc(rules.tolerance * Unit)) {}

  // Fills the numbers of the info, and the pixels in error of `errors`, which may be null.
  bool Run(Channel* errors, ErrorInfo& info) const {
    float largest = 0;
    double sum = 0;
    for (int y = 0; y < _size.height; ++y) {
      for (int x = 0; x < _size.width; ++x) {
        const size_t at = Offset(x, y);
        float error = Distance(_first + at, _second + at);
        // The search runs only for pixels over the tolerance. It lowers the error even when it
        // fails, so the numbers tell the distance to the best neighbour, while the error image
        // gets the difference to the counterpart.
        if (error > _tolerance && !IsFoundNearby(x, y, error, info.maxShift)) {
          for (int c = 0; errors && c < _channels; ++c)
            errors[at + c] = static_cast<Channel>(Difference(_first[at + c], _second[at + c]));
          sum += error;
          ++info.errorCount;
        }
        // Pixels that pass count too, so maxError can be above 0 without a single error.
        largest = std::max(largest, error);
      }
    }
    info.maxError = largest / Unit;
    // The mean is taken over the pixels in error, not over the picture: byte errors of 51 and 102
    // give 153 / 255 / 2, or 0.3.
    if (info.errorCount) info.meanError = static_cast<float>(sum / Unit / info.errorCount);
    return info.errorCount <= _rules.maxErrorCount;
  }

 private:
  static constexpr float Unit = std::is_integral_v<Channel> ? 255 : 1;

  // Counts channels, not bytes. The cast comes before the multiplication so that large pictures do
  // not overflow an int.
  size_t Offset(int x, int y) const { return (static_cast<size_t>(y) * _size.width + x) * _channels; }

  // What is no number matches only its like.
  static float Difference(float a, float b) {
    if (std::isnan(a) != std::isnan(b)) return std::numeric_limits<float>::infinity();
    // Two values that are no number fail both comparisons and give 0; so do equal infinities, for
    // which a subtraction would not.
    return a < b ? b - a : a > b ? a - b : 0;
  }

  // The worst channel decides; channels are not added up.
  float Distance(const Channel* a, const Channel* b) const {
    float distance = 0;
    for (int c = 0; c < _channels; ++c) distance = std::max(distance, Difference(a[c], b[c]));
    return distance;
  }

  // Lowers the error to that of the most similar neighbour.
  bool IsFoundNearby(int x, int y, float& error, uint32_t& maxShift) const {
    // Limited to the longer side, which already covers the picture and keeps the sums with x and y
    // small for a huge radius.
    const int reach =
        static_cast<int>(std::min<unsigned>(_rules.radius, std::max(_size.width, _size.height)));
    const size_t at = Offset(x, y);
    // In one-way mode this starts as true, and the search in the other direction is never
    // evaluated.
    bool isFound = false, isFoundBack = !_rules.isBothWays;
    // Stays at the full radius when no neighbour matches, so a real error raises maxShift to the
    // radius.
    uint32_t shift = _rules.radius;
    for (int v = std::max(y - reach, 0); v <= std::min(y + reach, _size.height - 1); ++v) {
      for (int u = std::max(x - reach, 0); u <= std::min(x + reach, _size.width - 1); ++u) {
        const float distance = Distance(_second + at, _first + Offset(u, v));
        error = std::min(error, distance);
        if (distance <= _tolerance) {
          isFound = true;
          // The larger of the two steps counts: 2 to the right and 1 up is a shift of 2.
          shift = std::min<uint32_t>(shift, std::max(std::abs(u - x), std::abs(v - y)));
        }
        isFoundBack = isFoundBack || Distance(_first + at, _second + Offset(u, v)) <= _tolerance;
      }
    }
    maxShift = std::max(maxShift, shift);
    return isFound && isFoundBack;
  }

  const Channel *_first, *_second;
  Size _size;
  int _channels;
  Rules _rules;
  float _tolerance;
};

bool AreAlike(const QORPixelImage& a, const QORPixelImage& b) {
  return Size(a) == Size(b) && a.GetFormat() == b.GetFormat();
}

// The pictures, and the error image if the info has one, are alike.
bool ComparePixels(const QORPixelImage& first, const QORPixelImage& second, const Rules& rules,
                   ErrorInfo& info) {
  // Only the numbers start again; the error image has been prepared by the caller.
  info.maxError = info.meanError = 0;
  info.maxShift = info.errorCount = 0;
  QORPixelImage* const image = info.errorImage;
  const auto run = [&]<class Channel>(const Channel* a, const Channel* b, Channel* errors) {
    // A pixel of 12 bytes has 3 float channels.
    const int channels = first.GetBytesPerPixel() / static_cast<int>(sizeof(Channel));
    // Pictures that offer no pixels of the wanted type do not match, and the numbers stay 0.
    return a && b && Comparison<Channel>(a, b, Size(first), channels, rules).Run(errors, info);
  };
  if (first.GetFormat() == RGB || first.GetFormat() == RGBA)
    return run(first.GetPixelsToRead(), second.GetPixelsToRead(),
               image ? image->GetPixelsToModify() : nullptr);
  return run(first.GetFloatingPixelsToRead(), second.GetFloatingPixelsToRead(),
             image ? image->GetFloatingPixelsToModify() : nullptr);
}

bool CompareCubeMaps(const QORVizCubicEnvMap& first, const QORVizCubicEnvMap& second, const Rules& rules,
                     ErrorInfo* info) {
  constexpr int FaceCount = 6;
  const Size size(first);
  auto* const errors = info ? new QORVizCubicEnvMap(size.width, size.height, first.GetFormat()) : nullptr;
  // The info owns the new map from here on, so the early return in the loop needs no clean-up.
  if (info) SetErrorImage(*info, errors);
  bool isMatch = true;
  for (int i = 0; i < FaceCount; ++i) {
    const auto side = static_cast<QORViz_CubeMap>(i);
    const QORPixelImage *const a = first.GetFace(side), *const b = second.GetFace(side);
    // A face that is missing from both maps is no match either.
    if (!a || !b || !AreAlike(*a, *b)) return false;
    ErrorInfo face;
    if (errors) {
      auto* const image = new QORVizFacePixelImage(Size(*a).width, Size(*a).height, side, a->GetFormat());
      errors->AddFace(image);
      face.errorImage = image;
    }
    // No short cut on a mismatch, so the error images of later faces are filled too. The limit
    // holds for each face: with a limit of 10, six faces with 10 errors each still match.
    isMatch &= ComparePixels(*a, *b, rules, face);
    if (!info) continue;
    info->errorCount += face.errorCount;
    info->maxShift = std::max(info->maxShift, face.maxShift);
    info->maxError = std::max(info->maxError, face.maxError);
    info->meanError += face.meanError;
  }
  if (info) info->meanError /= FaceCount;
  return isMatch;
}

}  // namespace

ErrorInfo& ErrorInfo::operator=(const ErrorInfo& other) {
  // Comes before the exchange, which releases the old image; otherwise assigning an info to itself
  // could destroy the image it keeps.
  if (other.errorImage) other.errorImage->AddRef();
  SetErrorImage(*this, other.errorImage);
  maxError = other.maxError, meanError = other.meanError;
  maxShift = other.maxShift, errorCount = other.errorCount;
  return *this;
}

void ErrorInfo::Reset() {
  SetErrorImage(*this, nullptr);
  maxError = meanError = 0;
  maxShift = errorCount = 0;
}

bool VisPictureUtils::Compare(const QORPixelImage& first, const QORPixelImage& second, ECompareMode mode,
                              float tolerance, unsigned radius, unsigned maxErrorCount, ErrorInfo* info) {
  // Returns before the info is touched, so it still holds what it had.
  if (!AreAlike(first, second) || IsCubeMap(first) != IsCubeMap(second)) return false;
  const Rules rules{mode == eCompareBothWays, tolerance, radius, maxErrorCount};
  if (IsCubeMap(first)) {
    return CompareCubeMaps(static_cast<const QORVizCubicEnvMap&>(first),
                           static_cast<const QORVizCubicEnvMap&>(second), rules, info);
  }
  // An image from an earlier call is used again if it has the right size and format and is not a
  // cube map.
  if (info && (!info->errorImage || !AreAlike(*info->errorImage, first) || IsCubeMap(*info->errorImage))) {
    const Size size(first);
    SetErrorImage(*info, first.GetFloatingPixelsToRead()
                             ? new QORTexturePixelImage(size.width, size.height, first.GetFormat())
                             : new QORPixelImage(size.width, size.height, first.GetFormat()));
  }
  // Takes the numbers when nobody asks for them, so that ComparePixels needs no test for null;
  // having no image, it also saves writing one.
  ErrorInfo unasked;
  return ComparePixels(first, second, rules, info ? *info : unasked);
}

QORPixelImage* VisPictureUtils::CreateErrorLocalization(const ErrorInfo& info) {
  return info.errorImage ? CreateErrorLocalization(*info.errorImage) : nullptr;
}

QORPixelImage* VisPictureUtils::CreateErrorLocalization(const QORPixelImage& errorImage) {
  const QORMMPIBuffer* const buffer = errorImage.GetPixelsBufferToRead();
  const int bytes = errorImage.GetBytesPerPixel();
  // A cube map keeps its pixels in its faces and has none of its own to scan.
  if (IsCubeMap(errorImage) || !buffer || bytes == 0) return nullptr;
  const Size size(errorImage);
  auto* const mask = new QORPixelImage(size.width, size.height, L);
  unsigned char* const marks = mask ? mask->GetPixelsToModify() : nullptr;
  if (!marks) {
    if (mask) mask->Release();
    return nullptr;
  }
  const unsigned char* pixel = buffer->GetBufferForRead();
  // Looks at raw bytes, so no format has to be decoded: bytes 0, 0, 3 give 255, and 0, 0, 0 give
  // 0. An alpha channel counts like the others.
  for (size_t i = 0; i < static_cast<size_t>(size.width) * size.height; ++i, pixel += bytes)
    marks[i] = std::any_of(pixel, pixel + bytes, [](unsigned char byte) { return byte != 0; }) ? 255 : 0;
  return mask;
}
