#pragma once

#include "geometry/QOR3x3Matrix.h"
#include "viewpoint/QORViewpoint.h"

class QOR2DBagRep;
class QOR2DBoundingBox;
class QOR2DRep;
class QORVisFilter;
class QORVisRepTypeFilter;

// The camera of a flat view, such as a drawing sheet. The origin is the point of the sheet that stands at the
// anchor: in the middle of the drawing, at one of its sides or corners. The zoom type tells what a unit of
// the model measures: millimetres times the zoom, or the same share of the drawing at every size of it.
//
// In a part of the drawing (SetGLViewport) the view shows the middle of what it would show in all of it, as
// high as that part: in half the height a millimetre is half as long.
class QOR_EXPORT QOR2DViewpoint : public QORViewpoint {
  QORDeclareClass;

  // One of each group, or both centred.
  enum Anchor : int { Center = 0, Left = 1, Right = 2, Top = 4, Bottom = 8 };

  QOR2DViewpoint();
  QOR2DViewpoint(const QORMathPoint2Df& origin, float zoom);
  // Copies show nothing; an assigned viewpoint keeps its matrix.
  QOR2DViewpoint(const QOR2DViewpoint& source);
  QOR2DViewpoint& operator=(const QOR2DViewpoint& source);
  QOR2DViewpoint& operator*=(const QOR3x3Matrix& matrix);
  static const char* VIEWPOINT2D_DESTROYED();

  // The camera. Values that are no numbers are ignored.
  void SetZoom(const float& zoom) override;
  virtual void SetOrigin(const QORMathPoint2Df& origin);
  QORMathPoint2Df GetOrigin() const { return _sheet.origin; }
  virtual QORViewpointZoomType GetZoomType() const;
  virtual void SetZoomType(QORViewpointZoomType type);
  Anchor GetAnchor() const { return _sheet.anchor; }
  void SetAnchor(Anchor anchor);
  // The part of the sheet that the view stays in; answers whether there are such bounds.
  virtual int GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const;
  virtual void SetTranslationBounds(float xmin, float xmax, float ymin, float ymax);
  // From the plane of the view to the model.
  const QOR3x3Matrix& GetMatrix() const { return _matrix; }
  const QOR3x3Matrix& GetInverseMatrix();

  // Reps.
  virtual QOR2DBagRep* GetBag() const;
  virtual QOR2DBagRep* GetBagFurtive() const;
  virtual QOR2DBagRep* GetBagOnTop() const;
  virtual QOR2DBagRep* GetBagPrehighlight() const;
  void AddRep(QOR2DRep* rep);
  void RemoveRep(QOR2DRep* rep);
  void AddFurtiveRep(QOR2DRep* rep);
  void RemoveFurtiveRep(QOR2DRep* rep);
  void AddOnTopRep(QOR2DRep* rep);
  void RemoveOnTopRep(QOR2DRep* rep);
  void AddPrehighlightRep(QOR2DRep* rep);
  void RemovePrehighlightRep(QOR2DRep* rep);
  // For what a pick found, a QORVizBasePathElement2DRep, which marks one place of a shared symbol.
  void AddRepForHighlight(QOR2DRep* rep);
  void RemoveRepFromHighlight(QOR2DRep* rep);
  void EmptyHighlightBag();
  void AddHighlightBag() {}
  void RemoveHighlightBag() {}
  // The same without touching the bounds, until the end of a batch.
  void RemoveReps(QOR2DRep* rep);
  void RemoveFurtiveReps(QOR2DRep* rep);
  void RemoveOnTopReps(QOR2DRep* rep);
  void RemovePrehighlightReps(QOR2DRep* rep);
  void EndRemoveReps();
  void EndRemoveFurtiveReps();
  void EndRemovePRehighlightReps();
  void EndRemoveRepsFromHighlight();
  void EndAddRepsForHighlight() {}
  // Refuse 3D reps.
  HRESULT AddRep(QORRep& rep, QORVisRepresentationRole role) override;
  HRESULT RemoveRep(QORRep& rep, QORVisRepresentationRole role, int unused) override;
  HRESULT RemoveAll(QORVisRepresentationRole role) override;
  HRESULT ComputeBoundingElement(QORVisRepresentationRole role) override;
  // Of all layers but the highlighted one.
  QOR2DBoundingBox GetBoundingBox();
  // Of what the space of the view shows.
  QOR2DBoundingBox GetShownBox();

  // Reps that the view leaves out.
  HRESULT AddRepTypeFilter(QORVisRepTypeFilter* filter);
  HRESULT RemoveRepTypeFilter(QORVisRepTypeFilter* filter);
  const list<QORVisFilter>& GetVisFilters() const { return _filters; }
  bool GetVisFiltersApplyFlag() const { return _sheet.filtersApply; }
  void SetVisFiltersApplyFlag(bool apply) { _sheet.filtersApply = apply; }

