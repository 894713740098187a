// Which drawable serves which class of rep, and those below it. A render engine doesn't link against
// drawables: it finds the function that makes one by the name of the class.

#include "base/QORVizStaticCodeExtension.h"
#include "batching/vImplDrawable_QOR3DBagRep.h"
#include "drawables/vImplDrawable_Bodies.h"
#include "drawables/vImplDrawable_GPReps.h"
#include "drawables/vImplDrawable_LDHReps.h"
#include "drawables/vImplDrawable_PrimitiveGroups.h"
#include "drawables/vImplDrawable_QOR3DCanonicalRep.h"
#include "drawables/vImplDrawable_QOR3DReferencePlaneRep.h"
#include "drawables/vImplDrawable_Symbols.h"
#include "drawables/vImplDrawable_Tubes.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "twod/Vis2DPrimitiveGroupRep.h"

// clang-format off
#define DRAWABLES(Row) \
  Row(QOR3DAxisRep, vImplDrawable_QOR3DAxisRep) \
  Row(QOR3DAxisSystemRep, vImplDrawable_QOR3DAxisSystemRep) \
  Row(QOR3DBagRep, vImplDrawable_QOR3DBagRep) \
  Row(QOR3DCanonicalRep, vImplDrawable_QOR3DCanonicalRep) \
  Row(QOR3DCuboidRep, vImplDrawable_QOR3DCuboidRep) \
  Row(QOR3DCurvedPipeRep, vImplDrawable_QOR3DCurvedPipeRep) \
  Row(QOR3DCustomRep, vImplDrawable_QOR3DCustomRep) \
  Row(QOR3DCylinderRep, vImplDrawable_QOR3DCylinderRep) \
  Row(QOR3DLDHBagRep, vImplDrawable_QOR3DLDHBagRep) \
  Row(QOR3DLDHGeomRep, vImplDrawable_QOR3DLDHGeomRep) \
  Row(QOR3DPlanRep, vImplDrawable_QOR3DPlanRep) \
  Row(QOR3DReferencePlaneRep, vImplDrawable_QOR3DReferencePlaneRep) \
  Row(QOR3DSimpleSphereRep, vImplDrawable_QOR3DSimpleSphereRep) \
  Row(QORMonoWireRep, vImplDrawable_QORMonoWireRep) \
  Row(QORSurfacicRep, vImplDrawable_QORSurfacicRep) \
  Row(QORVizSurfacicRepProxy, vImplDrawable_QORVizSurfacicRepProxy) \
  Row(QORVizVertexBufferRep, vImplDrawable_QORVizVertexBufferRep) \
  Row(Vis2DPrimitiveGroupRep, vImplDrawable_Vis2DPrimitiveGroupRep) \
  Row(VisPrimitiveGroupRep, vImplDrawable_VisPrimitiveGroupRep)
// clang-format on

#define DEFINE_FACTORY(Rep, Drawable)                              \
  extern "C" QOR_EXPORT vIDrawable* RetrievevIDrawableFor##Rep() { \
    return new Drawable;                                           \
  }
// Defines a function for each row: RetrievevIDrawableForQOR3DAxisRep, for one, returns a new
// vImplDrawable_QOR3DAxisRep. Since they have C linkage, the symbol is exactly this name, the same
// that REGISTER builds as text below.
DRAWABLES(DEFINE_FACTORY)

namespace {

// Announces one factory in three registries: the entry point by library and function name, the
// catalogue by the names of class and interface, and the dictionary by their meta objects.
void Register(const QORMetaClass* meta, const char* entry, vIDrawable* (*factory)()) {
  // Shared by the entry point and the catalogue entry, which have to name the same library.
  constexpr const char* Library = "Halvorn";
  // Comes from the meta object, while the entry's name comes from the spelling in the table, so a
  // row must use the name that the meta object gives.
  const char* const className = meta->GetMetaName();
  // The cast drops the signature. Whoever fetches the pointer has to cast it back to a function
  // without arguments that returns a vIDrawable pointer before calling it.
  QORRegisterEntryPoint(Library, entry, reinterpret_cast<void*>(factory));
  QORRegisterCatalogEntry(className, vIDrawable::ClassName(), Library);
  QORVizStaticCodeExtensionDictionary::RegisterStaticCodeExtension(
      std::make_shared<QORVizStaticCodeExtension<vIDrawable>>(className, vIDrawable::ClassName()), meta,
      vIDrawable::MetaObject());
}

// Runs by itself when the library is loaded, so nothing has to call it. What it uses must work
// that early, perhaps before static objects of other sources are built.
[[gnu::constructor]] void RegisterDrawables() {
// Reads the same table as DEFINE_FACTORY, so a new row yields both the function and its
// registration, and neither can be forgotten.
#define REGISTER(Rep, Drawable) \
  Register(Rep::MetaObject(), "RetrievevIDrawableFor" #Rep, RetrievevIDrawableFor##Rep);
  DRAWABLES(REGISTER)
}

}  // namespace
