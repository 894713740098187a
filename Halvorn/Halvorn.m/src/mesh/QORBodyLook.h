#pragma once

#include <functional>
#include <unordered_map>
#include <utility>

#include "base/QORVisBaseEnv.h"
#include "graph/QORGraphicAttributeSet.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "render/QORRender.h"

class QORCullingRender;
class QORRepRender;

// What the faces, edges and points of a modelled body look like, whichever class of rep holds them.
namespace QORBodyLook {

// Ends the choice of a list in which elements are drawn.
constexpr int AnyElement = QORVizElementTypeCount;
constexpr unsigned InheritedColor = QORColorBlack;
constexpr QORGraphicAttributeSet InheritedLook(InheritedColor << 24, 255);

inline bool IsEdgeType(QORVizGeomType type) {
  return type <= QORVizInternalSmoothEdge || type == QORVizEdge;
}
inline bool IsPointType(QORVizGeomType type) {
  return type >= QORVizBoundaryPoint && type <= QORVizFreePoint;
}

// Of points without attributes: faces hide them.
constexpr QORGraphicAttributeSet PlainPointLook(QORGraphicAttributeSet().GetFirstWord() | QORTypeEdge << 4,
                                                255);

// What the view mode says of edges and points of a type.
bool IsLeftOut(QORVizGeomType edges, const QORRender& render);
bool ShowsPoints(QORVizGeomType type, const QORRender& render, bool bodyHasWires);
// Whether edges lie on shaded faces; if not, they stand for the faces and take their colour.
bool ShowsSurfaces(int viewMode);
inline bool ShowsSurfaces(const QORRender& render) {
  return ShowsSurfaces(render.ViewMode(~0));
}

// To see what is drawn as what, when the switch for that is on.
QORGraphicAttributeSet Mark(QORGraphicAttributeSet attributes, QORVizGeomType type, bool isFlat = false);
void TakeColor(QORGraphicAttributeSet& attributes, const QORGraphicAttributeSet& source);
// What a rep's attributes are to its elements: a highlight and a lowlight are imposed on them instead.
QORGraphicAttributeSet WithoutHighlights(QORGraphicAttributeSet ofRep);
// Sharp edges within a body are half as bright as others.
void Darken(QORGraphicAttributeSet& attributes);
// Black counts as no colour of its own.
bool InheritsColor(const QORGraphicAttributeSet& attributes);

// Colour and thickness that the user's settings have for the borders of bodies.
void TakeBorderLook(QORGraphicAttributeSet& attributes);

struct EdgeLook {
  QORGraphicAttributeSet attributes;
  bool isTransparent = false;
};
// What an edge lacks comes from the attributes of the body's plain edges, or from the dominant ones of its
// faces. All three may be null.
EdgeLook GetEdgeLook(const QORGraphicAttributeSet* attributes, QORVizGeomType type, int viewMode,
                     const QORGraphicAttributeSet* plain, const QORGraphicAttributeSet* faces);
inline EdgeLook GetEdgeLook(const QORGraphicAttributeSet* attributes, QORVizGeomType type,
                            const QORRender& render, const QORGraphicAttributeSet* plain,
                            const QORGraphicAttributeSet* faces) {
  return GetEdgeLook(attributes, type, render.ViewMode(~0), plain, faces);
}
// As a smooth edge that is shown faintly.
QORGraphicAttributeSet AsFaint(const QORGraphicAttributeSet& attributes);
// Thin dashes, which show where faces hide the edge.
EdgeLook AsHidden(EdgeLook look);

// For the outlines of a body without edges.
QORGraphicAttributeSet AsPlainOutline(QORGraphicAttributeSet attributes);
// The same for faces of any rep, as thick as their lines. While they aren't shown it has their colour.
QORGraphicAttributeSet GetOutlineLook(const QORRender& render, const QORGraphicAttributeSet& faces);
// Whether a rep that lies on a path is drawn in the space that the render shows. Custom reps, groups of
// primitives and tubes that are free of spaces are highlighted also when they are hidden, bodies aren't.
bool IsShownOnPath(const QORRep& rep, const QORRender& render, bool alsoWhenHidden);

// By the attributes of a body itself, whatever its faces have.
inline bool IsSolid(const QORGraphicAttributeSet& ofRep) {
  return ofRep.GetType() == QORTypeVolume;
}

// Beside transparent faces, the opaque ones of a solid count as skins: one sees its inside. Renders that
// close the solid where it is cut still know whose faces they are, as long as this lives.
class SolidAsSkins {
 public:
  explicit SolidAsSkins(QORRender& render) : _render(render) {}
  SolidAsSkins(const SolidAsSkins&) = delete;
  SolidAsSkins& operator=(const SolidAsSkins&) = delete;
  ~SolidAsSkins() { Tell(false); }

