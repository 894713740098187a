/*
 * Splits the drawing of a picture in two steps. First each processor fills a Group of its own:
 * what it takes is stored once, and a mark is put into the list of every band of rows that it
 * touches. Then Draw hands out the bands, and for each one goes through the marks of all groups in
 * order, so that no two processors write the same rows and the result keeps the order of the
 * groups. Begin must come before the first Take, and the groups must stay unchanged while they are
 * drawn.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

#include "SoftGeometry.h"
#include "SoftPicture.h"
#include "SoftSymbol.h"
#include "threading/QORParallelFor.h"

// Tiled ("binned") rasterization: how triangles, lines and points that several processors gather come into
// one picture: sorted into bands of rows, of which each processor then draws some.
class SoftBands {
 public:
  // Kept small, as there are many: the three bit fields share one word, and surfaces and sheets
  // are kept once in the group and named by number.
  struct Triangle {
    SoftRaster::Vertex a, b, c;
    uint32_t color;  // or the number of its surface in the group
    uint32_t item;
    uint32_t hasShades : 1;  // those of the surface
    SoftRaster::Turn turn : 2;
    uint32_t sheet : 29;  // its number in the group, 0 for none
    float nearer;
  };
  struct ShadedTriangle {
    SoftRaster::Vertex a, b, c;
    SoftGeometry::Corners corners;
    SoftRaster::Turn turn;
    uint32_t item;  // whose shader gives the colours
  };
  struct Line {
    SoftRaster::Vertex a, b;
    uint32_t color;
    SoftRaster::LineStyle style;
  };

  // What marks a point.
  struct Symbol {
    SoftRaster::Vertex at;
    uint32_t color, background;
    const std::vector<SoftSymbol::Run>* runs;
  };

  // What one processor gathers. Triangles that can't show are dropped at once.
  class Group final : public SoftGeometry::Taker {
   public:
    // Clearing the vectors keeps their memory, so later frames seldom have to allocate. The raster
    // given here supplies the sizes for the tests and bands, and must last as long as the group
    // gathers.
    void Begin(const SoftRaster& raster) {
      _triangles.clear();
      _shadedTriangles.clear();
      _surfaces.clear();
      _sheets.clear();
      _lines.clear();
      _symbols.clear();
      _pictures.clear();
      _hasSolid = false;
      for (auto& band : _bands) band.clear();
      _raster = &raster;
    }
    const SoftSurface& GetSurface(uint32_t number) const { return _surfaces[number]; }
    const SoftRaster::Plane* GetSheet(uint32_t number) const {
      return number == 0 ? nullptr : &_sheets[number - 1];
    }
    size_t GetTriangleCount() const { return _triangles.size() + _shadedTriangles.size(); }
    void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, const SoftRaster::Vertex& c,
              const SoftRaster::Paint& paint) override {
      if (!_raster->MayShow(a, b, c)) return;
      const auto [top, bottom] = std::minmax({a.GetRow(), b.GetRow(), c.GetRow()});
      if (paint.painter) {
        const auto& face = static_cast<const SoftGeometry::ShadedFace&>(*paint.painter);
        // Solid ones can have their depths laid before any colour. A shader that may leave pixels
        // out, or a triangle with a plane, can't be drawn that way.
        const bool isSolid = face.GetShader().IsSolid() && !paint.plane;
        _hasSolid |= isSolid;
        Sort(isSolid ? Solid : Shaded, _shadedTriangles.size(), top, bottom);
        _shadedTriangles.push_back({a, b, c, face.GetCorners(), paint.turn, item});
      } else {
        Sort(Plain, _triangles.size(), top, bottom);
        _triangles.push_back(Triangle{a, b, c, paint.shades ? Keep(paint.shades->GetSurface()) : paint.color,
                                      item, paint.shades != nullptr, paint.turn,
                                      paint.plane ? Keep(*paint.plane) : 0, paint.nearer});
      }
    }
    void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, uint32_t color,
              const SoftRaster::LineStyle& style) override {
      // The rows that a line can touch beyond its ends: a width of 3 gives 3 / 2 + 1 = 2 on either
      // side.
      const int reach = style.width / 2 + 1;
      const auto [top, bottom] = std::minmax({a.GetRow(), b.GetRow()});
      if (bottom + reach < 0 || top - reach >= _raster->GetHeight() || _raster->IsHidden(a, b, style)) return;
      Sort(Lines, _lines.size(), top - reach, bottom + reach);
      _lines.push_back({a, b, color, style});
      // The style came with a pointer to the caller's plane, which need not last. It is turned to
      // the copy that the group keeps.
      if (style.plane) _lines.back().style.plane = GetSheet(Keep(*style.plane));
    }

    void Take(const Symbol& symbol) {
      // With these starting values a symbol without runs ends with its top below its bottom, and
      // is dropped.
      int top = 0, bottom = -1;
      for (const SoftSymbol::Run& run : *symbol.runs) {
        top = std::min(top, run.y), bottom = std::max(bottom, run.y);
      }
      top += symbol.at.GetRow(), bottom += symbol.at.GetRow();
      if (bottom < 0 || top >= _raster->GetHeight() || top > bottom) return;
      Sort(Symbols, _symbols.size(), top, bottom);
      _symbols.push_back(symbol);
    }

    // It stays until the group has been drawn.
    void Take(const SoftPicture& picture) {
      // The bottom is one past the last row, unlike in the other kinds, hence the 1 taken off for
      // sorting.
      const auto [top, bottom] = picture.GetRows();
      if (bottom <= 0 || top >= _raster->GetHeight() || top >= bottom) return;
      Sort(Pictures, _pictures.size(), top, bottom - 1);
      _pictures.push_back(&picture);
    }

    // Set before taking the triangles of an item; each of them gets a copy, by which its paint is
    // found later.
    uint32_t item = 0;  // at hand

   private:
    friend SoftBands;
    // Solid triangles are shaded, too.
    enum Kind : uint32_t { Plain, Shaded, Solid, Lines, Symbols, Pictures, KindCount = 8 };

    // Compared with the last one only, as neighbouring triangles mostly share their surface. One
    // that comes back later is stored again, which costs space but does no harm.
    uint32_t Keep(const SoftSurface& surface) {
      if (_surfaces.empty() || !(_surfaces.back() == surface)) _surfaces.push_back(surface);
      return static_cast<uint32_t>(_surfaces.size() - 1);
    }

    // The number counts from 1, so that 0 can mean none; GetSheet takes the 1 off again.
    uint32_t Keep(const SoftRaster::Plane& sheet) {
      if (_sheets.empty() || _sheets.back() != sheet) _sheets.push_back(sheet);
      return static_cast<uint32_t>(_sheets.size());
    }

    void Sort(Kind kind, size_t number, int top, int bottom) {
      const int height = _raster->GetBandHeight(), lastRow = _raster->GetHeight() - 1;
      // With bands of 64 rows in a picture of 200, rows 50 to 130 go into bands 0 to 2. Something
      // wholly outside would be clamped into a band at the edge, so callers test for that first.
      const int last = std::clamp(bottom, 0, lastRow) / height;
      for (int band = std::clamp(top, 0, lastRow) / height; band <= last; ++band)
        _bands[band].push_back(static_cast<uint32_t>(number) * KindCount + kind);
    }

    const SoftRaster* _raster = nullptr;
    std::vector<Triangle> _triangles;
    std::vector<ShadedTriangle> _shadedTriangles;
    std::vector<SoftSurface> _surfaces;
    // A deque leaves its elements where they are when it grows at the end; in a vector those
    // pointers would break.
    std::deque<SoftRaster::Plane> _sheets;  // lines point to them
    std::vector<Line> _lines;
    std::vector<Symbol> _symbols;
    std::vector<const SoftPicture*> _pictures;
    // Lets Draw pass over a group that has nothing for the round of depths.
    bool _hasSolid = false;
    std::array<std::vector<uint32_t>, SoftRaster::MostBands> _bands;  // numbers, each with its kind
  };

  // The count is rounded up: 200 rows in bands of 64 make 4. The last then ends at 256, past the
  // picture, as all bands are given the same height. The tasks may run at once, so each must keep
  // to its own rows.
  static void ForEachBand(const SoftRaster& raster, auto&& task) {
    const int height = raster.GetBandHeight();
    QORParallelFor((raster.GetHeight() + height - 1) / height, [&](size_t band) {
      const int top = static_cast<int>(band) * height;
      task(SoftRaster::Rows{top, top + height});
    });
  }

  static void Draw(SoftRaster& raster, const Symbol& symbol) {
    Draw(raster, symbol, {0, raster.GetHeight()});
  }
  static void Draw(SoftRaster& raster, const Symbol& symbol, SoftRaster::Rows rows) {
    const int x = symbol.at.GetColumn(), y = symbol.at.GetRow();
    for (const SoftSymbol::Run& run : *symbol.runs) {
      const uint32_t color = run.blank ? symbol.background : symbol.color;
      raster.RunAround(symbol.at, x + run.x, y + run.y, run.count, color, rows);
    }
  }

  // In the order of the groups. `begin` is called for each band, and answers what tells the paint of a
  // triangle of either kind. Shaders are dear: where their depths can come first, they only colour what
  // stays.
  static void Draw(SoftRaster& raster, std::span<const Group> groups, auto&& begin) {
    // Pictures mix with the colours below.
    const bool areDepthsFirst = raster.IsPlain() && std::ranges::all_of(groups, [](const Group& group) {
                                  return group._pictures.empty();
                                });
    ForEachBand(raster, [&](SoftRaster::Rows rows) {
      // Called within the band, so whatever it keeps between triangles belongs to one task and
      // needs no lock.
      auto getPaint = begin();
      const auto draw = [&](const auto& triangle, const Group& group) {
        raster.Triangle(triangle.a, triangle.b, triangle.c, getPaint(triangle, group), rows);
      };
      // This finds the number of the band again, and only works because the last one isn't
      // shortened.
      const int band = rows.top / (rows.bottom - rows.top);
      // The depths of all groups come before the first colour, since a triangle of the last group
      // may hide one of the first. The empty paint stands for depth alone.
      for (const Group& group : groups) {
        if (!group._hasSolid || !areDepthsFirst) continue;
        for (const uint32_t mark : group._bands[band]) {
          if (mark % Group::KindCount != Group::Solid) continue;
          const ShadedTriangle& triangle = group._shadedTriangles[mark / Group::KindCount];
          raster.Triangle(triangle.a, triangle.b, triangle.c, {}, rows);
        }
      }
      // Here solid triangles come a second time, now with their colours, at their place among
      // everything else.
      for (const Group& group : groups) {
        for (const uint32_t mark : group._bands[band]) {
          const uint32_t number = mark / Group::KindCount;
          switch (mark % Group::KindCount) {
            case Group::Plain:
              draw(group._triangles[number], group);
              break;
            case Group::Shaded:
            case Group::Solid:
              draw(group._shadedTriangles[number], group);
              break;
            case Group::Lines: {
              const Line& line = group._lines[number];
              raster.Line(line.a, line.b, line.color, line.style, rows);
              break;
            }
            case Group::Symbols:
              Draw(raster, group._symbols[number], rows);
              break;
            // Pictures are the one kind left.
            default:
              group._pictures[number]->Draw(raster, rows);
          }
        }
      }
    });
  }
};
