/*
 * Builds the draw information of reps that are made of separate graphic primitives. Each
 * ComputeDrawInfoWithFactory checks the type of the rep, returns what is kept if there is any, and
 * otherwise feeds the primitives to a VisGPSetDrawInfoGenerator that makes the result. The
 * analyzer given to the generator fixes the view modes and looks: three kinds of rep have their
 * own, and the sphere takes the plain vGPAnalyzer. Custom reps also remember in their drawable
 * data whether their primitives are supported.
 */
#include "drawables/vImplDrawable_GPReps.h"

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "drawables/VisGPSetDrawInfoGenerator.h"
#include "drawables/vCustomRepGPKindVisitor.h"
#include "drawables/vGPAnalyzer.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DCustomRep.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "surfacic/QORMonoWireRep.h"

using enum vDrawableSemantic::Type;
using Data = QOR3DCustomRepDrawableData;

namespace {

constexpr uint32_t FacesAndEdges = QORViewFaces | QORViewEdges;

// For custom reps: lines show in any mode with faces or edges, and faces fall back to their
// outlines when only edges are shown.
class vCustomRepGPAnalyzer final : public vGPAnalyzer {
 public:
  explicit vCustomRepGPAnalyzer(int namingContext) : _namingContext(namingContext) {}

 private:
  // In a wire frame the sides of the triangles stand for a face.
  void MakeFaceEntries(Entries& entries) override {
    vGPAnalyzer::MakeFaceEntries(entries);
    // Needs Faces clear, while the entry of the base class needs it set, so a mode with both bits
    // shows only the filled triangles.
    entries.push_back(
        {{FacesAndEdges, QORViewEdges}, GetOwnLook(), kTriangle, DrawRecord::AsEdges | DrawRecord::Unlit});
    // Only the outline entry, the last one added, changes from volume to skin; the filled one
    // keeps the primitive's look.
    if (!GetCurrentAttribute() || GetCurrentAttribute()->GetType() != QORTypeVolume) return;
    QORGraphicAttributeSet look = *GetCurrentAttribute();
    look.SetType(QORTypeSkin);
    entries.back().look = look;
  }
  // Edges get the same keys as lines but skip MakeLineEntries, so their look isn't turned into an
  // opaque edge.
  void MakeEdgeEntries(Entries& entries) override { MakeDefaultLineEntries(entries); }
  void MakeDefaultLineEntries(Entries& entries) override {
    // A key demands exact values, so "faces or edges" takes three of them: edges alone, faces
    // alone, and both. They exclude each other, so no mode draws a line twice.
    for (const uint32_t shown : {uint32_t{QORViewEdges}, uint32_t{QORViewFaces}, FacesAndEdges})
      entries.push_back({{FacesAndEdges, shown}, GetOwnLook(), kLine, DrawRecord::Unlit});
  }
  void MakeDefaultMarkerEntries(Entries& entries) override {
    constexpr int OfConstruction = 2;
    // In naming context 2, markers vanish under QORViewWithoutPoints. In any other the mask is 0
    // and no view mode hides them.
    entries.push_back(
        {{_namingContext == OfConstruction ? uint32_t{QORViewWithoutPoints} : 0, 0}, GetOwnLook()});
  }
  void MakeSymbolEntries(Entries& entries, uint8_t flags) override {
    vGPAnalyzer::MakeSymbolEntries(entries, flags);
    // Replaces the rep's look, which the base class has just put into the last entry, by an opaque
    // copy of the primitive's attributes, or of default ones if it has none.
    QORGraphicAttributeSet look = GetCurrentAttribute() ? *GetCurrentAttribute() : QORGraphicAttributeSet();
    look.SetTransparentMode(0);
    entries.back().look = look;
  }

  const int _namingContext;
};

// For wires and their points. Only the default makers are replaced, so the base class still fills
// in the kind, the flags and the opaque edge look of lines.
class vMonoWireRepGPAnalyzer final : public vGPAnalyzer {
  void MakeDefaultLineEntries(Entries& entries) override {
    entries.push_back({{QORViewWithoutWires, 0}, GetOwnLook()});
  }
  void MakeDefaultMarkerEntries(Entries& entries) override {
    constexpr uint32_t WithoutVertices = 1 << 15, Edges = QORViewEdges, HiddenLines = QORViewHiddenLines;
    // Points need at least one of Edges and HiddenLines, which again takes three exclusive keys;
    // the two Without bits must be clear in each.
    for (const uint32_t shown : {Edges, HiddenLines, Edges | HiddenLines})
      entries.push_back({{QORViewWithoutWires | WithoutVertices | Edges | HiddenLines, shown}, GetOwnLook()});
  }
};

// All in every view mode, and with the look of the rep, but that lines are never clear.
class vCuboidRepGPAnalyzer final : public vGPAnalyzer {
  void MakeFaceEntries(Entries& entries) override {
    entries.push_back({{}, vGPDrawEntry::OfRep(), kTriangle});
  }
  // Replaces the whole maker, not just the defaults, so the edge look of the base class isn't
  // applied. Opacity is asked for as a change to the rep's look instead.
  void MakeLineEntries(Entries& entries) override {
    entries.push_back({{}, vGPDrawEntry::OfRep{DrawRecord::Opaque}, kLine, DrawRecord::Unlit});
  }
};

}  // namespace

