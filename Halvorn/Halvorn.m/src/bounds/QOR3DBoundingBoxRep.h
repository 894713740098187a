#pragma once

#include <optional>

#include "reps/QOR3DFinalBagRep.h"

// Shows a bounding sphere as the wire cube around it, with a marker at each corner. It can't be picked.
class QOR_EXPORT QOR3DBoundingBoxRep : public QOR3DFinalBagRep {
  QORDeclareClass;

  // Without a sphere that holds a volume there is no cube.
  static QOR3DBoundingBoxRep* CreateRep();
  static QOR3DBoundingBoxRep* CreateRep(const QOR3DBoundingSphere* sphere);
  // Of the rep's sphere as it is now. A path that ends at the rep puts the cube where its top sees the rep.
  static QOR3DBoundingBoxRep* CreateRep(QOR3DRep* rep, QORRepPath* path);
  // A copy has a drawing of its own.
  QOR3DBoundingBoxRep(const QOR3DBoundingBoxRep& source);
  QOR3DBoundingBoxRep& operator=(const QOR3DBoundingBoxRep& source);

  // Adds the drawing of a box with these sides.
  void CreateBox(const QORMathPointf& centre, float dx, float dy, float dz);

 protected:
  QOR3DBoundingBoxRep() = default;
  explicit QOR3DBoundingBoxRep(const QOR3DBoundingSphere* sphere);
  QOR3DBoundingBoxRep(QOR3DRep* rep, QORRepPath* path);
  ~QOR3DBoundingBoxRep() override;

 private:
  struct Box {
    QORMathPointf centre;
    QORMathVectorf sides;
  };
  void CopyBox(const QOR3DBoundingBoxRep& source);

  std::optional<Box> _box;  // the last one created
};
