/*
 * Sends an event to the subscribers when a rep or a vertex buffer ends, or a surfacic rep is
 * modified. Both public methods lead to Dispatch, which uses the RepEvent as an index into Kinds,
 * to find the event to send and the name it carries. If that event has clients, a QORRepEvent is
 * built around the object and handed to the base class for delivery. One manager serves the whole
 * process, and the environment can switch it off.
 */
#include "graph/QORRepCallbackManager.h"

#include <cstring>

#include "System/QORGetEnv.h"
#include "graph/QORRepEvent.h"

QORImplementClass(QORRepCallbackManager, QORCallbackManager);
// A new kind needs a line here, its declaration in the header, an enumerator in RepEvent and a row
// in Kinds.
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_SURFACIC_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DBAG_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DCURVEDPIPE_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DCURVE_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DCYLINDER_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DLOD_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DLODBAG_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DCUSTOM_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DLINE_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DPLAN_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_3DPOINT_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_MONOWIRE_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_VIZMONOWIRE_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_VIZUV3D_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_VIZVERTEXBUFFER_REP_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_VIZVERTEXBUFFER_DELETED);
QORImplementEvent(QORRepCallbackManager, VISU_MANAGER_SURFACIC_REP_MODIFIED);

namespace {

using Manager = QORRepCallbackManager;

// In the order of RepEvent.
constexpr struct {
  // A function, called at dispatch, as a constexpr table can hold its address but not its result.
  // The row must match the enumerator: QOR3DBagRepDeleted is 2, so it takes the third.
  const char* (*event)();
  const char* name;
} Kinds[] = {
    {Manager::VISU_MANAGER_REP_DELETED, "QORRepDeleted"},
    {Manager::VISU_MANAGER_SURFACIC_REP_DELETED, "QORSurfacicRepDeleted"},
    {Manager::VISU_MANAGER_3DBAG_REP_DELETED, "QOR3DBagRepDeleted"},
    {Manager::VISU_MANAGER_3DCURVEDPIPE_REP_DELETED, "QOR3DCurvedPipeRepDeleted"},
    {Manager::VISU_MANAGER_3DCURVE_REP_DELETED, "QOR3DCurveRepDeleted"},
    {Manager::VISU_MANAGER_3DCYLINDER_REP_DELETED, "QOR3DCylinderRepDeleted"},
    {Manager::VISU_MANAGER_3DLOD_REP_DELETED, "QOR3DLodRepDeleted"},
    {Manager::VISU_MANAGER_3DLODBAG_REP_DELETED, "QOR3DLodBagRepDeleted"},
    {Manager::VISU_MANAGER_3DCUSTOM_REP_DELETED, "QOR3DCustomRepDeleted"},
    {Manager::VISU_MANAGER_3DLINE_REP_DELETED, "QOR3DLineRepDeleted"},
    {Manager::VISU_MANAGER_3DPLAN_REP_DELETED, "QOR3DPlanRepDeleted"},
    {Manager::VISU_MANAGER_3DPOINT_REP_DELETED, "QOR3DPointRepDeleted"},
    {Manager::VISU_MANAGER_MONOWIRE_REP_DELETED, "QORMonoWireRepDeleted"},
    {Manager::VISU_MANAGER_VIZMONOWIRE_REP_DELETED, "QORVizMonoWireRepDeleted"},
    {Manager::VISU_MANAGER_VIZUV3D_REP_DELETED, "QORVizUV3DRepDeleted"},
    {Manager::VISU_MANAGER_VIZVERTEXBUFFER_REP_DELETED, "QORVizVertexBufferRepDeleted"},
    {Manager::VISU_MANAGER_VIZVERTEXBUFFER_DELETED, "QORVizVertexBufferDeleted"},
    {Manager::VISU_MANAGER_SURFACIC_REP_MODIFIED, "QORSurfacicRepModified"},
};

// Exactly 1 counts: values such as true or 01 leave the callbacks on. The answer is kept from the
// first call, so later changes to the environment have no effect.
bool AreCallbacksOff() {
  static const bool areOff = [] {
    const char* const value = QORGetEnv("DeactivateQORRepCallbacks");
    return value && std::strcmp(value, "1") == 0;
  }();
  return areOff;
}

}  // namespace

// Never destroyed: reps may end as late as the process.
QORRepCallbackManager* QORRepCallbackManager::GetQORRepCallbackManager() {
  static auto* const manager = new QORRepCallbackManager;
  return manager;
}

// One body for both object types: the type of the pointer picks the QORRepEvent constructor, and
// the getter for the other type then gives null.
HRESULT QORRepCallbackManager::Dispatch(RepEvent kind, auto* object) {
  if (!object || AreCallbacksOff()) return E_FAIL;
  const auto index = static_cast<size_t>(kind);
  // The range test must come before Kinds is read. A negative kind has become a huge size_t, so
  // the one comparison rejects it too. Having no clients is a success, and saves building the
  // event.
  if (index >= std::size(Kinds) || !HasClients(Kinds[index].event())) return S_OK;
  // Lives on the stack until Dispatch returns, so a handler must not keep its address.
  QORRepEvent event(QORUnicodeString(Kinds[index].name), object);
  DispatchCallbacks(Kinds[index].event(), &event, nullptr);
  return S_OK;
}

HRESULT QORRepCallbackManager::DispatchQORRepCallbacks(RepEvent kind, QORRep* rep) {
  return Dispatch(kind, rep);
}

HRESULT QORRepCallbackManager::DispatchQORVizVertexBufferCallbacks(RepEvent kind,
                                                                   QORVizVertexBuffer* buffer) {
  return Dispatch(kind, buffer);
}