HRESULT vImplDrawable_QOR3DCustomRep::IsCompilable(QORRep& rep, bool checkRoot, bool& compilable,
                                                   bool& observable, vDrawableData*& data) {
  compilable = observable = false;
  data = nullptr;
  const auto* const custom = dynamic_cast<QOR3DCustomRep*>(&rep);
  Data* const kept = custom ? Data::RetrieveOrCreate(rep) : nullptr;
  if (!custom || (checkRoot && !vImplDrawableUtils::GetComposite(rep))) return E_FAIL;
  // Once evaluated, the rep isn't asked again. A rep with an unsupported primitive stays
  // observable but isn't compilable.
  if (kept && !kept->HasFlag(Data::NotEvaluated)) {
    observable = kept->IsCompilable();
    compilable = observable && !kept->HasFlag(Data::Unsupported);
    return S_OK;
  }
  const HRESULT result = IsRepObservable(rep, checkRoot, compilable, observable, data);
  // Returns before SetSupported, so a rep that can't be observed isn't recorded as one with
  // unsupported primitives.
  if (FAILED(result) || !compilable) return result;
  compilable = custom->AreGPsCompilable();
  if (kept) kept->SetSupported(compilable);
  return S_OK;
}

HRESULT vImplDrawable_QOR3DCustomRep::GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle,
                                                            unsigned& count, const QOR4x4Matrix*& matrices,
                                                            const QOR3DBoundingSphere*& spheres,
                                                            vDrawableData*& data) {
  const HRESULT result = vExtIDrawable::GetNumberOfGeometries(rep, lifecycle, count, matrices, spheres, data);
  // Data from a composite belongs to it and must not be replaced. Without a composite the base
  // class has made plain data for the caller, which is exchanged for the custom kind below.
  if (FAILED(result) || vImplDrawableUtils::GetComposite(rep)) return result;
  auto* const own = new Data;
  // Reads the old data, so it has to come before the exchange that destroys it.
  own->SetSupported(data->IsCompilable());
  std::exchange(data, own)->Destroy();
  return S_OK;
}

HRESULT vImplDrawable_QOR3DCustomRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                 vDrawInformation*& info,
                                                                 BufferFactory& factory,
                                                                 DrawInfoLifecycle lifecycle,
                                                                 vDrawableData*) {
  auto* const pCRep = dynamic_cast<QOR3DCustomRep*>(&rep);
  QORAssertFatal(pCRep != nullptr);
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  // The size is an upper limit, since null and hidden primitives are passed over below.
  VisGPSetDrawInfoGenerator generator(factory, pCRep->GetGPSize(),
                                      std::make_unique<vCustomRepGPAnalyzer>(rep.GetNamingContext()));
  for (int i = 0; i < pCRep->GetGPSize(); ++i) {
    const QORGraphicPrimitive* const gp = pCRep->GetGP(i);
    // Declared inside the loop, so that each primitive starts from default attributes and takes
    // nothing over from the one before.
    QORGraphicAttributeSet attributes;
    pCRep->GetAttribut(i, attributes);
    if (!gp || attributes.GetShowMode()) continue;
    // A new visitor for each primitive, because its kind accumulates: one that reports lines and
    // then markers ends as Mixed, which is -1.
    vCustomRepGPKindVisitor kind;
    gp->Visit(kind);
    generator.AddGraphicPrimitive(*gp, attributes, kind.GetKind());
  }
  return generator.GenerateDrawInformation(info);
}

HRESULT vImplDrawable_QOR3DCustomRep::GetGeomBE(QORRep& rep, unsigned, QOR3DBoundingSphere& sphere) {
  auto* const placed = dynamic_cast<QOR3DRep*>(&rep);
  // Always the rep's own sphere, whatever the lod and even when draw information is kept, unlike
  // the base class. On failure the caller's sphere is left untouched.
  if (placed) sphere = placed->GetBoundingElement();
  return placed ? S_OK : E_FAIL;
}

