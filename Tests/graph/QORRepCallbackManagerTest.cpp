/*
 * Checks that the end of a rep or vertex buffer reaches a subscriber who asked for that kind of
 * event. A client subscribes on construction, the object is then created and destroyed, and the
 * manager calls the client back with an event naming the kind and carrying the pointer. The client
 * stores what it hears, and the test compares this afterwards. The client must therefore exist
 * before the object dies and must still be alive when it does.
 */
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "System/QORString.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepEvent.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "reps/QOR3DCurveRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QOR3DPointRep.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

using Manager = QORRepCallbackManager;

// Hears of one kind of event.
struct Client {
  explicit Client(const char* event) {
    AddCallback(this, Manager::GetQORRepCallbackManager(), event, &Client::Hear);
  }
  // Unsubscribes from the shared manager, which outlives each client; otherwise later deletions
  // would call into a dead object.
  ~Client() { RemoveSubscriberCallbacks(this, Manager::GetQORRepCallbackManager()); }

  void Hear(const char*, void*, QORNotification* notification, void*, int) {
    auto& event = *static_cast<QORRepEvent*>(notification);
    heard.push_back(QORString(event.GetRepEventName()).CastToCharPtr());
    reps.push_back(event.GetRepBeingDeleted());
    buffers.push_back(event.GetVertexBufferBeingDeleted());
  }

  std::vector<std::string> heard;
  // These pointers refer to objects that are being deleted, so they serve for comparison only and
  // must not be followed later.
  std::vector<QORRep*> reps;
  std::vector<QORVizVertexBuffer*> buffers;
};

template <class Rep>
void ExpectToHear(const char* event) {
  const Client client(event);
  QORRep* const rep = Rep::CreateRep();
  rep->Destroy();
  // A vector with exactly one element also proves that the event came once and that no other kind
  // was heard.
  EXPECT_EQ(client.heard, std::vector{std::string(Rep::ClassName()) + "Deleted"});
  EXPECT_EQ(client.reps, std::vector{rep});
}

TEST(QORRepCallbackManager, TellsOfTheEndOfTheKindThatWasAskedFor) {
  ExpectToHear<QOR3DBagRep>(Manager::VISU_MANAGER_3DBAG_REP_DELETED());
  ExpectToHear<QOR3DCurveRep>(Manager::VISU_MANAGER_3DCURVE_REP_DELETED());
  ExpectToHear<QOR3DCurvedPipeRep>(Manager::VISU_MANAGER_3DCURVEDPIPE_REP_DELETED());
  ExpectToHear<QOR3DCustomRep>(Manager::VISU_MANAGER_3DCUSTOM_REP_DELETED());
  ExpectToHear<QOR3DCylinderRep>(Manager::VISU_MANAGER_3DCYLINDER_REP_DELETED());
  ExpectToHear<QOR3DLineRep>(Manager::VISU_MANAGER_3DLINE_REP_DELETED());
  ExpectToHear<QOR3DLodBagRep>(Manager::VISU_MANAGER_3DLODBAG_REP_DELETED());
  ExpectToHear<QOR3DLodRep>(Manager::VISU_MANAGER_3DLOD_REP_DELETED());
  ExpectToHear<QOR3DPlanRep>(Manager::VISU_MANAGER_3DPLAN_REP_DELETED());
  ExpectToHear<QOR3DPointRep>(Manager::VISU_MANAGER_3DPOINT_REP_DELETED());
  ExpectToHear<QORMonoWireRep>(Manager::VISU_MANAGER_MONOWIRE_REP_DELETED());
  ExpectToHear<QORSurfacicRep>(Manager::VISU_MANAGER_SURFACIC_REP_DELETED());
  ExpectToHear<QORVizMonoWireRep>(Manager::VISU_MANAGER_VIZMONOWIRE_REP_DELETED());
  ExpectToHear<QORVizUV3DRep>(Manager::VISU_MANAGER_VIZUV3D_REP_DELETED());
  ExpectToHear<QORVizVertexBufferRep>(Manager::VISU_MANAGER_VIZVERTEXBUFFER_REP_DELETED());

  const Client client(Manager::VISU_MANAGER_VIZVERTEXBUFFER_DELETED());
  // A buffer is not a rep: its last Release ends it, and its pointer arrives in the event's
  // separate buffer field.
  QORVizVertexBuffer* const buffer = new QORVizOptimizedMutableVertexBuffer;
  buffer->Release();
  EXPECT_EQ(client.buffers, std::vector{buffer});
}

}  // namespace
