#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Math/QORMathPlane.h"
#include "System/QORHolder.h"
#include "clouds/OOCPointBlockCache.h"
#include "clouds/OOCPointData.h"
#include "geometry/QOR4x4Matrix.h"

class QOR3DViewpoint;
class QORGraphicMaterial;
class QORPointCloudEffect;
class QORRender;
class QORRep;
class QORSupport;

// What the engine of a cloud calls back while it walks its tree: it answers how much a node matters to the
// view and draws what the engine hands it. Blocks that are loaded become reps, of which no frame builds more
// than a few (OOC_MAX_NEW_REP), and which are kept within a budget of points. For nodes whose blocks are not
// loaded there are impostors with few points. Boxes have the lowest corner first.
//
// The drawing operations answer S_OK or S_FALSE, or E_ABORT for a block that the budget has no room for.
class QOR_EXPORT QOR3DPointCloudRender {
 public:
  using BlockData = oocpc::visu::BlockData;
  using Layouts = std::vector<oocpc::visu::MetaData>;

  QOR3DPointCloudRender();
  virtual ~QOR3DPointCloudRender();
  QOR3DPointCloudRender(const QOR3DPointCloudRender&) = delete;
  QOR3DPointCloudRender& operator=(const QOR3DPointCloudRender&) = delete;

  // For the engine.
  virtual int IsBoxOutside(const double box[6]);
  // From 0 to 1000. E_ABORT: what lies below the node would not be seen. The spacing is that of its points.
  virtual HRESULT ComputeNodePriority(const double box[6], double spacing, int& priority);
  virtual HRESULT OutOfCore(uint32_t node, const BlockData& data);
  virtual HRESULT InCore(uint64_t block, const BlockData& data, const double box[6]);
  // New data for a block that may be drawn already.
  virtual HRESULT UpdateInCore(uint64_t block, const BlockData& data, const double box[6]);
  virtual bool ShouldStop() { return false; }
  // Whether the engine should not load it now.
  virtual bool MustSkipBlock(uint64_t block, uint32_t pointCount, bool force);
  virtual void UseLargeBudget();
  virtual void SetInCoreLayout(int, uint32_t vertexSize, bool isLoadingAllowed);
  virtual void SetLODOptions(uint8_t option, uint8_t buildsLevels);
  virtual void ClearLOD();
  virtual void DirtyAllLOD();
  virtual void DirtyLOD(const std::vector<uint32_t>& nodes);
  virtual HRESULT DrawDirtyLOD(uint32_t node);
  virtual const std::vector<std::string>& GetRequestedData();
  // The engine completes both.
  virtual Layouts& GetInCoreLayout() { return _inCoreLayout; }
  virtual Layouts& GetLODLayout() { return _levelLayout; }
  virtual void SetUserValue(uint64_t value) { _userValue = value; }
  virtual void SetUserFlag(uint8_t flag) { _userFlag = flag; }
  virtual uint8_t GetUserFlag() const { return _userFlag; }

  // For the cloud. Takes the effect over, unless it answers false: then it is as the current one.
  virtual bool SetEffect(QORPointCloudEffect* effect);
  QORPointCloudEffect* GetEffect() const { return _effect.get(); }
  void OverrideEffectColor(QORGraphicMaterial& material);
  void ResetEffectColor();
  // Near the points, which are built relative to it.
  void SetOrigin(const double point[3]);
  void UpdateViewState(QOR3DViewpoint& viewpoint, QORSupport& support, QORRep* cloud);
  void BeginVisit(QORRender& render);
  // From now on nothing is drawn, only evaluated.
  void EndVisit() { _render = nullptr; }
  void DrawAllCached();
  void DrawHighlightRep();
  // Whether the last visit has left out no block.
  bool IsIdle() const { return _skippedBlocks == 0; }
  bool HasLayout() const { return _vertexSize != 0; }

 protected:
  using Rep = QORHolder<QOR3DRep>;
  static constexpr uint64_t UsualBudget = 10'000'000;

  virtual Rep BuildInCoreRep(const BlockData& data, const double min[3], const double max[3]);
  virtual Rep BuildLODRep(const BlockData& data);

  // Counts a skipped block when the visit may build no further rep.
  bool MayBuild();
  // Counts it, and lets no render leave it out.
  Rep Finish(QOR3DRep* rep);
  QORMathPoint GetOrigin() const;
  uint32_t GetVertexSize() const { return _vertexSize; }
  void SetBudget(uint64_t points);

 private:
  struct Level {
    OOCPlacedPoints points;
    bool isDirty = false;
  };
  // The view, in the coordinates of the cloud.
  struct View {
    double planes[6][4] = {};
    QORMathPoint eye;
    double width = 0, pixelWidth = 0, pixelHeight = 0;  // of the picture
    double angle = 0;                                   // half of the vertical field, in degrees
    int projection = 0;
    QORMathPlane back;
    double cloudSize = 0;
    double nearPlane = 0, farPlane = 0;
  };

  HRESULT ComputeParallelPriority(const double box[6], double spacing, int& priority) const;
  HRESULT ComputeConicPriority(const double box[6], double spacing, int& priority) const;
  void ComputeFrustum(QOR3DViewpoint& viewpoint, const QORSupport& support, const QOR4x4Matrix& toCloud);
  void ComputePointSizes(double cloudSize);
  Rep BuildPointRep(const BlockData& data, const Layouts& layout) const;
  // A new rep, or none, at the origin as it is now.
  OOCPlacedPoints Place(Rep rep, QORGraphicMaterial* material) const;
  void Draw(OOCPlacedPoints& points, QORGraphicMaterial* material);

  std::unique_ptr<QORPointCloudEffect> _effect;
  std::optional<std::array<float, 3>> _colorFromAbove;  // that the effect was told
  QORRender* _render = nullptr;                         // of the visit under way
  QOR4x4Matrix _origin;
  View _view;
  float _pixelAreaThreshold = 0;
  float _impostorMin = 0, _impostorMax = 0, _impostorOrtho = 0;

  const uint32_t _maxNewReps;
  uint32_t _newReps = 0, _skippedBlocks = 0;
  uint64_t _budget = UsualBudget;
  std::unique_ptr<OOCPointBlockCache> _cache;  // from the first effect on
  std::unordered_set<uint32_t> _drawnNodes;
  std::unordered_map<uint32_t, Level> _levels;
  OOCPlacedPoints _highlighted;

  Layouts _inCoreLayout, _levelLayout;
  uint32_t _vertexSize = 0;
  bool _isLoadingAllowed = false;
  uint8_t _levelOption = 0, _buildsLevels = 0;
  uint64_t _userValue = 0;
  uint8_t _userFlag = 0;
};
