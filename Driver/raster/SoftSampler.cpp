/*
 * Looks up filtered texture colours for four pixels at a time, one in each lane. Sample gathers
 * four places and hands them to SampleFour, which picks mipmap levels from the steps between
 * pixels and wraps the coordinates. AddLevel then adds the weighted texels of one level to sums
 * that all steps share. Back in Sample the border fills the share no texel took, and the sums are
 * brought to 0..1.
 */
#include "SoftSampler.h"

#include <algorithm>
#include <bit>

#include "materials/VisMaterialHelper.h"

using namespace SoftLanes;

namespace {

Floats ToFloats(Ints values) {
  return __builtin_convertvector(values, Floats);
}

// What is no number becomes the lowest.
Floats Clamp(Floats values, Floats lowest, Floats highest) {
  values = values > lowest ? values : lowest;
  return values < highest ? values : highest;
}

Floats Clamp(Floats values, float lowest, float highest) {
  return Clamp(values, Floats{} + lowest, Floats{} + highest);
}

// The conversion cuts towards zero, and a true comparison is -1 in its lane: -1.25 becomes -1,
// then -2. Values must fit into an int.
Ints Floor(Floats values) {
  const Ints whole = __builtin_convertvector(values, Ints);
  return whole + (values < ToFloats(whole));
}

Floats GetFraction(Floats values) {
  // Keeps the conversion in Floor within the range of an int. Floats this large are whole anyway,
  // so their fraction is 0.
  values = Clamp(values, -0x1p30f, 0x1p30f);
  return values - ToFloats(Floor(values));
}

// Within 0.01.
Floats Log2(Floats values) {
  // The exponent gives the whole part, and a parabola bends the mantissa towards the logarithm: 6
  // is 1.5 * 4 and gives 2 + 0.5 + 0.0865. Zero gives -127 rather than infinity.
  const Ints bits = std::bit_cast<Ints>(values);
  const Floats fraction = ToFloats(bits & 0x7FFFFF) * 0x1p-23f;
  return ToFloats((bits >> 23 & 255) - 127) + fraction + 0.346f * fraction * (1 - fraction);
}

// Brings coordinates to 0..1, or near to that where there is a border.
Floats Wrap(Floats place, QORTextureWrapping wrapping, bool mirrorsOnce) {
  if (mirrorsOnce) return Clamp(place < 0 ? -place : place, 0, 1);
  if (wrapping == QORTextureRepeat) return GetFraction(place);
  // Leaves a whole texture's width on both sides, enough for both neighbours to fall outside.
  if (wrapping == QORTextureClampToBorder) return Clamp(place, -1, 2);
  if (wrapping != QORTextureMirror) return Clamp(place, 0, 1);
  // Two widths make one period: 1.25 stays 1.25 and is turned back to 0.75, while -0.25 becomes
  // 1.75 and then 0.25.
  place = 2 * GetFraction(place / 2);
  return place > 1 ? 2 - place : place;
}

// The two texels around wrapped coordinates, along one axis.
struct Neighbours {
  Neighbours(Floats place, Ints size, Ints isLinear, QORTextureWrapping wrapping) {
    // Texel centres lie at halves. With 4 texels, 0.5 becomes 1.5, so texels 1 and 2 get half
    // each.
    place = place * ToFloats(size) - (isLinear ? Floats{} + 0.5f : Floats{});
    const Ints first = Floor(place), last = size - 1;
    shares[1] = isLinear ? place - ToFloats(first) : Floats{};
    shares[0] = 1 - shares[1];
    const bool repeats = wrapping == QORTextureRepeat;
    for (int i = 0; i < 2; ++i) {
      const Ints texel = first + i, isBefore = texel<0, isBehind = texel> last;
      // Bits are chosen by mask: a texel before the start becomes the last one when repeating,
      // else 0, and one behind the end the other way round. Border texels too get a valid index,
      // since AddLevel reads them even though their share is 0.
      texels[i] = (texel & ~(isBefore | isBehind)) | (last & (repeats ? isBefore : isBehind));
      if (wrapping == QORTextureClampToBorder) shares[i] = isBefore | isBehind ? Floats{} : shares[i];
    }
  }

  Ints texels[2];
  Floats shares[2];  // none for the border
};

}  // namespace

