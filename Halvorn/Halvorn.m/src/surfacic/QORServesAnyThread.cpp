/*
 * Tells whether a primitive or a rep may be used by several threads, by comparing exact classes
 * with a fixed list. A rep passes only if its own class is known and each primitive in it passes,
 * so the question goes down from the rep through its lists to the single primitive.
 */
#include "surfacic/QORServesAnyThread.h"

#include <algorithm>

#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QORPlainReps.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

template <class... Classes>
bool IsOneOf(const QORGraphicPrimitive& gp) {
  // A derived class doesn't match, since it may override what is called while drawing.
  return (QORIsExactly<Classes>(gp) || ...);
}

bool AllServe(int count, auto&& getGP) {
  for (int i = 0; i < count; ++i) {
    if (!QORServesAnyThread(getGP(i))) return false;
  }
  return true;
}

// Goes through typed elements, isos, faces, edges and levels of detail. Another kind of primitive
// in the body would have to be added here, or a host's class in it would go unnoticed.
bool AllServe(const QORSurfacicRep& body) {
  for (const QORGeomGPSet* set = body.GetGeomGPSet(); set; set = set->GetNext()) {
    if (!AllServe(set->GetSize(), [&](int i) { return set->GetGP(i); })) return false;
  }
  for (int iso = 0; iso < body.GeomNumberOfIsos(); ++iso) {
    int count = 0;
    QOR3DLineGP** const lines = body.GeomIso(iso, &count);
    if (!AllServe(count, [&](int i) { return lines[i]; })) return false;
  }
  return AllServe(body.GeomNumberOfFaces(), [&](int i) { return body.GeomFace(i); }) &&
         AllServe(body.GeomNumberOfEdges(), [&](int i) { return body.GeomEdge(i); }) &&
         AllServe(body.NumberOfLODs(), [&](int i) { return body.LODFace(i); });
}

}  // namespace

bool QORServesAnyThread(const QORGraphicPrimitive* gp) {
  return !gp || IsOneOf<QOR3DFaceGP, QOR3DLineGP, QOR3DEdgeGP, QOR3DMarkerGP, QOR3DInternalSmoothEdgeGP,
                        QOR3DPolylineGP, QOR3DLineGPWithCrvParams, QOR3DEdgeGPWithCrvParams,
                        QOR3DEdgeGPHighCurvatureStep>(*gp);
}

bool QORServesAnyThread(const QORRep& rep) {
  if (QORIsExactly<QORSurfacicRep>(rep)) return AllServe(static_cast<const QORSurfacicRep&>(rep));
  // Empty slots pass, as null does.
  return QORIsExactly<QOR3DCustomRep>(rep) &&
         std::ranges::all_of(static_cast<const QOR3DCustomRep&>(rep).GetSlots(),
                             [](const QORGPSlot& slot) { return QORServesAnyThread(slot.gp); });
}
