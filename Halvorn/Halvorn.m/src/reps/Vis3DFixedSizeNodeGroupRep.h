#pragma once

#include "reps/Vis3DNodeGroupRep.h"

// A group whose content keeps its size on the screen at every zoom: one of its units covers as many
// millimetres as the scale factor says. It is scaled about the invariant point, or else about the centre of
// its bounds. Files keep neither.
class QOR_EXPORT Vis3DFixedSizeNodeGroupRep : public Vis3DNodeGroupRep {
  QORDeclareClass;

  static Vis3DFixedSizeNodeGroupRep* CreateRep();
  Vis3DFixedSizeNodeGroupRep(const Vis3DFixedSizeNodeGroupRep&) = default;
  Vis3DFixedSizeNodeGroupRep& operator=(const Vis3DFixedSizeNodeGroupRep&) = default;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using Vis3DNodeGroupRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DFixedSizeNodeGroup* GetIVisSG3DFixedSizeNodeGroup() const;
  unsigned GetSizeInBytes(int mode) override;

  // 0 stands for 1.
  void SetScaleFactor(float factor);
  float GetScaleFactor() const { return _scaleFactor; }
  // Other names for it. A range is its lower end.
  void SetFixedSize(float factor) { SetScaleFactor(factor); }
  void SetFixedSizeRange(float min, float) { SetScaleFactor(min); }
  void GetFixedSizeRange(float& min, float& max) const { min = max = _scaleFactor; }

  // In the frame of the children. The second form takes over a point from `new`; null is none.
  void SetInvariantPoint(const QORMathPointf& point);
  void SetInvariantPoint(QORMathPointf* point);
  void ResetInvariantPoint();
  const QORMathPointf* GetInvariantPoint() const { return _invariantPoint ? &*_invariantPoint : nullptr; }

  bool HasFixedSize() const override { return true; }
  // These take the bounds of content; the group keeps a sphere that holds it at every zoom.
  void SetBoundingElement(const QOR3DBoundingSphere& content) override;
  void AddBoundingElement(const QOR3DBoundingSphere& content) override;

  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  QOR4x4Matrix GetFixedScalingMatrix(QORRender& render);

 protected:
  Vis3DFixedSizeNodeGroupRep() = default;
  ~Vis3DFixedSizeNodeGroupRep() override;

  bool MeasureContent(QORContent content) override;

 private:
  void Changed();
  QORMathPointf GetAnchor(const QOR3DBoundingSphere& bounds) const;
  float GetOwnScaling() const;
  // The bounds of this content, which it keeps.
  QOR3DBoundingSphere KeepSize(const QOR3DBoundingSphere& content);

  float _scaleFactor = 1;
  std::optional<QORMathPointf> _invariantPoint;
  QOR3DBoundingSphere _content;  // what the bounds were made from
};
