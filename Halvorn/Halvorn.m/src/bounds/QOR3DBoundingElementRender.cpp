/*
 * Walks a rep tree as a culling pass and adds up the spheres of the 3D bags in which something is
 * seen. Entering such a bag pushes a flag, visibility tests and draw calls raise the last flag
 * through Note, and leaving the bag pops it and adds its sphere if it was raised. The draw calls
 * here test or note primitives instead of drawing them.
 */
#include "bounds/QOR3DBoundingElementRender.h"

#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

namespace {

// Decides both the push and the pop of a flag, so its answer for a rep must be the same on entry
// and on exit.
bool Is3DBag(QORRep& rep) {
  return rep.IsA3DRep() && rep.GetChildren();
}

}  // namespace

QOR3DBoundingElementRender::QOR3DBoundingElementRender(const QORSupport& support)
    : QORCullingRender(support) {
  SetEnableVDrawInfo(false);
}

int QOR3DBoundingElementRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // Pushed before the base class goes on, so that a test made during its call finds the flag of
  // this bag.
  if (Is3DBag(rep)) _isSeen.push_back(false);
  return QORCullingRender::DrawRepresentation(rep, mode, data);
}

int QOR3DBoundingElementRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  if (Is3DBag(rep) && !_isSeen.empty()) {
    if (_isSeen.back()) {
      // The sphere is brought through the matrix in force, and both radii grow with its scale: a
      // radius of 2 under a scale of 3 counts as 6. Without a matrix the identity serves.
      const QOR3DBoundingSphere& sphere = static_cast<QOR3DRep&>(rep).GetBoundsFor(*this);
      const QOR4x4Matrix placement = GetTopMatrix() ? *GetTopMatrix() : QOR4x4Matrix();
      const auto scale = static_cast<float>(placement.GetScaling());
      _result += {placement * sphere.GetCenter(), sphere.GetRadius() * scale, sphere.GetRadiusMM() * scale};
    }
    // The flag isn't handed to the bag outside. If A holds B and B holds the only visible leaf,
    // just the sphere of B is added.
    _isSeen.pop_back();
  }
  return QORCullingRender::EndDrawRepresentation(rep, data);
}

// Passes the answer on unchanged, so the caller culls as it would without the note. A flag once
// raised is not lowered by a later miss, and outside of any bag nothing is noted.
int QOR3DBoundingElementRender::Note(int isSeen) {
  if (isSeen && !_isSeen.empty()) _isSeen.back() = true;
  return isSeen;
}

// Like the three tests below, this calls QORRepRender directly and so passes over any override in
// QORCullingRender.
int QOR3DBoundingElementRender::CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix,
                                                       float tolerance) {
  return Note(QORRepRender::CheckTriangleVersusBox(triangle, matrix, tolerance));
}

int QOR3DBoundingElementRender::CheckTriangleStripVersusBox(const float* vertices, int count,
                                                            const void* indices, int indexType,
                                                            QOR4x4Matrix* matrix, float tolerance) {
  return Note(
      QORRepRender::CheckTriangleStripVersusBox(vertices, count, indices, indexType, matrix, tolerance));
}

int QOR3DBoundingElementRender::CheckTriangleFanVersusBox(const float* vertices, int count,
                                                          const void* indices, int indexType,
                                                          QOR4x4Matrix* matrix, float tolerance) {
  return Note(
      QORRepRender::CheckTriangleFanVersusBox(vertices, count, indices, indexType, matrix, tolerance));
}

int QOR3DBoundingElementRender::CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut,
                                                       const void* indices, int indexType, int stride,
                                                       QOR4x4Matrix* matrix, float tolerance) {
  return Note(QORRepRender::CheckPolylineVersusBox(vertices, count, segmentsLeftOut, indices, indexType,
                                                   stride, matrix, tolerance));
}

template <class Primitive>
void QOR3DBoundingElementRender::TestDetailCulling(Primitive* primitive) {
  // One hit settles a bag, so its later primitives are spared the test. The primitive gets this
  // render and may call the tests above, which note a hit themselves; noting the result once more
  // does no harm.
  if (primitive && !_isSeen.empty() && !_isSeen.back()) Note(primitive->DetailCulling(this));
}

void QOR3DBoundingElementRender::Draw3DFace(QOR3DFaceGP& gp) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::Draw3DLine(QOR3DLineGP& gp) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  TestDetailCulling(&gp);
}

void QOR3DBoundingElementRender::DrawQORViz3DFace(QORViz3DFace* face) {
  TestDetailCulling(face);
}

void QOR3DBoundingElementRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  // The template argument is spelled out so that DetailCulling is looked up in QORViz3DFace.
  TestDetailCulling<QORViz3DFace>(face);
}

void QOR3DBoundingElementRender::DrawQORViz3DLine(QORViz3DLine* line) {
  TestDetailCulling(line);
}
