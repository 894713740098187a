/*
 * Builds the draw information of cylinders and pipes through one vBodyBuild: assemblies first,
 * then the commands of the faces, then those of the end circles and the centre line, until Finish
 * hands over the result. The derived classes differ in two points, the rep that CheckRep accepts
 * and whether the centre line stands for the faces. A kept result is returned before any of this
 * starts.
 */
#include "drawables/vImplDrawable_Tubes.h"

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "drawables/vBodyBuild.h"
#include "drawables/vBodyDrawLists.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORBodyLook.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderRep.h"

using Drawable = vImplDrawable_QORBaseObserverRep;

namespace {

constexpr uint32_t Faces = QORViewFaces, Edges = QORViewEdges, Mono = QORViewMonochromeFaces,
                   Hidden = QORViewHiddenEdges;
// Each key is a mask and the value wanted under it; a bit in the mask but not in the value must be
// off. The third, for example, wants Hidden, Edges and Faces on and Mono off, while the first
// leaves Mono and Hidden open.
constexpr ViewModeKey CircleKeys[] = {{Edges | Faces, Edges},
                                      {Mono | Edges | Faces, Edges | Faces},
                                      {Hidden | Mono | Edges | Faces, Hidden | Edges | Faces},
                                      {Mono | Edges, Mono | Edges},
                                      {Hidden | Mono | Edges, Hidden | Mono | Edges}};

// On shaded faces they are like the edges of bodies that have no look of their own.
QORGraphicAttributeSet GetCircleLook(QORGraphicAttributeSet look, uint32_t viewMode) {
  // The mode is the value of a key, so the second and third of CircleKeys drop the look of the rep
  // here. The third then has the plain outline turned into its hidden form, while the fifth does
  // that to the look of the rep.
  if (viewMode & Faces) look = QORBodyLook::AsPlainOutline({});
  return viewMode & Hidden ? QORBodyLook::AsHidden({look}).attributes : look;
}

}  // namespace

HRESULT Drawable::IsCompilable(QORRep&, bool, bool& compilable, bool& observable, vDrawableData*& data) {
  compilable = observable = true;
  data = nullptr;
  return S_OK;
}

HRESULT Drawable::GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle, unsigned& count,
                                        const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                        vDrawableData*& data) {
  CheckRep(rep);
  // KeptByRep replaces the lifecycle of the caller, so the answer is the same for each lifecycle.
  return vExtIDrawable::GetNumberOfGeometries(rep, KeptByRep, count, matrices, spheres, data);
}

HRESULT Drawable::ClearDrawInformation(QORRep& rep) {
  ClearWithData(rep);
  return S_OK;
}

HRESULT Drawable::ComputeDrawInfoWithFactory(QORRep& rep, unsigned, vDrawInformation*& info,
                                             BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                             vDrawableData*) {
  CheckRep(rep);
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  vBodyBuild build(rep, factory);
  const QOR3DBoundingGP* const gp = build.GetBody().faces[0].gp;
  // A first face without a primitive, or assemblies that can't be made, end the build before any
  // command exists.
  if (!QORCheckPointer(gp) || !build.CreateAssemblies()) return E_FAIL;
  build.CreateFaceCommands();
  CreateLineOptimizedCommands(rep, build);
  return (info = build.Finish()) ? S_OK : E_FAIL;
}

void Drawable::CreateLineOptimizedCommands(const QORRep& rep, vBodyBuild& build) const {
  TemporaryDrawInfo& info = build.GetDrawInfo();
  const vBodyView& body = build.GetBody();
  const GPIdxMap& lines = info.primitivesMap[vBodySemantic::eSemanticEdge];
  QORGraphicAttributeSet look = QORBodyLook::WithoutHighlights(rep.GetRepGAS());
  look.SetType(QORTypeEdge);
  // With two levels of detail this lists the circles of level 0 at sag 0, those of levels 1 and 2
  // at the two sags of the body, and then one level at lastLineSag for each line range. That last
  // level is added even without draws, so that the circles end there.
  const auto add = [&](ViewModeKey key, auto&& getCircles, bool showsCenterLine) {
    std::vector<vDrawDesc::Level> levels = {{0, getCircles(0)}};
    for (size_t i = 0; i < body.lods.size(); ++i) levels.push_back({body.lods[i].sag, getCircles(i + 1)});
    for (const vIndexBufferRange& range : lines.m_LODIdxMap) {
      levels.push_back({body.lastLineSag, {}});
      if (showsCenterLine && range.count != 0)
        levels.back().draws = {{range, info.pools.Refer(look), vDrawableSemantic::kEdge, 0}};
    }
    info.drawDesc.AddDraws(key, levels);
  };
  for (const ViewModeKey key : CircleKeys) {
    const uint32_t word = info.pools.Refer(GetCircleLook(look, key.value));
    const auto getCircles = [&](size_t level) {
      // The circles lie in pairs, two to a level: 0 and 1 belong to level 0, 2 and 3 to level 1.
      // The others get no look and so no draw.
      return vBodyDrawLists::Gather(
          lines, key.value & Hidden ? DrawRecord::HiddenEdges : 0,
          [&](size_t circle) { return circle / 2 == level ? std::optional(word) : std::nullopt; });
    };
    // For cylinders the centre line follows the circles under the same keys; for pipes these keys
    // end with an empty level.
    add(key, getCircles, !CenterLineStandsForFaces());
  }
  // Pipes get the centre line under a key of its own that asks only for Faces, with no circles at
  // the nearer levels. Without line ranges the key would have no draws at all, so it is left out.
  if (CenterLineStandsForFaces() && !lines.m_LODIdxMap.empty())
    add(
        {Faces, Faces}, [](size_t) { return std::vector<DrawRecord>(); }, true);
}

void vImplDrawable_QOR3DCylinderRep::CheckRep(QORRep& rep) const {
  QORAssertFatal(dynamic_cast<QOR3DCylinderRep*>(&rep) != nullptr);
}

void vImplDrawable_QOR3DCurvedPipeRep::CheckRep(QORRep& rep) const {
  QORAssertFatal(dynamic_cast<QOR3DCurvedPipeRep*>(&rep) != nullptr);
}
