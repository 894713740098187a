/*
 * Places 2D reps in a plane of the 3D scene through the matrix of a 3D bag. CreateRep builds that
 * matrix from an origin and two directions, the AddChild overloads let in only reps that are not
 * 3D, and AddContent turns the children's rectangles into spheres for the bounds of the bag.
 */
#include "twod/QOR2DTo3DRep.h"

#include <utility>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORBagChildren.h"
#include "graph/QORRepChange.h"
#include "graph/QORVizElementType.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DBagRep.h"

QORImplementClass(QOR2DTo3DRep, QOR3DBagRep);

QOR2DTo3DRep::~QOR2DTo3DRep() = default;

QOR2DTo3DRep* QOR2DTo3DRep::CreateRep(QOR2DBagRep* bag, const QORMathPointf& origin,
                                      const QORMathDirectionf& first, const QORMathDirectionf& second,
                                      int staticMode) {
  QOR2DTo3DRep* const rep = new QOR2DTo3DRep;
  if (!rep) return nullptr;
  VisSGObservableStatus::SetObservable(*rep, 1);
  rep->_staticMode = staticMode;
  rep->_attachPoint = origin;
  // The third axis is the product of the two directions: (1, 0, 0) and (0, 1, 0) give (0, 0, 1),
  // the normal of the sheet.
  rep->SetMatrix(QOR4x4Matrix(first, second, first ^ second, origin - QORMathPointf()));
  rep->AddChild(bag);
  return rep;
}

HRESULT QOR2DTo3DRep::AddChild(QORRep* child) {
  // AddParent comes last because it acts on the child: a null, a 3D rep or one that would close a
  // loop is refused before it.
  if (!child || child->IsA3DRep() || QORBagChildren::IsBelow(*this, *child) || FAILED(child->AddParent(this)))
    return E_INVALIDARG;
  QORBagChildren::Append(*this, _children, *child);
  SetInvalid();
  return S_OK;
}
HRESULT QOR2DTo3DRep::AddChild(QORRep& child) {
  return AddChild(&child);
}
HRESULT QOR2DTo3DRep::AddChildren(QORRep& child) {
  return AddChild(&child);
}

void QOR2DTo3DRep::Set2DPriorityAsZ(int on) {
  // Setting the same value again tells nobody of a change.
  if (std::exchange(_2DPriorityAsZ, on) != on) QORTellChange(*this, QORChange::Settings);
}

bool QOR2DTo3DRep::AddContent(QORContent content, QORSphereAroundAll& all) {
  bool hasHidden = false;
  // The list ends with a null. The cast to QOR2DRep rests on AddChild, which turns 3D reps away.
  for (int i = 0; QORRep* const child = _children[i]; ++i)
    hasHidden |= static_cast<QOR2DRep*>(child)->HandBounds(
        content, [&](const QOR2DBoundingBox& box) { all.Add(QOR3DBoundingSphere(box)); });
  return hasHidden;
}

int QOR2DTo3DRep::IsUVMeshToCompute() const {
  return 0;
}

void QOR2DTo3DRep::DrawShading(QORRender& render, int inside) {
  constexpr int AnyElement = QORVizElementTypeCount, ByPriority = 2;
  // The mode is in force only while the children are drawn, and is set back to 0 below.
  if (_2DPriorityAsZ) render.InheritElementType(AnyElement, ByPriority);
  QOR3DBagRep::DrawShading(render, inside);
  if (_2DPriorityAsZ) render.InheritElementType(AnyElement, 0);
}

void QOR2DTo3DRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  // UnStream reads the four values in this same order, before the attach point.
  for (const int value : {_staticMode, _2DPriorityAsZ, _2DAdvancedPriority, _sphericalMode})
    streamer.WriteInt(value);
  streamer.WriteFloat(&_attachPoint.x, 3);
}

void QOR2DTo3DRep::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  for (int* const value : {&_staticMode, &_2DPriorityAsZ, &_2DAdvancedPriority, &_sphericalMode})
    streamer.ReadInt(*value);
  streamer.ReadFloat(&_attachPoint.x, 3);
}
