#pragma once

#include "composites/QORSGCompositeHost.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QORAABox.h"
#include "vectors/QORSGGenVec.h"

class QORRepRender;

// An axis-aligned box, also read as a sphere around it. A sphere that is set becomes the cube around it.
class QOR_EXPORT QORCompBoundingElement : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"2C6C9A6F-F39E-493C-AFC6-9ABA176B704F", 12, QORTraitRawInfo::Single};
  }

  // Bounds the rep in place of its geometry, unless it fails.
  virtual HRESULT Render(QORRepRender& render, int inside) = 0;
  virtual QORSG::QORSGGenVec3<float> GetCenter() const = 0;
  virtual float GetRadius() const = 0;
  virtual HRESULT SetBoundingElement(const QORSG::QORSGGenVec3<float>& centre, float radius) = 0;
  virtual HRESULT SetBoundingBox(const QORAABox& box) = 0;
  virtual QOR3DBoundingSphere GetBoundingElement() const = 0;
  virtual QORAABox GetBoundingBox() const = 0;
};

class QOR_EXPORT QORCompBoundingElementDefaultImpl
    : public QORSGCompositeHost1<QORCompBoundingElement, QORSGComposite> {
 public:
  QORCompBoundingElementDefaultImpl() = default;
  QORCompBoundingElementDefaultImpl(const QORSG::QORSGGenVec3<float>& centre, float radius);
  explicit QORCompBoundingElementDefaultImpl(const QORAABox& box) : _box(box) {}

  // E_NOTIMPL: the rep's geometry counts.
  HRESULT Render(QORRepRender& render, int inside) override;
  QORSG::QORSGGenVec3<float> GetCenter() const override;
  float GetRadius() const override;
  // E_INVALIDARG, and no change, for what is no number.
  HRESULT SetBoundingElement(const QORSG::QORSGGenVec3<float>& centre, float radius) override;
  HRESULT SetBoundingBox(const QORAABox& box) override;
  QOR3DBoundingSphere GetBoundingElement() const override;
  QORAABox GetBoundingBox() const override { return _box; }

 private:
  QORAABox _box;
};
