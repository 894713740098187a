/*
 * Paints a ground plane, its grid and the land up to the horizon by casting a ray through each
 * pixel and meeting the plane in the frame of the eye. The constructor settles the axes, the
 * radius and three colours once; alpha 0 in a colour turns that part off. Drawing goes from Cast,
 * which gives a place and a share of the radius, through GetFading or GetGridCover to an alpha for
 * blending. Plane, rays and lighting are kept by reference and must outlive the object.
 */
#include "SoftGround.h"

#include <algorithm>
#include <cmath>

#include "ambiance/QORVisPlaneEnvData.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "threading/QORParallelFor.h"

using namespace SoftLanes;
using Plane = QORVisPlaneEnvData;

namespace {

Floats ToLanes(const QORVisColorf& color) {
  return Load<Floats>(color.RGBA());
}

Floats Fade(Floats color, float share) {
  // Only the alpha is scaled. Saturate turns a negative share or NaN into 0, so callers may pass a
  // share without clamping it.
  return color * Saturate(Floats{1, 1, 1, share});
}

// The background, moved by this share towards black or white, whichever is further.
Floats Contrast(const QORSupport& support, float share, float alpha) {
  QORVisColorf background;
  support.GetBackgroundColor(background.RGBA(), background.RGBA() + 1, background.RGBA() + 2);
  Floats color = ToLanes(background);
  // With a share of 0.5, a channel of 0.2 on a dark background becomes 0.6. The alpha lane shifts
  // too, so alpha has to be set afterwards.
  color += ((background.Luminance() < 0.5f ? 1.f : 0.f) - color) * share;
  color[3] = alpha;
  return color;
}

}  // namespace

SoftGround::SoftGround(const QORVisPlaneEnvExtendedData& plane, bool isOfAmbiance, l_QORSupport& letter,
                       const SoftRays& rays, const SoftLighting& lighting)
    : _plane(plane), _rays(rays), _lighting(lighting) {
  bool isShown = false;
  QORMathPoint origin;
  QORMathVector normal = plane._normal;
  letter.ComputeResultGroundProperties(isShown, origin, normal, _radius);
  // With an infinite radius the share of a hit is 0, so GetFading stays at 1 and the ground has no
  // edge.
  if (isOfAmbiance && _radius == 0) _radius = INFINITY;
  const double coordinates[] = {origin.x, origin.y, origin.z};
  for (int i = 0; i < 3; ++i) _origin[i] = static_cast<float>(rays.view.toEye.Get(coordinates, i));
  const auto toEye = [turn = SoftTurn(rays.view.toEye)](const QORMathVectorf& v) {
    return turn(Floats{v.x, v.y, v.z, 0});
  };
  _normal = Normalize(toEye(QORMathVectorf(normal)));
  // Only the part of the direction that lies within the plane counts: this axis is perpendicular
  // to it and to the normal, and the other one follows with length 1.
  _axes[1] = Normalize(Cross(_normal, toEye(plane._direction)));
  _axes[0] = Cross(_axes[1], _normal);
  // The colours still have alpha 0 here, so an inactive plane paints nothing.
  if (!plane._activation) return;

  // This reads _normal, and the point for the land needs the origin and axes, so the frame must be
  // complete before a colour is lit.
  const auto getLight = [&](Floats point) {
    return GetLight(point, lighting.FindLights(point, point, 0, &_normal));
  };
  const bool isAutomatic = plane._colorMode == Plane::QORVisColorAutomatic;
  const bool isCatcher = plane.GetFacticeCatcherData() || plane.GetInvisibleData();
  if (isShown && plane._groundActivation && !isCatcher && !letter.IsGroundFiltered()) {
    _color = isAutomatic ? Contrast(letter.GetSupport(), 0.1f, 1) : Shade(plane._color, getLight(_origin));
    // Without lamps the light on a plane depends on its normal alone, so the colour found at the
    // origin holds for all of it.
    _isEven = isAutomatic || !plane._lightColorActivation || !lighting.HasLamps();
  }
  if (isShown && plane._gridActivation && !letter.IsGridFiltered())
    _gridColor = isAutomatic ? Contrast(letter.GetSupport(), 0.5f, 1) : ToLanes(plane._gridCol);
  if (plane._backgroundGeneration && !isAutomatic && !letter.IsGroundFiltered()) {
    const QORVisColorf& own =
        plane._colorMode == Plane::QORVisBiColorManual ? plane._colorBackgound : plane._color;
    _landColor = Shade(own, getLight(GetPoint(Hit{{}, INFINITY})));
  }
}

Floats SoftGround::GetPoint(const Hit& hit) const {
  constexpr float Far = 1e9f;
  // Far fills the first lane only: a miss becomes a point 1e9 along the first axis. A share of NaN
  // fails the comparison and counts as a miss too.
  const Floats place = hit.share < INFINITY ? hit.place : Floats{Far};
  return _origin + _axes[0] * place[0] + _axes[1] * place[1];
}

