/*
 * Defines the placement of a ring as an interface, with a default implementation over a single
 * matrix. The calls build on each other through that matrix, so their order matters: a whole
 * matrix set late replaces the moves and turns made before it.
 */
#pragma once

#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGTransformMatrix44.h"

class QOR4x4Matrix;

// The placement of what a ring stands for.
class QOR_EXPORT QORCompTransform : public QORSGComposite {
 public:
  // A ring takes one placement, but several rings can share the same composite; a change to it
  // then moves what stands in each of them.
  static constexpr QORTraitRawInfo Trait() {
    return {"E02F0D30-7430-4A88-A933-68754B04B6CB", 5, QORTraitRawInfo::Single};
  }

  virtual HRESULT SetFromQOR4x4Mat(const QOR4x4Matrix& matrix) = 0;
  virtual HRESULT SetFromMatrix44(const QORSG::QORSGTransformMatrix44& matrix) = 0;
  virtual HRESULT GetAsMatrix44(QORSG::QORSGTransformMatrix44& matrix) const = 0;
  virtual void Translate(const QORSG::QORSGDVector& translation) = 0;
  // In the own frame, before the placement so far.
  virtual void Rotate(const QORSG::QORSGDVector& axis, double angle) = 0;
  virtual void SetScale(double scale) = 0;
  virtual double GetScale() const = 0;
  virtual void SetPosition(const QORSG::QORSGDPoint& position) = 0;
  virtual QORSG::QORSGDPoint GetPosition() const = 0;
};

class QOR_EXPORT QORCompTransformDefaultImpl : public QORSGCompositeHost1<QORCompTransform, QORSGComposite> {
 public:
  HRESULT SetFromQOR4x4Mat(const QOR4x4Matrix& matrix) override;
  HRESULT SetFromMatrix44(const QORSG::QORSGTransformMatrix44& matrix) override;
  HRESULT GetAsMatrix44(QORSG::QORSGTransformMatrix44& matrix) const override;
  void Translate(const QORSG::QORSGDVector& translation) override;
  void Rotate(const QORSG::QORSGDVector& axis, double angle) override;
  void SetScale(double scale) override;
  double GetScale() const override;
  void SetPosition(const QORSG::QORSGDPoint& position) override;
  QORSG::QORSGDPoint GetPosition() const override;

 private:
  // The whole state: scale, rotation and position have no fields of their own that could disagree
  // with it.
  QORSG::QORSGTransformMatrix44 _matrix;
};
