#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "SoftBox.h"
#include "SoftPlane.h"
#include "SoftRaster.h"
#include "SoftShader.h"
#include "SoftShades.h"
#include "geometry/QORPlaneCut.h"
#include "mesh/QORViz3DFace.h"

// Closes solids where walls cut them ("capping", without a stencil). The triangles that a wall passes through
// give the outline of the cut, which is filled row by row; all others cost a look at the box of their face.
// Faces wait until all processors look at their triangles, and caps until all faces of their solids have
// come.
class SoftCaps {
 public:
  using Segment = QORPlaneCut::Segment;
  // Below the view. The whole plane gives outlines.
  struct Wall {
    SoftPlane plane;
    QORPlaneCut::Rings part{};       // of it that cuts, in triangles; empty for all
    std::vector<SoftPlane> ends{};   // around that part
    std::vector<Segment> borders{};  // where others meet it at an angle
  };

  // What faces look like, and the cap of a solid that has most of them.
  struct Look {
    bool operator==(const Look& other) const {
      return surface == other.surface && material == other.material && rimColor == other.rimColor &&
             isClear == other.isClear && isOpen == other.isOpen;
    }

    SoftSurface surface;
    const void* material = nullptr;            // that is more than this surface
    std::shared_ptr<const SoftShader> shader;  // then, or in more than plain light
    SoftMatrix model;                          // in which that one stands
    uint32_t rimColor = 0;                     // around it
    bool isClear = false;                      // one sees through them
    bool isMark = false;                       // which only leaves rims
    bool isOpen = false;                       // what is no whole solid, and only marked
  };

  explicit SoftCaps(SoftRaster& raster) : _raster(raster) {}

  void SetView(const SoftMatrix& toEye, const SoftMatrix& toPicture);
  // The cuts have to be left first.
  void SetWalls(const std::vector<Wall>& walls) {
    _walls.clear();
    for (const Wall& wall : walls) _walls.emplace_back(wall);
    _hasLook = false;
  }
  bool HasWalls() const { return !_walls.empty(); }

  // All its faces come with the same key. The next ones bound this one; null for none.
  struct Solid {
    const void* key = nullptr;
    bool isMixed = false;      // some look otherwise
    bool isScattered = false;  // they don't come one after the other
  };
  void SetSolid(Solid solid) { _solid = solid; }
  // What the next faces look like; null keeps them out.
  void SetLook(const Look* look);
  bool IsGathering() const { return _hasLook && (_solid.key || _look.isMark) && HasWalls(); }
  void SetModel(const SoftMatrix& model) {
    _model = model;
    _isModelListed = false;
  }
  // False when no face over these points can add anything. To find the box around more than so many takes
  // long, as a face may use but a few: who knows it gives it, here and below.
  static constexpr size_t MostPoints = 256;
  bool MayMeet(const float* points, size_t count, const SoftBox* box = nullptr);
  void AddFace(const float* points, size_t count, const QORViz3DFaceView& face) {
    AddLastingFace(points, count, face);
    ReadFaces();
  }
  // Its arrays and the box stay until all faces have been read.
  void AddLastingFace(const float* points, size_t count, const QORViz3DFaceView& face,
                      const SoftBox* box = nullptr);
  // The last solid is whole when no other face of it comes.
  void ReadFaces(bool isLastWhole = false);
  bool HasLastingFaces() const { return !_faces.empty(); }
  // Forgets those that weren't read.
  void DropFaces() {
    _faces.clear();
    _models.clear();
    _isModelListed = false;
  }

  // Whether any caps need the cuts that are left. These get the next number, from 0 on.
  bool LeaveCuts();

  // Where caps are drawn.
  struct Place {
    bool operator==(const Place&) const = default;

    unsigned cuts;
    int wall;
  };
  // Draws the caps that one doesn't see through, or else the others. `enter` sets up their cuts, and answers
  // the planes that limit them.
  using Enter = std::function<std::span<const SoftPlane>(Place)>;
  void Draw(bool areClear, const Enter& enter);
  // What bounds them. From behind it is the outline of the solid.
  using DrawRim = std::function<void(std::span<const Segment>, uint32_t color, bool isFromBehind)>;
  void ForEachRim(const Enter& enter, const DrawRim& draw);
  void Forget();

