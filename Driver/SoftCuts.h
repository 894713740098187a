#pragma once

#include <memory>
#include <vector>

#include "SoftCaps.h"
#include "SoftCutter.h"
#include "SoftGeometry.h"

class l_QORVisClippingSectionsFilter;
class l_QORVisClippingSphereFilter;
class l_QORVisClippingVolumesFilter;
class l_QORVisCurveClippingFilter;
struct SoftView;
struct VisClipPlaneDesc;

// The stage that knows what is cut away, and leaves each cut to the stage that makes it cheapest: planes to
// the geometry; rectangles and polygons to the raster, which asks it about all others pixel by pixel. Caps
// wait until somebody asks for them, by the cuts that were in force for their solids.
class SoftCuts : private SoftCutter {
 public:
  SoftCuts(SoftRaster& raster, SoftGeometry& geometry) : _raster(raster), _geometry(geometry) {}
  ~SoftCuts() override { _raster.SetCutter(nullptr); }

  // Forgets the cuts of the view before. The geometry has the new one, and no model yet.
  void BeginView(const SoftView& view);
  void EndElements();
  SoftCaps& GetCaps() { return _caps; }
  // Those that one sees through, or else the others.
  void DrawCaps(bool areClear);
  // By lines of the geometry, whose model changes.
  void DrawRims();
  void ForgetCaps();
  // While it is on, what is drawn bounds caps, but shows nowhere.
  void Hide(bool on);

  void SetScissor(const SoftRaster::Rectangle& scissor);
  void RemoveScissor() { SetScissor(_shown); }

  // Polygons in the plane of the model: their number, negative without outlines, the number of points of
  // each, and two coordinates a point. Kept is what they wind around.
  void PushPolygons(const float* polygons, const SoftMatrix& model);
  void PopPolygons();

  // Planes stand where the filter is that holds them. They hold from the geometry's next model on, until
  // their set, the last one, is removed.
  void AddPlanes(const VisClipPlaneDesc& set, const SoftMatrix& model);
  void RemovePlanes();

  // Letters of sections, volumes, spheres and curves; null adds nothing.
  template <class Letter>
  void Push(Letter* letter, const SoftMatrix& model);
  // Each ends the last of its kind.
  void Pop(const void* letter);
  void PopCurves();

 private:
  // A plane keeps the place where it was first seen, below the view.
  struct KnownPlane {
    int id;
    SoftPlane plane;
  };
  // A filter in its place.
  struct PixelCut {
    const void* letter;
    SoftMatrix model;
    std::unique_ptr<SoftCutter> cutter;  // null keeps all
    std::vector<SoftCaps::Wall> walls;   // by their numbers in a mesh
    bool isCurves = false;
  };
  // Of a wall with caps; null for a plane.
  struct WallOwner {
    const PixelCut* cut;
    int number;
  };

  // All that is in force at once.
  struct Cuts {
    std::vector<SoftPlane> planes;
    std::vector<SoftPlane> pixelPlanes;  // in the picture: those that the geometry has no room for
    std::vector<std::shared_ptr<const PixelCut>> pixelCuts;
    std::vector<WallOwner> wallOwners;
    SoftRaster::Rectangle scissor = {};
    SoftRaster::Masks masks;  // once they are left
  };

  void Build(PixelCut& cut, l_QORVisClippingSectionsFilter& letter) const;
  void Build(PixelCut& cut, l_QORVisClippingVolumesFilter& letter) const;
  void Build(PixelCut& cut, l_QORVisClippingSphereFilter& letter) const;
  void Build(PixelCut& cut, l_QORVisCurveClippingFilter& letter) const;
  void PopLast(auto&& isIt);
  void KeepPlanes(size_t setCount);
  // Before any change.
  void Leave();
  void Update();
  void Clip();
  void Enter(Cuts& cuts);
  std::span<const SoftPlane> Enter(SoftCaps::Place place);
  SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                        SoftLanes::Floats farthest) const override;
  bool CutsAll(const SoftRaster::Rectangle& area, float nearest, float farthest) const override;

  SoftRaster& _raster;
  SoftGeometry& _geometry;
  SoftCaps _caps{_raster};
  SoftRaster::Rectangle _shown = {};
  SoftMatrix _toPicture;
  std::vector<KnownPlane> _knownPlanes;
  Cuts _now;
  std::vector<SoftPlane> _cappedPlanes;
  std::vector<std::pair<size_t, size_t>> _planeSets;         // how many there were of both before each set
  std::vector<std::shared_ptr<const PixelCut>> _recentCuts;  // each kind of element brings them again
  std::vector<Cuts> _left;                                   // that caps need
  Cuts* _entered = &_now;
  int _cappedWall = -1;   // while its caps are drawn
  bool _areRims = false;  // or what bounds them, which the wall has ended already
  bool _isHidden = false;
};
