#pragma once

#include <span>

#include "Math/QORMathBox.h"
#include "geometry/QORSphereAroundAll.h"

class QOR3DBoundingGP;
class QORGraphicPrimitive;
struct QORGPSlot;

// The box around the primitives of a body. It costs a small part of what the sphere does, which files have.
class QORPrimitiveBox {
 public:
  void Add(const QORGraphicPrimitive* gp);
  void AddSurface(const QOR3DBoundingGP& surface);
  void AddBox(const QORMathBox& box);
  // To a sphere around the same primitives.
  void GiveTo(QOR3DBoundingSphere& sphere) const;
  // A host may have given a body more room than its primitives take.
  bool IsFarSmallerThan(const QOR3DBoundingSphere& sphere) const;

 private:
  QORMathBox _box;
};

// The bounds of a body: the sphere around its primitives, which knows their box.
class QORPrimitiveBounds {
 public:
  // They become infinite by a primitive whose extent isn't known.
  void Add(const QORGraphicPrimitive* gp);
  // False for such a one, which is left out.
  bool AddIfKnown(const QORGraphicPrimitive* gp);
  void Add(const QOR3DBoundingSphere& sphere);
  QOR3DBoundingSphere Get();
  // With another radius in millimetres.
  QOR3DBoundingSphere Get(float radiusMM);

 private:
  QORSphereAroundAll _spheres;
  QORPrimitiveBox _box;
};

// For spheres from old files, which have no boxes.
void QORGiveBox(QOR3DBoundingSphere& sphere, std::span<const QORGPSlot> content);