Floats SoftGround::GetLight(Floats point, std::span<const SoftLighting::Light* const> lights) const {
  return _lighting.GetDiffuse(point, _normal, _plane._kAmb, _plane._kDiff, lights);
}

Floats SoftGround::Shade(const QORVisColorf& own, Floats light) const {
  const Floats color = ToLanes(own);
  Floats shown =
      _plane._lightColorActivation
          ? _lighting.tone.ShowLegacy(_lighting.tone.PrepareLegacy(color) * light * _plane._intensity)
          : Saturate(color * _plane._intensity);
  shown[3] = color[3];
  return shown;
}

SoftGround::Hit SoftGround::Cast(int x, int y) const {
  const Floats start = _rays.GetOrigin(x, y) - _origin, direction = _rays.GetDirection(x, y);
  const float distance = -Dot(start, _normal) / Dot(direction, _normal);
  const Floats point = start + direction * distance;
  const Floats place = {Dot(point, _axes[0]), Dot(point, _axes[1]), 0, 0};
  // Without perspective a plane behind the start of the ray is still hit, so a negative distance
  // is accepted there.
  return {place, distance > 0 || !_rays.hasPerspective ? std::sqrt(Dot(place, place)) / _radius : INFINITY};
}

// By the distance from the middle, as a share of the radius. It is whole up to some hundredths of that.
float SoftGround::GetFading(float share) const {
  // The cap at 99 keeps 1 - whole above 0. With a ratio of 60 and a share of 0.8, rest is 0.5, its
  // smooth step is 0.5 too, and a strength of 2 makes that 0.25.
  const float whole = std::min(_plane._radialRatioFading, 99u) / 100.f;
  if (!(share < 1)) return 0;
  if (share <= whole || _plane._fadingStrength == 0) return 1;
  const float rest = (1 - share) / (1 - whole);
  return std::pow(rest * rest * (3 - 2 * rest), static_cast<float>(_plane._fadingStrength));
}

// Lines are a pixel wide, and vanish where they come too close to be told apart.
float SoftGround::GetGridCover(const Hit& hit, int x, int y) const {
  const float perUnit = static_cast<float>(_plane._gridNum) / _radius;
  const Floats toRight = Cast(x + 1, y).place - hit.place, toBelow = Cast(x, y + 1).place - hit.place;
  float cover = 0;
  for (int i = 0; i < 2; ++i) {
    const float line = hit.place[i] * perUnit;
    const float perPixel = std::sqrt(toRight[i] * toRight[i] + toBelow[i] * toBelow[i]) * perUnit;
    // With 0.1 cells per pixel, a pixel on a line gets 0.7 and one half a pixel beside it 0.35.
    // From a third of a cell per pixel nothing is left. An infinite radius gives 0 / 0 here, and
    // NaN fails the comparison below.
    const float own =
        (1 - std::abs(line - std::nearbyint(line)) / perPixel) * std::max(1 - 3 * perPixel, 0.f);
    if (own > cover) cover = own;
  }
  return cover;
}

// It fades into the sky over some hundredths of the way down.
void SoftGround::DrawLand(SoftRaster& raster) const {
  // A fading of 5 gives 20, so the land is whole where the direction dips by 0.05 against the
  // normal. Above the horizon the share is negative and Fade makes it 0.
  const float sharpness = 100 / std::max(static_cast<float>(_plane._skyLineFading), 0.01f);
  _rays.Paint(raster, true, [&](int x, int y) {
    return Fade(_landColor, -Dot(_rays.GetSkyDirection(x, y), _normal) * sharpness);
  });
}

// Not when the pixels around its corners all miss the plane, lie in one cell, or lie beyond one side of the
// grid.
bool SoftGround::MayShowGrid(const SoftRaster::Rectangle& tile) const {
  Floats least = Floats{} + INFINITY, most = -least;
  int misses = 0;
  // The corners lie one pixel outside the tile, as a line just beyond its edge still covers pixels
  // within.
  for (const int y : {tile.top - 1, tile.bottom}) {
    for (const int x : {tile.left - 1, tile.right}) {
      const Hit hit = Cast(x, y);
      misses += !(hit.share < INFINITY);
      least = hit.place < least ? hit.place : least;
      most = hit.place > most ? hit.place : most;
    }
  }
  // With some misses the horizon crosses the tile, and the corners no longer bound what lies in
  // it.
  if (misses > 0) return misses < 4;
  if (IsAny((least > _radius) | (most < -_radius))) return false;
  const float perUnit = static_cast<float>(_plane._gridNum) / _radius;
  // With 10 cells on a radius of 100, places from 12 to 18 stay in cell 1, while 18 to 23 go from
  // cell 1 to 2 and so cross a line.
  const auto crosses = [&](int i) { return std::floor(least[i] * perUnit) != std::floor(most[i] * perUnit); };
  return crosses(0) || crosses(1);
}