  // The next face.
  void Convert(QORGraphicAttributeSet& attributes) {
    Tell(attributes.GetType() == QORTypeVolume);
    attributes.SetType(QORTypeSkin);
  }
  void Leave() { Tell(false); }

 private:
  void Tell(bool isOfSolid) {
    if (std::exchange(_isOfSolid, isOfSolid) != isOfSolid) TellRender();
  }
  void TellRender() const;

  QORRender& _render;
  bool _isOfSolid = false;
};
class SolidFaces {
 public:
  // `getLook` answers the attributes of a face.
  SolidFaces(QORRender& render, const QORGraphicAttributeSet& ofRep, int count, auto&& getLook)
      : _skins(render) {
    for (int i = 0; IsSolid(ofRep) && !_isOpen && i < count; ++i)
      _isOpen = getLook(i).GetTransparentMode() != 0;
  }
  // Of the next face.
  QORGraphicAttributeSet GetLook(QORGraphicAttributeSet attributes) {
    const bool isSkin = _isOpen && !attributes.GetTransparentMode();
    isSkin ? _skins.Convert(attributes) : _skins.Leave();
    return attributes;
  }

 private:
  SolidAsSkins _skins;
  bool _isOpen = false;
};

// How the faces of a highlighted body show, whose edges stand for it in frames if it has any. Who picks or
// measures gets them all.
struct HighlightedFaces {
  HighlightedFaces(const QORRender& render, bool hasEdges);

  bool areShown, areWires;
};

// Marks a body by the edges and outlines that are drawn into a list while it lives, and by its rim where none
// of them is in sight.
class MarkByEdges {
 public:
  MarkByEdges(QORRender& render, const QOR3DBoundingSphere& bounds, bool isOn,
              QORVizElementType list = QORVizHighlightedEdges);
  MarkByEdges(const MarkByEdges&) = delete;
  MarkByEdges& operator=(const MarkByEdges&) = delete;
  ~MarkByEdges();

  // After the edges: by the faces a driver finds the rim.
  void StandIn(const std::function<void()>& drawFaces);

 private:
  QORRender& _render;
  const QORVizElementType _list;
  QORCullingRender* _recorder = nullptr;  // while it is on
};

// Finds the colour that covers most of the faces.
class ColorWeights {
 public:
  void Add(int face, const QORGraphicAttributeSet& attributes, float radius);
  // The first face of that colour; -1 without any.
  int GetHeaviest() const;

 private:
  struct Weight {
    int firstFace;
    float radii;
  };
  std::unordered_map<uint64_t, Weight> _weights;
};

// Draws elements in a list of their own while it lives.
class ElementType {
 public:
  ElementType(QORRender& render, int type, bool isOn = true, int endType = -1)
      : _render(render), _type(endType < 0 ? type : endType), _isOn(isOn) {
    if (isOn) render.InheritElementType(type, 1);
  }
  ElementType(const ElementType&) = delete;
  ElementType& operator=(const ElementType&) = delete;
  ~ElementType() {
    if (_isOn) _render.InheritElementType(_type, 0);
  }

 private:
  QORRender& _render;
  const int _type;
  const bool _isOn;
};

// Makes the material of a face, if it has one, the current one while it lives, with the decals on it.
class OwnMaterial {
 public:
  // The materials may be null.
  OwnMaterial(QORRender& render, const QORVisAppliedMaterial* own);
  OwnMaterial(const OwnMaterial&) = delete;
  OwnMaterial& operator=(const OwnMaterial&) = delete;
  ~OwnMaterial();

 private:
  QORRepRender* _render = nullptr;
  uint32_t _pushed = 0;
};

// Faces as polygons of lines, which some view modes show anyway.
class Polygons {
 public:
  Polygons(QORRender& render, bool isOn) : _render(render), _isOn(isOn) {
    if (isOn) render.SetPolygonMode(1);
  }
  Polygons(const Polygons&) = delete;
  Polygons& operator=(const Polygons&) = delete;
  ~Polygons() {
    if (_isOn) _render.SetPolygonMode(_render.ViewMode(QORViewPolygons) != 0);
  }

 private:
  QORRender& _render;
  const bool _isOn;
};

}  // namespace QORBodyLook