 private:
  struct Face {
    const float* points;
    size_t count;
    const SoftBox* box;
    QORViz3DFaceView view;
    Solid solid;
    uint32_t look, model;
  };
  using Piece = QORPlaneCut::Piece;
  // Where a wall passes through a triangle. Without a piece, triangles lead from there into what is kept.
  struct Cut {
    int wall;
    std::optional<Piece> piece;
  };
  struct OpenWall : Wall {
    explicit OpenWall(const Wall& wall) : Wall(wall) {}
    // Of the solid at hand.
    std::vector<Piece> outline;
    bool isEntered = false;
  };
  struct Share {
    uint32_t look;
    double area;
  };
  // A solid as far as it has come, and the outline of one of its cuts.
  struct Body {
    std::vector<Share> shares;
  };
  struct Outline {
    uint32_t body;
    Place place;
    size_t first, count;  // of its pieces
    bool isEntered;
    Wall wall;
  };
  struct Cap {
    Place place;
    Wall wall;
    QORPlaneCut::Rings outline;
    uint32_t look;
    uint32_t color;
    float area;
  };
  struct Crossing {
    int row, column, step;
    auto operator<=>(const Crossing&) const = default;
  };
  class Painter;

  static std::optional<SoftBox> FindBox(const float* points, size_t count, const SoftBox* known);
  bool FindWallsThrough(SoftBox box, const SoftMatrix& model, std::vector<int>& walls) const;
  uint32_t FindSidesBeyond(const Face& face) const;
  void DropSolidsBeside(bool isLastWhole);
  std::vector<Cut> FindCuts(const Face& face) const;
  void FindCuts(std::span<const float> corners, const SoftMatrix& model, const std::vector<int>& walls,
                std::vector<Cut>& cuts) const;
  std::vector<bool> FindWeighed(std::span<const std::vector<Cut>> cuts) const;
  static double GetArea(const Face& face);
  bool IsOtherMark(uint32_t look) const;
  void LeaveSolid();
  uint32_t GetColor(const SoftPlane& plane, const SoftSurface& surface) const;
  uint32_t FindMainLook(const Body& body) const;
  void CloseSolids();
  static bool IsBeside(std::span<const Segment> outline, const Wall& wall, double hair);
  void AddCap(std::span<const Outline> outlines);
  static bool Clip(Segment& segment, const SoftPlane& plane);
  static void AddInside(const Segment& segment, const QORMathVector& normal, double hair,
                        const QORPlaneCut::Rings& outline, std::vector<Segment>& inside);
  static double FindHair(std::span<const Segment> outline);
  void FindCrossings(std::span<const Segment> outline);
  void AddEdge(const double* from, const double* to);
  void Fill(const Cap& cap, std::span<const SoftPlane> planes);
  void Fill(const Cap& cap, SoftRaster::Painter* painter);

  SoftRaster& _raster;
  SoftMatrix _toPicture, _fromPicture, _fromEye, _model;
  std::vector<OpenWall> _walls;
  std::vector<int> _metWalls;

  // Of the next faces. Look and model join the others when a face needs them.
  Solid _solid;
  Look _look;
  bool _hasLook = false, _isLookListed = false, _isModelListed = false;
  std::vector<Look> _looks;
  std::vector<SoftMatrix> _models;
  std::vector<Face> _faces;

  // The solid whose faces were read last.
  Solid _openSolid;
  std::vector<Share> _shares;
  bool _hasOutlines = false;

  std::vector<Body> _bodies;
  std::unordered_map<const void*, uint32_t> _bodyNumbers;       // of scattered solids that are cut
  std::vector<std::pair<const void*, Share>> _scatteredShares;  // of all scattered ones
  std::vector<Outline> _outlines;
  std::vector<Piece> _pieces;
  unsigned _cutsNumber = 0;
  bool _needsCuts = false;
  std::vector<Cap> _caps;
  std::vector<Crossing> _crossings;
  std::vector<SoftPlane> _limits;  // in the picture
};
