#pragma once

#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "culling/QORCullingRender.h"

class QOR3DRep;
class QOROutlineBuilder;

// The culling render of a frame. While the view shows outlines it also feeds the faces of each rep to the
// rep's outline builder; AddInstance, with which a rep ends, draws what that found. Without QORViewFaces the
// faces themselves are not recorded.
class QOR_EXPORT QOROutlineCullingRender : public QORCullingRender {
  QORDeclareClass;

 public:
  explicit QOROutlineCullingRender(const QORSupport& support);
  ~QOROutlineCullingRender() override;
  void Clean(const QORSupport& support) override;

  void DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  using QORCullingRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint, unsigned pass) override;
  void EndDraw(QORViewpoint& viewpoint) override;
  // While hidden lines are removed, also of "QORHardHLRCullingRender".
  int IsAKindOf(const char* className) const override;
  using QORCullingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  bool IsAOutlineCullingRender() const override { return true; }
  bool TakesPlainParts() const override;
  // The outlines are those of this rep from now on.
  void BeginRep(QORRep& rep) override {
    _outlineRep = &rep;
    _isBuilderReady = _hasOutlines = false;
  }
  void EndRep() override;

  // In one colour, transparent faces are left out unless they are drawn opaque.
  using QORCullingRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, int index) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                 int option) override;

  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DBufferedFace(QOR3DFaceGP& gp, int index) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  using QORCullingRender::DrawQORVizUV3DFace;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  using QORCullingRender::DrawPrimitiveSet;
  void DrawPrimitiveSet(QORVizPrimitiveSet* set) override;
  void PushSimpleDraw(const vIndexBufferRange& range) override;
  // Draws the outline of the rep at hand in the current attributes. The second call for one visit draws the
  // same lines, for a rep that also shows what faces hide of them.
  void AddInstance(QORRep* rep) override;

  // Bracket the UV faces of a rep, whose outline the driver finds when it refines them.
  virtual void StartDynamicInstance(const QORGraphicAttributeSet& attributes);
  virtual void StopDynamicInstance();

  // With monochrome faces, refined ones get colours by which a driver may tell them apart in its picture. One
  // that finds outlines in another way wants none.
  void DisableFaceNumbers() { _numbersFaces = false; }
  // While it is on, an engine that draws whole reps is to show their outlines: neither faces nor, outside
  // furtive and dialog drawing and filter bags, index ranges are recorded.
  void SetForceRepOutlinesAttFlag() { _forcesRepOutlines = true; }
  void UnsetForceRepOutlinesAttFlag() { _forcesRepOutlines = false; }
  // Whether the rep for which it was last found out is too small for outlines while the view moves.
  bool DynOutlineFiltering() const { return _filtersOutlines; }
  void SetDynOutlineFiltering(QOR3DRep& rep);
  // The centre of the sphere in pixels, and its radius and one more. E_FAIL without a 3D view.
  HRESULT ComputeBEOnScreen(const QOR3DBoundingSphere& sphere, QORMathPoint2Df& center, unsigned& size);

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;
  std::unique_ptr<QORCullingRender> MakeHelper() const override;
  void EndHelp() override;

 private:
  void ReadSupport();
  bool IsWithoutTransparentFace(const QORGraphicAttributeSet& attributes) const;
  bool ShowsOutlines() const { return _viewMode & QORViewOutlines; }
  bool RecordsFaces() const { return !ShowsOutlines() || (_viewMode & QORViewFaces && !_forcesRepOutlines); }
  QOROutlineBuilder* FindBuilder() const;
  // The one for the faces of the rep at hand, ready for this view; null when there is none.
  QOROutlineBuilder* PrepareBuilder();
  void FeedFace(const QORViz3DFace* face, const QORVizVertexBuffer* buffer, const void* tag);
  void FeedFace(const QOR3DFaceGP& gp);
  template <class Builder>
  void FeedTube(auto& gp);
  void FeedMesh(const QOR3DBoundingGP& gp, QOROutlineBuilder& builder);
  void DrawOutlines();
  void RecordFaceNumber();

  QORRep* _outlineRep = nullptr;  // the rep at hand, while outlines are shown
  bool _isBuilderReady = false;
  QORGraphicAttributeSet _lookOfFaces;  // the first one, once the builder is ready
  bool _hasOutlines = false;            // the first of two calls of AddInstance has been
  std::vector<QORHolder<QORGraphicPrimitive>> _helperOutlines;  // for the main thread to let go
  int _viewModeOfFrame = 0;                                     // may differ from that of its view
  int _nesting = 0;  // of furtive and dialog drawing and of filter bags
  bool _numbersFaces = false;
  int _lastFaceNumber = 0;
  bool _filtersOutlines = false;
  bool _forcesRepOutlines = false;
};
