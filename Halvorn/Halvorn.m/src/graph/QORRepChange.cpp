/*
 * Carries the news of a changed rep to those who depend on it. The table audiences has a row for
 * each QORChange, which says what the rep drops, whether its draw information goes and what
 * observers are told. TellLibrary does the first part and decides whether to go on; TellObservers
 * then passes the reports to the occurrence hook. Two overloads serve callers that know the
 * primitives concerned, or that have a complete report of their own.
 */
#include "graph/QORRepChange.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "composites/QORSGCompositeRing.h"
#include "graph/QOREditWatch.h"
#include "graph/QORRep.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORIGPVisitor.h"

namespace {

// How much the rep drops: Bounds leads to SetInvalid, OfLooks to DropDerived(false) and Everything
// to DropDerived(true).
enum Derived : uint8_t { Nothing, Bounds, OfLooks, Everything };

struct Report {
  // None means that there is nothing to report: TellObservers skips it, so a row may leave out its
  // second report.
  VisSGFeatureType kind = VisSGFeature_None;
  uint32_t parameter = 0;
};

// Who hears of a change, in this order.
struct Audience {
  QORChange change;
  Derived dropped;         // by the rep
  bool isDrawnAnew;        // the draw information goes
  Report first, second{};  // to observers
};

// Where the kind is the same, the parameter tells reports apart: five of these share
// VisSGFeature_RenderProperties.
constexpr Report OtherPrimitives{VisSGFeature_Geometry, VisSGGeometry_Changed},
    SamePrimitives{VisSGFeature_Geometry, VisSGGeometry_Shape}, Geometry{VisSGFeature_Geometry},
    ValidCoordinates{VisSGFeature_Geometry, VisSGGeometry_TCValid},
    FaceMaterials{VisSGFeature_Geometry, VisSGGeometry_Materials}, Attributes{VisSGFeature_Attributes},
    Material{VisSGFeature_Material}, MaterialProperty{VisSGFeature_RenderProperties, 4},
    TextProperty{VisSGFeature_RenderProperties, 5}, NewDecal{VisSGFeature_RenderProperties, 7},
    OldDecal{VisSGFeature_RenderProperties, 8}, OtherMaterial{VisSGFeature_RenderProperties, 9},
    TextureMatrix{VisSGFeature_TextureMatrix}, MatrixSet{VisSGFeature_Matrix, 1};

constexpr Audience audiences[] = {
    {QORChange::Primitives, Everything, true, OtherPrimitives},
    {QORChange::Vertices, Everything, true, SamePrimitives},
    {QORChange::Shape, Everything, true, Geometry},
    {QORChange::Arrays, OfLooks, true, OtherPrimitives},
    {QORChange::Extent, Nothing, false, Geometry},
    {QORChange::TextureCoordinates, Nothing, true, ValidCoordinates, SamePrimitives},
    {QORChange::TextureMatrix, Nothing, false, TextureMatrix},
    {QORChange::Place, Bounds, false, MatrixSet},
    {QORChange::Size, Bounds, false, Attributes},
    {QORChange::Look, Nothing, false, Attributes},
    {QORChange::Settings, Nothing, false, Attributes},
    {QORChange::PrimitiveLooks, OfLooks, true, Attributes},
    {QORChange::Materials, Nothing, false, Material, MaterialProperty},
    {QORChange::MaterialReplaced, Nothing, false, OtherMaterial},
    {QORChange::DecalAdded, Bounds, false, NewDecal},
    {QORChange::DecalRemoved, Bounds, false, OldDecal},
    {QORChange::PrimitiveMaterials, OfLooks, true, Attributes, FaceMaterials},
};
// Rows are found by index, so their order must be that of the enum. adjacent_find looks for a pair
// that does not rise; with none, 17 rows with values from 0 to 16 must each sit at their own
// index. An enumerator added at the end must replace PrimitiveMaterials here.
static_assert(std::ranges::adjacent_find(audiences, std::greater_equal{}, &Audience::change) ==
                  std::end(audiences) &&
              std::size(audiences) == static_cast<size_t>(QORChange::PrimitiveMaterials) + 1);

// What observers must know of primitives beyond their geometry.
class VisGPFeatureCollector final : public QORGPDefaultVisitor {
 public:
  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override {}
  void Visit3DAnnotationTextGP(const QOR3DAnnotationTextGP&) override { hasText = true; }

  bool hasText = false;
};

// Answers whether observers have to hear of it as well.
inline bool TellLibrary(QORRep& rep, const Audience& audience) {
  if (audience.dropped == Bounds)
    rep.SetInvalid();
  else if (audience.dropped != Nothing)
    rep.DropDerived(audience.dropped == Everything);
  // The watch hears of it either way, as ClearDrawInformation tells it too.
  audience.isDrawnAnew ? rep.ClearDrawInformation() : QOREditWatch::Tell(rep);
  // Of some reps the hook drops the draw information, whether they are observed or not.
  return rep.GetObserverHook() || (audience.change == QORChange::Look && rep.GetCompositeRing());
}

void TellObservers(QORRep& rep, Report report, VisSGOccurrenceUpdateData data = {}) {
  data.kind = report.kind;
  data.parameter = report.parameter;
  if (report.kind != VisSGFeature_None) VisSGOccurrenceHook::FeatureModified(rep, data);
}

}  // namespace

void QORTellChange(QORRep& rep, QORChange change) {
  const Audience& audience = audiences[static_cast<size_t>(change)];
  if (!TellLibrary(rep, audience)) return;
  // The flag dropDrawInformation is for Look alone; flag1 is set for PrimitiveLooks and
  // PrimitiveMaterials, the rows that pair Attributes with new drawing. The second report carries
  // neither.
  TellObservers(rep, audience.first,
                {.dropDrawInformation = change == QORChange::Look,
                 .flag1 = audience.first.kind == VisSGFeature_Attributes && audience.isDrawnAnew});
  TellObservers(rep, audience.second);
}

void QORTellChange(QORRep& rep, std::span<QORGraphicPrimitive* const> added,
                   std::span<QORGraphicPrimitive* const> removed) {
  const Audience& audience = audiences[static_cast<size_t>(QORChange::Primitives)];
  if (!TellLibrary(rep, audience)) return;
  VisGPFeatureCollector features;
  for (const QORGraphicPrimitive* const gp : added) gp->Visit(features);
  // Removed primitives count as well, since a text that goes also matters. They must therefore
  // still exist during this call.
  for (const QORGraphicPrimitive* const gp : removed) gp->Visit(features);
  if (features.hasText) TellObservers(rep, TextProperty);
  // Observers get pointers into the caller's arrays, not copies, so both must stay unchanged until
  // this returns.
  TellObservers(rep, audience.first,
                {.object = added.data(),
                 .objectValue = static_cast<uint32_t>(added.size()),
                 .object2 = removed.data(),
                 .objectValue2 = static_cast<uint32_t>(removed.size())});
}

// The rep keeps its bounds and its draw information: a change that affects either must go through
// a QORChange.
void QORTellChange(QORRep& rep, const VisSGOccurrenceUpdateData& change) {
  QOREditWatch::Tell(rep);
  VisSGOccurrenceHook::FeatureModified(rep, change);
}