SoftSampler::SoftSampler(std::shared_ptr<const SoftTexture> texture, QORTextureFilter magnification,
                         QORTextureFilter minification, QORTextureWrapping wrappingS,
                         QORTextureWrapping wrappingT)
    : _texture(std::move(texture)),
      _magnifiesLinearly(magnification != QORTextureNearest),
      _minifiesLinearly(minification != QORTextureNearest && minification != QORTextureNearestMipMapNearest &&
                        minification != QORTextureNearestMipMapLinear),
      _levels(Levels::Mixed),
      _wrappings{wrappingS, wrappingT} {
  if (minification == QORTextureNearest || minification == QORTextureLinear) _levels = Levels::First;
  if (minification == QORTextureNearestMipMapNearest || minification == QORTextureLinearMipMapNearest)
    _levels = Levels::Nearest;
  const SoftTexture::Level& first = _texture->GetLevelsSoFar().front();
  // A single row is a texture of one dimension: the second coordinate means nothing.
  const bool isRow = first.height == 1;
  // With one row, both neighbours fall on row 0 and their shares add up to 1, so no border mixes
  // in. The height of 0 below keeps the second coordinate out of the choice of level.
  if (isRow) _wrappings[1] = QORTextureRepeat;
  _width = static_cast<float>(first.width);
  _height = isRow ? 0 : static_cast<float>(first.height);
}

SoftSampler::SoftSampler(std::shared_ptr<const SoftTexture> texture, const VisMaterialTextureSampler& sampler)
    : SoftSampler(std::move(texture),
                  VisMaterialHelper::ToLegacyTextureFilter(sampler.magFilter, sampler.eNone),
                  VisMaterialHelper::ToLegacyTextureFilter(sampler.minFilter, sampler.mipFilter),
                  VisMaterialHelper::ToLegacyTextureWrapping(sampler.wrapU),
                  VisMaterialHelper::ToLegacyTextureWrapping(sampler.wrapV)) {
  _mirrorsOnce[0] = sampler.wrapU == sampler.eMirrorOnce;
  _mirrorsOnce[1] = sampler.wrapV == sampler.eMirrorOnce;
  // Otherwise the border stays zero, and Sample skips its part.
  if (sampler.wrapU == sampler.eClampToBorder || sampler.wrapV == sampler.eClampToBorder)
    _border = Load<Floats>(sampler.borderColor.RGBA());
}

// Sums of the channels as they stand in a texel; the alpha as if it stood in the lowest byte.
struct SoftSampler::Colors {
  Floats red{}, green{}, blue{}, alpha{};
  Floats inside{};  // the share that is not the border's
};

// Each lane may read another level, so sizes and lines are fetched lane by lane. The levels must
// exist and have their texels by now.
inline void SoftSampler::AddLevel(Ints level, Floats s, Floats t, Ints isLinear, Floats share,
                                  Colors& colors) const {
  const SoftTexture::Level* const all = _texture->GetLevelsSoFar().data();
  const SoftTexture::Level* const levels[] = {all + level[0], all + level[1], all + level[2], all + level[3]};
  const Ints widths = {levels[0]->width, levels[1]->width, levels[2]->width, levels[3]->width};
  const Ints heights = {levels[0]->height, levels[1]->height, levels[2]->height, levels[3]->height};
  const Neighbours columns(s, widths, isLinear, _wrappings[0]), rows(t, heights, isLinear, _wrappings[1]);
  colors.inside += share * (rows.shares[0] + rows.shares[1]) * (columns.shares[0] + columns.shares[1]);
  for (int y = 0; y < 2; ++y) {
    const uint32_t* lines[Lanes];
    for (int i = 0; i < Lanes; ++i)
      lines[i] = levels[i]->texels.get() + ptrdiff_t{rows.texels[y][i]} * levels[i]->width;
    for (int x = 0; x < 2; ++x) {
      const auto get = [&](int i) { return static_cast<int32_t>(lines[i][columns.texels[x][i]]); };
      const Ints texels = {get(0), get(1), get(2), get(3)};
      const Floats weight = share * rows.shares[y] * columns.shares[x];
      // Channels are not shifted down here, which saves work for each texel; Scales in Sample
      // makes up for it.
      colors.red += ToFloats(texels & 0xFF) * weight;
      colors.green += ToFloats(texels & 0xFF00) * weight;
      colors.blue += ToFloats(texels & 0xFF0000) * weight;
      // The shift copies the sign bit downwards, so the mask has to follow it.
      colors.alpha += ToFloats(texels >> 24 & 0xFF) * weight;
    }
  }
}