void SoftGround::DrawGrid(SoftRaster& raster, const SoftRaster::Rectangle& tile) const {
  if (!MayShowGrid(tile)) return;
  for (int y = tile.top; y < tile.bottom; ++y) {
    for (int x = tile.left; x < tile.right; ++x) {
      const Hit hit = Cast(x, y);
      if (const float cover = hit.share < 1 ? GetGridCover(hit, x, y) : 0; cover > 0)
        raster.Pixel(x, y, 1, ToColor(Fade(_gridColor, cover * GetFading(hit.share))));
    }
  }
}

// Each run of pixels only asks the lamps near it. Where these change little over a few pixels, the light
// between is mixed.
void SoftGround::DrawUnderLamps(SoftRaster& raster) const {
  constexpr int Run = 64, Step = 8, Rows = 8;
  constexpr float Little = 1 / 64.f;
  const SoftRaster::Rectangle shown = _rays.view.shown.Intersect(raster.GetClip());
  raster.FinishWaiting();
  // The count of parts is rounded up: 20 rows make 3, and the last one is cut to what is shown.
  QORParallelFor((std::max(shown.bottom - shown.top, 0) + Rows - 1) / Rows, [&](size_t part) {
    const int top = shown.top + static_cast<int>(part) * Rows;
    int run = -1, row = -1;
    std::span<const SoftLighting::Light* const> lights;
    const auto getLight = [&](int x, int y) {
      if (x / Run != run || y != row) {
        run = x / Run, row = y;
        // The span refers to a list that FindLights keeps per thread and refills on its next call,
        // so only the newest span may be used.
        lights = _lighting.FindLights(GetPoint(Cast(run * Run, y)), GetPoint(Cast((run + 1) * Run, y)), 0,
                                      &_normal);
      }
      return GetLight(GetPoint(Cast(x, y)), lights);
    };
    // Two neighbours, as each pixel is compared with one further on.
    struct Piece {
      int number = -1, row = -1;
      Floats first, last;
      bool isEven;
    } pieces[2];
    const auto mixLight = [&](int x, int y) {
      const int number = x / Step;
      Piece& piece = pieces[number % 2];
      if (piece.number != number || piece.row != y) {
        piece = {number, y, getLight(number * Step, y), getLight(number * Step + Step, y), false};
        // Ends of 0.50 and 0.51 differ by less than 1.01 / 64, about 0.016, and are mixed; 0.50
        // and 0.52 are not, and each pixel between asks for its own light.
        const Floats change = piece.last - piece.first, most = (piece.last + piece.first) * Little;
        piece.isEven = !IsAny((change > most) | (-change > most));
      }
      const float share = static_cast<float>(x % Step) / Step;
      return piece.isEven ? piece.first + (piece.last - piece.first) * share : getLight(x, y);
    };
    _rays.PaintArea(raster, shown.Intersect({shown.left, top, shown.right, top + Rows}), true,
                    [&](int x, int y) {
                      // The ratio moves the edge of the ground but not that of the grid: with 2, a
                      // share of 1.6 counts as 0.8. Where nothing is left, the light isn't
                      // computed.
                      const float fading = GetFading(Cast(x, y).share / _plane._groundRadiusRatio);
                      return fading == 0 ? Floats{} : Fade(Shade(_plane._color, mixLight(x, y)), fading);
                    });
  });
}

bool SoftGround::IsSeen() const {
  // The eye is at zero in its own frame, so a negative product puts it on the side the normal
  // points to. Without perspective only the normal's lean towards the eye matters.
  const bool isAbove = _rays.hasPerspective ? Dot(_origin, _normal) < 0 : _normal[2] > 0;
  return isAbove || _plane._backFaceActivation;
}

void SoftGround::Draw(SoftRaster& raster) const {
  const SoftRaster::Blending blending(raster);
  raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  // The land comes first, so that the ground blends over it, and it doesn't depend on which side
  // of the plane is seen.
  if (_landColor[3] > 0) DrawLand(raster);
  if (!IsSeen()) return;
  if (_color[3] > 0 && !_isEven)
    DrawUnderLamps(raster);
  else if (_color[3] > 0)
    _rays.Paint(raster, true, [this](int x, int y) {
      return Fade(_color, GetFading(Cast(x, y).share / _plane._groundRadiusRatio));
    });
}

void SoftGround::DrawGrid(SoftRaster& raster) const {
  if (_gridColor[3] == 0 || !IsSeen()) return;
  const SoftRaster::Blending blending(raster);
  raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  constexpr int Side = 8;
  const SoftRaster::Rectangle shown = _rays.view.shown.Intersect(raster.GetClip());
  for (int y = shown.top; y < shown.bottom; y += Side)
    for (int x = shown.left; x < shown.right; x += Side)
      DrawGrid(raster, shown.Intersect({x, y, x + Side, y + Side}));
}