bool vImplDrawable_QOR3DCustomRep::SkipDrawsForViewMode(uint32_t viewMode) {
  // Skips only a mode in which none of these bits is set.
  return !(viewMode & QORViewAnyBits);
}

HRESULT vImplDrawable_QORMonoWireRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                 vDrawInformation*& info,
                                                                 BufferFactory& factory,
                                                                 DrawInfoLifecycle lifecycle,
                                                                 vDrawableData*) {
  info = nullptr;
  const auto* const pRep = dynamic_cast<QORMonoWireRep*>(&rep);
  if (!QORCheckPointer(pRep)) return E_FAIL;
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  // Reached only when something is really built; kept information has been returned before the
  // factory is touched.
  factory.AttachMemento(rep, nullptr);
  VisGPSetDrawInfoGenerator generator(
      factory, pRep->GeomNumberOfElt(QORBoundaryPoint) + pRep->GeomNumberOfElt(QORWireEdge),
      std::make_unique<vMonoWireRepGPAnalyzer>());
  QORGraphicAttributeSet attributes;
  // Points go in before wires, and each kind from its last element to its first: three elements
  // are taken as 2, 1, 0, and with none the loop doesn't run.
  for (const QORGeomType type : {QORBoundaryPoint, QORWireEdge}) {
    for (int i = pRep->GeomNumberOfElt(type); i-- > 0;) {
      const QORGraphicPrimitive* const gp = pRep->GeomElt(type, i);
      // A null element gives up the whole build, whereas a custom rep passes over it.
      if (!QORCheckPointer(gp)) return E_FAIL;
      pRep->GetGeomEltAttribut(type, i, attributes);
      generator.AddGraphicPrimitive(*gp, attributes, type == QORWireEdge ? kLine : kPoint);
    }
  }
  return generator.GenerateDrawInformation(info);
}

bool vImplDrawable_QORMonoWireRep::SkipDrawsForViewMode(uint32_t viewMode) {
  // True for 0 and for QORViewWithoutWires alone. A mode that has this bit and others isn't
  // skipped; there the keys of the analyzer hide the draws.
  return !(viewMode & ~QORViewWithoutWires);
}

HRESULT vImplDrawable_QOR3DCuboidRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                 vDrawInformation*& info,
                                                                 BufferFactory& factory,
                                                                 DrawInfoLifecycle lifecycle,
                                                                 vDrawableData*) {
  info = nullptr;
  const auto* const pRep = dynamic_cast<QOR3DCuboidRep*>(&rep);
  if (!QORCheckPointer(pRep)) return E_FAIL;
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  const int faceCount = pRep->GetNumberOfElt(QOR3DCuboidRep::Faces);
  // A cuboid with neither faces nor edges is a failure, not an empty result.
  if (faceCount + pRep->GetNumberOfElt(QOR3DCuboidRep::Edges) == 0) return E_FAIL;
  const std::vector<QORGraphicPrimitive*> shown = pRep->GetShownElements();
  VisGPSetDrawInfoGenerator generator(factory, static_cast<unsigned>(shown.size()),
                                      std::make_unique<vCuboidRepGPAnalyzer>());
  for (int i = 0; const QORGraphicPrimitive* const gp : shown) {
    if (!QORCheckPointer(gp)) return E_FAIL;
    // Position alone tells faces from edges, so the list must begin with the faces. With a
    // faceCount of 6, elements 0 to 5 go in as kFace and those from 6 on as kLine. No attributes
    // are passed, as the analyzer uses the look of the rep.
    generator.AddGraphicPrimitive(*gp, i++ < faceCount ? kFace : kLine);
  }
  return generator.GenerateDrawInformation(info);
}

HRESULT vImplDrawable_QOR3DSimpleSphereRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                       vDrawInformation*& info,
                                                                       BufferFactory& factory,
                                                                       DrawInfoLifecycle lifecycle,
                                                                       vDrawableData*) {
  info = nullptr;
  auto* const pRep = dynamic_cast<QOR3DSimpleSphereRep*>(&rep);
  if (!QORCheckPointer(pRep)) return E_FAIL;
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  // The sphere is a single primitive, so the generator is sized for one and a null element leaves
  // nothing to build.
  const QORGraphicPrimitive* const gp = pRep->GetGeomElement(0);
  if (!QORCheckPointer(gp)) return E_FAIL;
  VisGPSetDrawInfoGenerator generator(factory, 1, std::make_unique<vGPAnalyzer>());
  generator.AddGraphicPrimitive(*gp, kTriangle);
  return generator.GenerateDrawInformation(info);
}
