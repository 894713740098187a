#pragma once

#include <memory>
#include <vector>

#include "culling/QORCullingRender.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "render/QORCutReceiver.h"
#include "silhouettes/QORHLRDisplayList.h"

// The culling render of a drawing with hidden lines removed. Leaves with surfaces, or with lines that faces
// hide, go as instances into a list for the computation. Only symbols, highlights and what is painted over
// everything are recorded, to be drawn as they are.
class QOR_EXPORT QORHLRCullingRender : public QORCutReceiver<QORHLRCullingRender, QORCullingRender> {
  QORDeclareClass;

  explicit QORHLRCullingRender(const QORSupport& support);
  ~QORHLRCullingRender() override;

  virtual QORHLRDisplayList* GetHLRDisplayList() { return &_instances; }
  // The largest that was met.
  float GetSceneToleranceScale() const { return _sceneToleranceScale; }
  // Forgets the instances, before the next viewpoint.
  void ReleasePendingElements();

  void DrawDialog(list<QORViewpoint>&, int, float) override {}
  using QORCullingRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint, unsigned pass) override;
  using QORCullingRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  using QORCullingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  // Once for each place of a rep, unless something cuts there.
  void AddInstance(QORRep* rep) override;
  bool TakesPlainParts() const override;
  void AddPlainPart(QORRep& part) override;
  void PushToleranceScale(float scale) override;
  void AddClippingPlanes(float* planes) override;
  void RemoveClippingPlanes(float* planes) override;
  void DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) override;
  void EndDrawScissor() override;

  // A rep that knows nothing of hidden lines becomes an instance with the first of these that it draws.
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DBufferedFace(QOR3DFaceGP& gp, int index) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DBufferedEdge(QOR3DEdgeGP& gp) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;
  void Draw3DLine(QOR3DLineGP& gp) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  using QORCullingRender::DrawPrimitiveSet;
  void DrawPrimitiveSet(QORVizPrimitiveSet* set) override;

 private:
  // A view of a layout is a rep that stands for its background, with all below it.
  struct Views {
    unsigned current = 0;
    unsigned last = 0;
    int depth = 0;
    bool isEmpty = true;

    void Enter();
    void Leave();
  };

  // Which of the cuts in force gave the list a volume. Each kind ends its own, the last one first.
  class Cuts {
   public:
    void Push(QORHLRDisplayList& list, QORVisHLRClippingVolume* volume);
    void Pop(QORHLRDisplayList& list);

   private:
    std::vector<bool> _haveVolumes;
  };

  bool TakesInstance();
  const QOR4x4Matrix& GetPosition() const;
  bool IsLayoutView(QORRep& rep) const;
  bool IsKnown(const QORRep* rep, const QOR4x4Matrix& position);
  QORVisHLRClippingVolume* MakeVolume(const VisClipPlaneDesc& planes) const;
  QORVisHLRClippingVolume* MakeVolume(const float* polygons) const;
  friend QORCutReceiver;
  template <class Letter>
  void BeginCut(Letter* letter);
  void EndCut(const void*) { _otherCuts.Pop(_instances); }

  QORHLRDisplayList _instances;
  class Places;
  std::unique_ptr<Places> _places;  // of the instances, by rep and position
  QORGraphicAttributeSet _instanceAttributes;
  bool _isTaken = false;  // the leaf at hand is an instance
  const bool _hasLayoutViews;
  Views _views;

  // A bag that stands for one object as a whole, of which one instance is recorded under its identifier.
  const QORRep* _clippedBag = nullptr;
  const QORModelIdentificator* _clippedId = nullptr;
  bool _clippedIsTaken = false;

  QOR3DBoundingSphere _visitedSphere;  // around the bag at hand, in the frame of the view
  Cuts _planes, _scissors, _otherCuts;
  float _sceneToleranceScale = 1;
  bool _hasToleranceScale = false;
};
