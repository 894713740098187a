/*
 * Declares a composite kind that carries one colour, and a default implementation that holds it by
 * value.
 */
#pragma once

#include "Math/QORMathPoint.h"
#include "composites/QORSGCompositeHost.h"

// A diffuse colour: red, green and blue, each nominally 0 to 1.
class QOR_EXPORT QORCompShading : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"7FE41D08-3089-4ED9-9E87-733CE5856D7E", 11, QORTraitRawInfo::Single};
  }

  virtual HRESULT SetDiffuseColor(const QORMathVectorf& color) = 0;
  virtual HRESULT GetDiffuseColor(QORMathVectorf& color) const = 0;
};

class QOR_EXPORT QORCompShadingDefaultImpl : public QORSGCompositeHost1<QORCompShading, QORSGComposite> {
 public:
  HRESULT SetDiffuseColor(const QORMathVectorf& color) override;
  HRESULT GetDiffuseColor(QORMathVectorf& color) const override;

 private:
  // Red until a colour is set, so GetDiffuseColor succeeds from the start and can't tell an unset
  // colour from red.
  QORMathVectorf _color{1, 0, 0};
};