inline void SoftSampler::SampleFour(const SoftTriangle::Sample* const (&places)[Lanes],
                                    Colors& colors) const {
  using Sample = SoftTriangle::Sample;
  const auto get = [&](Floats Sample::*member, int axis) {
    return Floats{(places[0]->*member)[axis], (places[1]->*member)[axis], (places[2]->*member)[axis],
                  (places[3]->*member)[axis]};
  };
  const auto getSquare = [&](Floats Sample::*step) {
    const Floats across = get(step, 0) * _width, up = get(step, 1) * _height;
    return across * across + up * up;
  };
  // The level whose texels are as large as the pixel.
  const Floats alongX = getSquare(&Sample::perX), alongY = getSquare(&Sample::perY);
  // Half the logarithm of the square is that of the length: a step of 4 texels gives 16, then 4,
  // then level 2.
  const Floats wanted = Log2(alongX > alongY ? alongX : alongY) * 0.5f;
  // Subtracting the flag from 0 makes a mask of all ones or none. Above 0 a pixel spans more than
  // one texel, which is minification.
  const Ints isLinear = wanted > 0 ? Ints{} - _minifiesLinearly : Ints{} - _magnifiesLinearly;
  const size_t last = _levels == Levels::First ? 0 : _texture->GetLevelsSoFar().size() - 1;
  const Floats detail = Clamp(wanted, 0, static_cast<float>(last));
  // The conversion cuts off the fraction, so the added half rounds to the nearest level. At the
  // last level detail is whole, and neither this nor the mixing goes past the end.
  const Ints level = __builtin_convertvector(_levels == Levels::Nearest ? detail + 0.5f : detail, Ints);
  const Floats coarser = _levels == Levels::Mixed ? detail - ToFloats(level) : Floats{};
  // Must come before AddLevel, which reads the texels of this level.
  if (IsAny(level == 0)) _texture->MakeFirstLevel();

  const Floats s = Wrap(get(&Sample::value, 0), _wrappings[0], _mirrorsOnce[0]),
               t = Wrap(get(&Sample::value, 1), _wrappings[1], _mirrorsOnce[1]);
  AddLevel(level, s, t, isLinear, 1 - coarser, colors);
  // A true lane is -1, so subtracting it moves one level on: a detail of 1.25 takes 0.75 of level
  // 1 and 0.25 of level 2. Lanes that don't mix stay at their level with share 0.
  if (const Ints mixes = coarser > 0; IsAny(mixes)) AddLevel(level - mixes, s, t, isLinear, coarser, colors);
}

[[gnu::flatten]] void SoftSampler::Sample(const SoftTriangle::Sample* places, int count,
                                          Floats* colors) const {
  for (int first = 0; first < count; first += Lanes) {
    // Lanes past the end repeat the last place: of 6 places the second round takes 4, 5, 5, 5 and
    // writes two colours.
    const auto at = [&](int lane) { return places + std::min(first + lane, count - 1); };
    Colors sums;
    SampleFour({at(0), at(1), at(2), at(3)}, sums);
    if (IsAny(_border != 0)) {
      const Floats outside = Clamp(1 - sums.inside, 0, 1) * 255;
      // The border must be weighed by its alpha as the texels are, because the division below
      // applies to both.
      const Floats colored = _texture->IsWeighed() ? outside * _border[3] : outside;
      sums.red += colored * _border[0];
      sums.green += colored * (_border[1] * 0x1p8f);
      sums.blue += colored * (_border[2] * 0x1p16f);
      sums.alpha += outside * _border[3];
    }
    if (_texture->IsWeighed()) {
      // Undoes the weighing after filtering: red and alpha sums of 127.5 give full red at half
      // alpha. The lower limit of 1 avoids a division by zero.
      const Floats weight = 255 / Clamp(sums.alpha, 1, 255);
      sums.red *= weight, sums.green *= weight, sums.blue *= weight;
    }
    if (!HasAlpha()) sums.alpha = Floats{} + 255;
    constexpr Floats Scales = Floats{1, 0x1p-8f, 0x1p-16f, 1} / 255;
    for (int i = 0; i < Lanes && first + i < count; ++i)
      colors[first + i] = Floats{sums.red[i], sums.green[i], sums.blue[i], sums.alpha[i]} * Scales;
  }
}
