#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DRep.h"

// A parallelepiped by a corner and three edges, which look outwards when they are right-handed. It has the
// sides that its mask names, and always twelve lines, drawn when the mask names their direction.
class QOR_EXPORT QOR3DCuboidRep : public QOR3DRep {
  QORDeclareClass;

  // One bit for each side: those at the corner, across u, v and w, then their opposites.
  enum Mask : int {
    AllSides = 0x3F,
    EdgesAlongU = 0x40,
    EdgesAlongV = 0x80,
    EdgesAlongW = 0x100,
    AllEdges = 0x1C0
  };
  enum ElementKind : int { Faces = 0, Edges = 1 };
  static constexpr int SideCount = 6, EdgeCount = 12;

  // With all sides, in a colour of the table. Null for numbers that aren't finite, which Modify ignores.
  static QOR3DCuboidRep* CreateRep(const QORMathPointf& corner, const QORMathVectorf& u,
                                   const QORMathVectorf& v, const QORMathVectorf& w, int color);
  // From -1 to 1 in each coordinate.
  static QOR3DCuboidRep* CreateRep(int mask);
  void Modify(const QORMathPointf& corner);
  void Modify(const QORMathPointf& corner, const QORMathVectorf& u, const QORMathVectorf& v,
              const QORMathVectorf& w);

  int GetFacesStatus() const { return _mask; }
  int GetNumberOfElt(int kind) const;
  QORGraphicPrimitive* GetElement(int kind, int index) const;
  // The sides that it has from 0 on, the lines from SideCount on.
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  // Without the edges that it doesn't show.
  void ListGeometry(QORRepGeometry& geometry) override;
  // Those that the mask shows.
  std::vector<QORGraphicPrimitive*> GetShownElements() const;
  // They stay solid on clear sides.
  QORGraphicAttributeSet GetLookOfLines() const;

  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  vDrawInformation* GetDrawInformation() override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  QOR3DCuboidRep(const QORMathPointf& corner, const QORMathVectorf& u, const QORMathVectorf& v,
                 const QORMathVectorf& w, int mask);
  ~QOR3DCuboidRep() override;

  void BuildFaces();
  void DrawShading_Legacy(QORRender& render, int inside, int mask);

 private:
  struct Side {
    QORMathPointf origin;
    QORMathVectorf a, b;
  };

  Side GetSide(int side) const;
  void SetSphere();
  bool IsClippedAway(QORRender& render) const;
  static bool ShowsEdge(int mask, int edge) { return mask & EdgesAlongU << edge / 4; }

  QORHolder<QORGraphicPrimitive> _faces[SideCount], _lines[EdgeCount];
  QORMathPointf _corner;
  QORMathVectorf _edges[3];
  const int _mask;
};
