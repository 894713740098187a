#pragma once

#include "Math/QORMathPoint.h"
#include "geometry/QOR3x3Matrix.h"
#include "viewpoint/QORViewpoint.h"

class QOR2DBagRep;
class QOR2DBoundingBox;
class QOR2DRep;
class QORVisFilter;
class QORVisRepTypeFilter;

// The camera of a 2D view: an origin on the sheet and a zoom.
class QOR_EXPORT QOR2DViewpoint : public QORViewpoint {
  QORDeclareClass;

  enum Anchor : int;

  QOR2DViewpoint();
  QOR2DViewpoint(const QORMathPoint2Df& origin, float zoom);
  QOR2DViewpoint(const QOR2DViewpoint& source);
  QOR2DViewpoint& operator=(const QOR2DViewpoint& source);
  QOR2DViewpoint& operator*=(const QOR3x3Matrix& matrix) {
    _matrix *= matrix;
    return *this;
  }

  void SetZoom(const float& zoom) override;
  void Reframe(float width, float height, float pixelsPerMM, float ratio) override;
  void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                          float height, float pixelsPerMM, float ratio) override;
  void CreateViewport(float width, float height, float pixelsPerMM, float ratio) override;
  QORViewpoint* Clone(QORViewpoint** block) override;
  QOR2DViewpoint* Clone() override;
  QOR2DViewpoint* FullClone() override;
  using QORViewpoint::ComputeModelFromPixel;
  void ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint, QORMathPointf& farPoint, float width,
                             float height, float pixelsPerMM, float ratio) override;
  void ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width, float height,
                             float pixelsPerMM, float ratio) override;
  float GetScaleFactor(float width, float height, float pixelsPerMM, float ratio) override;
  int SizeOf() override;

  virtual void SetOrigin(const QORMathPoint2Df& origin);
  virtual QORViewpointZoomType GetZoomType() const;
  virtual void SetZoomType(QORViewpointZoomType type);
  virtual int GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const;
  virtual void SetTranslationBounds(float xmin, float xmax, float ymin, float ymax);
  virtual QOR2DBagRep* GetBag() const;
  virtual QOR2DBagRep* GetBagFurtive() const;
  virtual QOR2DBagRep* GetBagOnTop() const;
  virtual QOR2DBagRep* GetBagPrehighlight() const;
  virtual void ReframeOn(const QOR2DBoundingBox& box, float width, float height, float pixelsPerMM,
                         float ratio);

  QORMathPoint2Df GetOrigin() const;
  Anchor GetAnchor() const;
  void SetAnchor(Anchor anchor);
  const QOR3x3Matrix& GetMatrix() const { return _matrix; }
  const QOR3x3Matrix& GetInverseMatrix() {
    _matrix.GetInvertedMatrix(_inverseMatrix);
    return _inverseMatrix;
  }
  void ComputePixelFromModel(float x, float y, float& pixelX, float& pixelY, const float& width,
                             const float& height, const float& pixelsPerMM, const float& ratio);

  // A clipped viewport shows only the rectangle between two corners; the mode tells how, 0 when there is
  // none.
  void CreateClippedViewport(const QORMathPoint2Df& corner, const QORMathPoint2Df& opposite, unsigned mode);
  void ResetClippedViewport();
  int GetClippedViewport(QORMathPoint2Df& corner, QORMathPoint2Df& opposite);

  int GetDepth() const;
  void SetDepth(int depth);
  int IsMain2DViewpoint() const;
  void SetMain2DViewpoint(int main);
  HRESULT AddRepTypeFilter(QORVisRepTypeFilter* filter);
  HRESULT RemoveRepTypeFilter(QORVisRepTypeFilter* filter);
  const list<QORVisFilter>& GetVisFilters() const { return _filters; }
  bool GetVisFiltersApplyFlag() const;
  void SetVisFiltersApplyFlag(bool apply);
  QOR2DBoundingBox GetBoundingBox();

 protected:
  ~QOR2DViewpoint() override;

 private:
  QOR3x3Matrix _matrix;
  QOR3x3Matrix _inverseMatrix;
  list<QORVisFilter> _filters;
};
