/*
 * Exchanges reps for equivalent ones of another kind around the writing and reading of files.
 * Shapes go through up to two conversions, with separate switches for each direction; writing gets
 * a new rep or null, while reading puts the new one in the old one's place. Surfacic bodies can
 * have compact proxies: bodies are collected from a scene, a proxy is built where the primitives
 * allow it, and texture coordinates computed on it can be brought back to the body. The functions
 * that take a body cast without a test, so they need reps such as FindBodies collects.
 */
#include "format/RepSubstitutes.h"

#include "graph/QORSceneWalk.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "linetypes/QORHashNumbers.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORLastingTextures.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QORReplaceReps.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizUVRepConversion.h"

namespace RepSubstitutes {

namespace {

using Converter = QOR3DCanonicalRepConverter;
using Switches = SGUseCanonicalReps;

// Null is allowed.
QORRep* WithLookOf(const QORRep& source, QORRep* made) {
  if (made) QORCopySettings(source, *made);
  return made;
}

// With both switches a tube takes both steps.
QORRep* ConvertShape(QORRep& rep, bool toCanonical, int toSurfacic) {
  QOR3DCanonicalRep* recognized = nullptr;
  if (toCanonical) Converter::ConvertToCanonicalRep(rep, recognized);
  QORHolder<QOR3DCanonicalRep> made(recognized);
  // The second step starts from what was just recognized, or from the rep itself when that is
  // canonical already. If it yields a body, the holder drops the shape in between; if neither step
  // yields anything, the answer is null.
  auto* const shape =
      made || toSurfacic == Converter::NoConversion ? made.get() : QORSysDynamicCast<QOR3DCanonicalRep>(&rep);
  QORSurfacicRep* body = nullptr;
  if (shape) Converter::ConvertToSurfacicRepAccordingToSettings(toSurfacic, *shape, body);
  return WithLookOf(rep, body ? static_cast<QORRep*>(body) : made.release());
}

// Those of derived classes may draw otherwise.
bool HasPackedForm(const QORGraphicPrimitive* gp) {
  // Edges pass along with their derived classes; lines, markers and fixed plans need the exact
  // class.
  if (!gp || QORSysDynamicCast<QOR3DEdgeGP>(gp)) return true;
  if (gp->GetMetaObject() == QOR3DLineGP::MetaObject()) {
    const float* points;
    int count, kind;
    static_cast<const QOR3DLineGP*>(gp)->GetReadOnly(&points, &count, &kind);
    return count < 1 << 20;  // older readers refuse longer packed ones
  }
  return gp->GetMetaObject() == QOR3DMarkerGP::MetaObject() ||
         gp->GetMetaObject() == QOR3DFixedPlanGP::MetaObject();
}

// Answers what it is given for the vertices of one face.
struct KnownTextures : QORMappingOperator {
  using QORMappingOperator::ComputeTextureCoordinates;
  void ComputeTextureCoordinates(const float*, int, const float*, int, const float*, int,
                                 float* textures) const override {
    std::ranges::copy(values, textures);
  }
  // The copy goes by this size and ignores the count it is called with, so there must be exactly
  // three values for each vertex of the face.
  std::vector<float> values;
};

}  // namespace

// Null tells the caller to write the rep as it is, which is the case for bodies when the stream's
// format is UV geometry.
QORRep* ForWriting(QORRep& rep, QORStreamer& streamer) {
  if (FAILED(QORVizIsABody(rep)))
    return ConvertShape(rep, Switches::Stream_ConvertToCanonical(), Switches::Stream_ConvertToSurfacic());
  if (streamer.GetUVR() && streamer.GetUVR()->GetStreamingFormat() == QORVizUVRFormatUVGeometry)
    return nullptr;
  const auto* const body = QORSysDynamicCast<QORVizVertexBufferRep>(&rep);
  if (body && body->GetVertexBuffer()) QORLastingTextures(*body->GetVertexBuffer()).ReportOthers(streamer);
  float sag;
  return WithLookOf(rep, QORVizConvertUVRepToStdRep(rep, sag));
}

// Asks the same switches as AfterReading; one that is added there has to be added here too, or a
// caller that asks first would pass it over.
bool ActsOnReading() {
  return Switches::UnStream_ConvertToCanonical() || Switches::UnStream_ConvertToSurfacic() != 0 ||
         Switches::ForceMeshInUnstream();
}

QORRep* AfterReading(QORRep& read) {
  QORRep* rep =
      ConvertShape(read, Switches::UnStream_ConvertToCanonical(), Switches::UnStream_ConvertToSurfacic());
  // From here the new rep stands where the old one was, so the caller must go on with the answer,
  // not with what it passed.
  if (rep)
    QORReplaceReps({{{&read, rep}}});
  else
    rep = &read;
  // GetMesh is called for its effect on the shape alone; the reference it gives is handed back at
  // once.
  QOR3DCanonical::Mesh* mesh = nullptr;
  if (auto* const shape =
          Switches::ForceMeshInUnstream() ? QORSysDynamicCast<QOR3DCanonicalRep>(rep) : nullptr)
    shape->GetMesh(mesh);
  if (mesh) mesh->Release();
  return rep;
}

std::vector<QORRep*> FindBodies(QORRep& root) {
  std::vector<QORRep*> bodies, pending{&root};
  QORSharedReps shared;
  // A stack of its own instead of recursion, so deep scenes don't use up the call stack. A rep
  // with several parents is taken once.
  while (!pending.empty()) {
    QORRep* const rep = pending.back();
    pending.pop_back();
    if (!shared.IsNew(*rep)) continue;
    if (rep->GetMetaObject() == QORSurfacicRep::MetaObject()) bodies.push_back(rep);
    if (const list<QORRep>* const children = rep->GetChildren())
      pending.insert(pending.end(), children->begin(), children->end());
  }
  return bodies;
}

QORVizSurfacicRepProxy* MakeProxy(QORRep& rep) {
  auto& body = static_cast<QORSurfacicRep&>(rep);
  // Starts behind the faces, which are not checked: with 6 faces, at element 6. A null element
  // ends the loop.
  for (int i = body.GeomNumberOfFaces(); const QORGraphicPrimitive* const gp = body.GetGeomElement(i); ++i) {
    if (!HasPackedForm(gp)) return nullptr;
  }
  QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
  if (proxy) proxy->BuildFrom(&body, 1);
  return proxy;
}

bool IsFullRep(QORRep& body, QORRep& proxy) {
  const auto& full = static_cast<QORSurfacicRep&>(body);
  const auto count = [&](QORVizGeomType type) {
    const QORVizPrimitiveSet* const set = static_cast<QORVizSurfacicRepProxy&>(proxy).GetSet(type);
    // A missing set counts as 0, so a body without edges fits a proxy without an edge set.
    return set ? static_cast<int>(set->GetNumberOfPrimitives()) : 0;
  };
  return count(QORVizFace) == full.GeomNumberOfFaces() && count(QORVizEdge) == full.GeomNumberOfEdges();
}

void TakeComputedTextures(QORRep& rep, QORVizSurfacicRepProxy& proxy, QORStreamer& streamer) {
  auto& body = static_cast<QORSurfacicRep&>(rep);
  const auto take = [&](const QORViz3DFace* shown, auto getFace) {
    const QORVizVertexBuffer* const buffer =
        shown && shown->GetVertexBuffer() ? shown->GetVertexBuffer() : proxy.GetVertexBuffer();
    if (!shown || !buffer || !buffer->TCsHaveBeenUpdated()) return;
    const QORLastingTextures textures(*buffer);
    textures.ReportOthers(streamer);
    if (textures.areAside || textures.dimension != 3 || !textures.values) return;
    const QORVizVertexBuffer* const former = getFace()->GetVertexBuffer();
    // Textures that the body already has are kept. The face is asked for again once edit mode is
    // on, and no pointer from before is used after it.
    if ((former && former->HasTextures()) || FAILED(body.SetEditMode(1))) return;
    QOR3DFaceGP& face = *getFace();
    const QORViz3DFace* const indices = QORVizRenumbering::GetIndices(face);
    std::vector<unsigned> from, to;
    QORVizRenumbering::CollectVertices(*shown, from);
    if (indices && face.GetVertexBuffer()) QORVizRenumbering::CollectVertices(*indices, to);
    if (to.empty() || from.size() != to.size()) return;
    const QORHolder<KnownTextures> known(new KnownTextures);
    known->values.resize(size_t{3} * face.GetVertexBuffer()->GetNumberOfVertices());
    // The two lists pair by place, which is why their lengths had to agree. With 120 in `from` and
    // 4 in `to`, values 360 to 362 go to 12 to 14. Vertices that aren't in `to` keep zeros.
    for (size_t i = 0; i < from.size(); ++i)
      std::copy_n(textures.values + size_t{3} * from[i], 3, &known->values[size_t{3} * to[i]]);
    face.ComputeTextureCoordinates(*known);
    face.GetVertexBuffer()->SetTCsHaveBeenUpdated(1);
  };
  const QORVizPrimitiveSet* const faces = proxy.GetSet(QORVizFace);
  // Relies on face i of the proxy standing for face i of the body; the levels of detail below are
  // paired in the same way.
  for (int i = 0; faces && i < body.GeomNumberOfFaces(); ++i)
    take(static_cast<const QORViz3DFace*>(faces->GetPrimitive(i)), [&] { return body.GeomFace(i); });
  for (int i = 0; i < std::min<int>(body.NumberOfLODs(), proxy.NumberOfLODs()); ++i)
    take(proxy.LODFace(i), [&] { return body.LODFace(i); });
}

// Whatever the order of triangles and of their corners. A body without faces is known by its edges.
size_t GetShapeSum(QORRep& rep) {
  struct Adder : QORVizIteratorVisitor {
    Adder() { VisitTriangles(1); }
    void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
      // A sum doesn't depend on order. Hashing it once more ties the three corners together;
      // otherwise the same corners joined into other triangles would give the same result.
      size_t corners = 0;
      for (const float* const p : triangle.vertices) corners += QORHashNumbers(0, p[0], p[1], p[2]);
      faces += QORHashNumbers(corners, 1);
    }
    void VisitCurve(QORVizCurveIterator& curve) override {
      void* handle;
      if (FAILED(curve.StartIteration(handle, QORVizIterateVertices))) return;
      for (QORVizCurveIterator::QORVizCurveItem item; SUCCEEDED(curve.GetNext(handle, item));)
        edges += QORHashNumbers(0, item.vertex[0], item.vertex[1], item.vertex[2]);
      curve.EndIteration(handle);
    }
    size_t faces = 0, edges = 0;
  } adder;
  adder.Visit(rep);
  return adder.faces ? adder.faces : adder.edges;
}

}  // namespace RepSubstitutes
