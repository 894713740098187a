/*
 * Turns groups of primitives into draw information through a vPrimitiveGroupBuild. The build takes
 * in the primitives first, then the lists that say in which view modes triangles, lines and points
 * are drawn, and Finish yields the result. The 3D group also passes in skinning data found in the
 * rep's composite ring and takes its view modes from the table in the class, while the 2D group
 * has neither. If a step of the build fails, the caller gets E_FAIL and a null info.
 */
#include "drawables/vImplDrawable_PrimitiveGroups.h"

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "composites/QORCompSkeleton.h"
#include "composites/QORSGCompositeRing.h"
#include "drawables/vPrimitiveGroupBuild.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "twod/Vis2DPrimitiveGroupRep.h"

using Group = vPrimitiveGroupBuild::Group;

namespace {

// The ring keeps it.
template <class Composite>
const Composite* Find(const QORRep& rep) {
  QORSGCompositeRing* const ring = rep.GetCompositeRing();
  QORSGCompositeRing::CompositePtr found;
  // The tag alone vouches for the type in the cast below, so a composite must be stored under its
  // own trait's tag.
  if (ring) found = ring->GetViewFromTag(Composite::Trait().GetTraitTag());
  return found ? &static_cast<const Composite&>(*found) : nullptr;
}

vPrimitiveGroupBuild::Skin GetSkin(const QORRep& rep) {
  vPrimitiveGroupBuild::Skin skin;
  // The two composites are looked up independently. A rep with neither keeps the skin as it was
  // constructed, and one with only a skeleton gets bones but no transformations.
  if (const auto* const skeleton = Find<QORCompSkeleton>(rep))
    skeleton->GetSkeleton(skin.boneIDs, skin.boneWeights);
  if (const auto* const animation = Find<QORCompSkinAnimation>(rep))
    animation->GetAnimation(skin.transformations, skin.boneCount, skin.positions, skin.instanceCount);
  return skin;
}

// False when the factory refuses something.
bool AddAll(const auto& group, vPrimitiveGroupBuild& build) {
  for (int i = 0; i < group.GetVisPrimitiveSize(); ++i) {
    const QORHolder<VisPrimitive> primitive(group.GetVisPrimitive(i));
    const QORHolder<VisAttribute> attribute(group.GetAttribut(i));
    // An entry that lacks its primitive or its attribute is skipped without an error, but the
    // numbers of the others don't close up. If entry 1 of three is incomplete, the build gets 0
    // and 2, so a number still leads back to its place in the group.
    if (primitive && attribute && !build.Add(static_cast<uint32_t>(i), *primitive, *attribute)) return false;
  }
  return true;
}

}  // namespace

HRESULT vImplDrawable_VisPrimitiveGroupRep::IsCompilable(QORRep&, bool, bool& compilable, bool& observable,
                                                         vDrawableData*& data) {
  compilable = observable = true;
  data = nullptr;
  return S_OK;
}

HRESULT vImplDrawable_VisPrimitiveGroupRep::ComputeDrawInfoWithFactory(QORRep& ipRep, unsigned,
                                                                       vDrawInformation*& info,
                                                                       BufferFactory& factory,
                                                                       DrawInfoLifecycle, vDrawableData*) {
  info = nullptr;
  const auto* const rep = dynamic_cast<const VisPrimitiveGroupRep*>(&ipRep);
  QORAssertFatal(rep != NULL);
  factory.AttachMemento(ipRep, nullptr);
  vPrimitiveGroupBuild build(factory, GetSkin(ipRep));
  if (!AddAll(*rep, build)) return E_FAIL;
  for (unsigned group = 0; group < Group::GroupCount; ++group) {
    // The row has no length, so only Never stops this loop. The group number is also the row
    // number, which ties the order of the Group enum to that of the table.
    for (const ViewModeKey* key = viewModes[group]; *key != Never; ++key)
      build.List(static_cast<Group>(group), *key);
  }
  return (info = build.Finish()) ? S_OK : E_FAIL;
}

HRESULT vImplDrawable_VisPrimitiveGroupRep::ClearDrawInformation(QORRep& rep) {
  QORCompDrawInformations* const composite = vImplDrawableUtils::GetComposite(rep);
  if (!composite || !dynamic_cast<VisPrimitiveGroupRep*>(&rep)) return E_FAIL;
  // The type is tested before this, so a rep of another kind gets E_FAIL and keeps its data.
  composite->SetIDrawableData(nullptr);
  return S_OK;
}

HRESULT vImplDrawable_VisPrimitiveGroupRep::GetGeomBE(QORRep& rep, unsigned, QOR3DBoundingSphere& sphere) {
  sphere = static_cast<QOR3DRep&>(rep).GetBoundingElement();
  return S_OK;
}

HRESULT vImplDrawable_VisPrimitiveGroupRep::EnumerateGPGPUPrimitives(QORRep& rep,
                                                                     GPGPUPrimitiveEnumerator& enumerator) {
  const auto& group = static_cast<const VisPrimitiveGroupRep&>(rep);
  for (int i = 0; i < group.GetVisPrimitiveSize(); ++i) {
    const QORHolder<VisPrimitive> primitive(group.GetVisPrimitive(i));
    // The geometry type is what justifies the static cast in the callback's argument. The holder
    // lets go of the primitive when the iteration ends. A group without such primitives still
    // gives S_OK.
    if (primitive && primitive->GetGeomType() == VisPrimitive::ComputedGeometry)
      enumerator.EnumerateGPGPUPrimitivesCallback(static_cast<VisGPGPUPrimitive*>(primitive.get()));
  }
  return S_OK;
}

HRESULT vImplDrawable_Vis2DPrimitiveGroupRep::ComputeDrawInfoWithFactory(QORRep& ipRep, unsigned,
                                                                         vDrawInformation*& info,
                                                                         BufferFactory& factory,
                                                                         DrawInfoLifecycle, vDrawableData*) {
  info = nullptr;
  const auto* const rep = dynamic_cast<const Vis2DPrimitiveGroupRep*>(&ipRep);
  QORAssertFatal(rep != NULL);
  factory.AttachMemento(ipRep, nullptr);
  vPrimitiveGroupBuild build(factory, {});
  if (!AddAll(*rep, build)) return E_FAIL;
  // The empty key is the one that the 3D table gives to points, so here triangles and lines don't
  // depend on the view mode either.
  for (unsigned group = 0; group < Group::GroupCount; ++group) build.List(static_cast<Group>(group), {});
  return (info = build.Finish()) ? S_OK : E_FAIL;
}