  // Pixels.
  void ComputeModelFromPixel(float pixelX, float pixelY, float& x, float& y, const float& width,
                             const float& height, const float& pixelsPerMM, const float& ratio);
  void ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint, float width,
                             float height, float pixelsPerMM, float ratio) override;
  void ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint, QORMathPointf& farPoint, float width,
                             float height, float pixelsPerMM, float ratio) override;
  void ComputePixelFromModel(float x, float y, float& pixelX, float& pixelY, const float& width,
                             const float& height, const float& pixelsPerMM, const float& ratio);
  void ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width, float height,
                             float pixelsPerMM, float ratio) override;
  float GetScaleFactor(float width, float height, float pixelsPerMM, float ratio) override;

  // What the view shows.
  void Reframe(float width, float height, float pixelsPerMM, float ratio) override;
  virtual void ReframeOn(const QOR2DBoundingBox& box, float width, float height, float pixelsPerMM,
                         float ratio);
  void CreateViewport(float width, float height, float pixelsPerMM, float ratio) override;
  void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                          float height, float pixelsPerMM, float ratio) override;
  // A clipped view shows only the rectangle between two corners. In mode 1 they are points of the model; in
  // mode 2 they are pixels, and the anchor is one of this rectangle. Mode 0 is none.
  void CreateClippedViewport(const QORMathPoint2Df& corner, const QORMathPoint2Df& opposite, unsigned mode);
  void ResetClippedViewport() { _sheet.clippedMode = 0; }
  // In pixels, as the last viewport was made; answers the mode.
  int GetClippedViewport(QORMathPoint2Df& corner, QORMathPoint2Df& opposite) const;

  QORViewpoint* Clone(QORViewpoint** block) override;
  QOR2DViewpoint* Clone() override;
  QOR2DViewpoint* FullClone() override;
  QOR2DViewpoint* CloneOnTop() override;
  int SizeOf() override;
  QORDLPool* GetDisplayListPool() override;
  QORPooledDisplayList* GetPooledDisplayList() override;
  void AttachIndicator(QORIndicator* indicator) override;
  // A number for the caller.
  int GetDepth() const { return _sheet.depth; }
  void SetDepth(int depth) { _sheet.depth = depth; }
  int IsMain2DViewpoint() const { return _main2D; }
  void SetMain2DViewpoint(int main) { _main2D = main; }

 protected:
  ~QOR2DViewpoint() override;

 private:
  static constexpr float Unbounded = 1e10f;
  enum BagIndex { Main, Furtive, OnTop, Prehighlight, Highlight, BagCount };

  // How the plane of the view lies on the drawing: pixels = (point - origin) * scale + anchor, with rows that
  // count down.
  struct Mapping {
    double scaleX = 0, scaleY = 0;  // 0 for an unknown zoom type
    double anchorX = 0, anchorY = 0;
    QORMathPoint2Df origin;
  };

  // From pixels in a part of the drawing to those of a view of the whole size: (pixel - corner) * scale, and
  // the margin on the left.
  struct Window {
    double left = 0, top = 0;
    double scale = 1, margin = 0;
  };

  void CreateBags();
  QOR2DBagRep* GetBagOf(QORVisRepresentationRole role) const;
  void CopyFilters(const QOR2DViewpoint& source);
  Window GetWindow(float width, float height) const;
  Mapping GetMapping(float width, float height, float pixelsPerMM, float ratio) const;
  // The place of the anchor in a rectangle; without one the coordinate stays.
  void PlaceAnchor(float left, float right, float bottom, float top, float& x, float& y) const;
  QORMathPoint2Df ToSheet(const Mapping& mapping, QORMathPoint2Df pixel, float width, float height) const;
  // The origin that keeps what is seen, these sides, within the translation bounds.
  QORMathPoint2Df KeepWithinBounds(float left, float right, float bottom, float top) const;

  // What copies and assigned viewpoints take over.
  struct Sheet {
    QORMathPoint2Df origin;
    QORMathPoint2Df clippedPixels[2];
    QORMathPoint2Df clippedCorners[2];
    float xmin = -Unbounded, xmax = Unbounded, ymin = -Unbounded, ymax = Unbounded;
    int clippedMode = 0;
    int depth = 0;
    QORViewpointZoomType zoomType = QORZoomAbsolute;
    float stretch = 1;
    Anchor anchor = Center;
    bool filtersApply = false;
  };

  // No member may point into its own object: raw clones copy bytes.
  Sheet _sheet;
  int _hasBounds = 0;
  int _main2D = 0;
  QOR3x3Matrix _matrix;
  QOR3x3Matrix _inverseMatrix;
  QOR2DBagRep* _bags[BagCount] = {};
  list<QORVisFilter> _filters;
};
