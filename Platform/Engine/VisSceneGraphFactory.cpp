/*
 * Keeps a process-wide pointer to one scene-graph factory and declares the scene-graph interfaces
 * by name. The constructor first makes the interface module, then offers its object as the
 * process's factory; the destructor withdraws it. GetSceneGraphFactory only reads that pointer, so
 * it finds nothing until a derived factory has been constructed.
 */
#include "Engine/VisSceneGraphFactory.h"

#include <atomic>
#include <iterator>

#include "Engine/IVisSG.h"
#include "System/QOROMModule.h"

namespace {

// Constant initialisation makes the pointer usable by a factory constructed during another file's
// static initialisation.
constinit std::atomic<VisSceneGraphFactory*> processFactory{nullptr};

struct Interface {
  const char* name;
  GUID id;
};
// Name and identifier come from one token: IVisSGNode gives "IVisSGNode" and IID_IVisSGNode.
#define SG_INTERFACE(name) \
  { #name, IID_##name }
constexpr Interface interfaces[] = {
    SG_INTERFACE(IVisSGObject),
    SG_INTERFACE(IVisSGNode),
    SG_INTERFACE(IVisSG2DNode),
    SG_INTERFACE(IVisSG2DNodeGroup),
    SG_INTERFACE(IVisSG2DFixedSizeNodeGroup),
    SG_INTERFACE(IVisSG2DPrimitiveIterator),
    SG_INTERFACE(IVisSG2DPrimitiveGroup),
    SG_INTERFACE(IVisSG3DNode),
    SG_INTERFACE(IVisSG3DNodeGroup),
    SG_INTERFACE(IVisSG3DBillboard),
    SG_INTERFACE(IVisSG3DFixedSizeNodeGroup),
    SG_INTERFACE(IVisSG3DPrimitiveIterator),
    SG_INTERFACE(IVisSG3DPrimitiveGroup),
    SG_INTERFACE(IVisSG3DBody),
    SG_INTERFACE(IVisSGPrimitive),
    SG_INTERFACE(IVisSG2DPrimitive),
    SG_INTERFACE(IVisSG2DPolyline),
    SG_INTERFACE(IVisSG2DPoint),
    SG_INTERFACE(IVisSG3DPrimitive),
    SG_INTERFACE(IVisSG3DCurve),
    SG_INTERFACE(IVisSG3DPolyline),
    SG_INTERFACE(IVisSG3DMesh),
    SG_INTERFACE(IVisSG3DFace),
    SG_INTERFACE(IVisSG3DPoint),
    SG_INTERFACE(IVisSGTessellatedPrimitive),
    SG_INTERFACE(IVisSGCustomPrimitive),
    SG_INTERFACE(IVisSGGPGPUPrimitive),
    SG_INTERFACE(IVisSGCell),
    SG_INTERFACE(IVisSGFilter),
    SG_INTERFACE(IVisSG2DModeFilter),
    SG_INTERFACE(IVisSGAnnotation),
    SG_INTERFACE(IVisSGScissorFilter),
    SG_INTERFACE(IVisSGClippingFilter),
    SG_INTERFACE(IVisSGContextFilter),
    SG_INTERFACE(IVisSGCurveClippingFilter),
    SG_INTERFACE(IVisSGLayerFilter),
};
#undef SG_INTERFACE

// Factories look up the makers of further objects by the names of their interfaces.
QOROMModule* DeclareInterfaces();
constexpr QORRegistration registrations[] = {nullptr, DeclareInterfaces, nullptr};

QOROMModule& InterfaceModule() {
  // Made on first use; the language lets only one thread construct it.
  static QOROMModule module({registrations, std::end(registrations) - 1});
  return module;
}

QOROMModule* DeclareInterfaces() {
  for (const Interface& known : interfaces) {
    QORFillDictionary(known.id, CLSID_QORMetaClass,
                      zmo::internal::fct_RetrieveMetaObject(known.name, QORMetaClass::Interface, nullptr,
                                                            "QORNull", "Halvorn", sizeof(void*), known.id));
  }
  return &InterfaceModule();
}

}  // namespace

VisSceneGraphFactory::VisSceneGraphFactory() {
  InterfaceModule();
  VisSceneGraphFactory* none = nullptr;
  // Succeeds only while the pointer is null, so a second factory leaves the first in place.
  processFactory.compare_exchange_strong(none, this);
}

VisSceneGraphFactory::~VisSceneGraphFactory() {
  VisSceneGraphFactory* self = this;
  // Clears the pointer only if it still holds this object. With A made before B, destroying B
  // changes nothing, while destroying A leaves none: B doesn't move up.
  processFactory.compare_exchange_strong(self, nullptr);
}

HRESULT VisSceneGraphFactory::GetSceneGraphFactory(VisSceneGraphFactory*& factory) {
  factory = processFactory;
  return factory ? S_OK : E_FAIL;
}
