#pragma once

#include "Engine/IVisSG.h"
#include "reps/QOR3DBagRep.h"

// A bag that turns about the origin so that the +z side of its content faces the viewer. A cylindrical one
// turns about its y axis only; in a spherical one that axis follows the viewer's up. Files keep no type.
class QOR_EXPORT Vis3DBillboardRep : public QOR3DBagRep {
  QORDeclareClass;

  using Vis3DBillboardType = ::Vis3DBillboardType;

  static Vis3DBillboardRep* CreateRep(Vis3DBillboardType type = Vis3DBillboardType_Cylindrical);
  Vis3DBillboardRep(const Vis3DBillboardRep&) = default;
  Vis3DBillboardRep& operator=(const Vis3DBillboardRep&) = default;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DBagRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DBillboard* GetIVisSG3DBillboard() const;
  unsigned GetSizeInBytes(int mode) override;

  // Whatever is not cylindrical is spherical.
  void SetBillboardType(Vis3DBillboardType type);
  Vis3DBillboardType GetBillboardType() const { return _type; }
  // What turns the y axis of a cylindrical one into this direction; S_FALSE when it lies there.
  HRESULT GetCylindricalRotationMatrix(const QORMathDirectionf& direction, QOR4x4Matrix& rotation) const;

  // The bounds hold the content however it is turned.
  void SetBoundingElement(const QOR3DBoundingSphere& content) override;
  void AddBoundingElement(const QOR3DBoundingSphere& content) override;

  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  Vis3DBillboardRep() = default;
  ~Vis3DBillboardRep() override;

  bool MeasureContent(QORContent content) override;

  // The shortest turn of b onto a; none when either is null.
  static void ComputeAlignAxisTransform(QORMathVector a, QORMathVector b, QOR4x4Matrix& turn);
  // Without a 3D viewpoint both leave the matrix alone.
  static void ComputeCylindricalTransform(QORRender& render, QOR4x4Matrix& turn);
  static void ComputeSphericalTransform(QORRender& render, QOR4x4Matrix& turn);

 private:
  void DrawTurned(QORRender& render, auto&& draw) const;

  Vis3DBillboardType _type = Vis3DBillboardType_Cylindrical;
};
