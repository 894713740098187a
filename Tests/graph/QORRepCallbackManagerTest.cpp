#include <gtest/gtest.h>
#include <vector>

#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepEvent.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

namespace {

struct Client {
  void Hear(const char*, void*, QORNotification* notification, void*, int) {
    const auto& event = *static_cast<QORRepEvent*>(notification);
    EXPECT_EQ(QORUnicodeString("QOR3DCustomRepDeleted"), event.GetRepEventName());
    gone.push_back(event.GetRepBeingDeleted());
  }
  std::vector<QORRep*> gone;
};

TEST(QORRepCallbackManager, TellsOfTheEndOfTheKindThatWasAskedFor) {
  QORRepCallbackManager* const manager = QORRepCallbackManager::GetQORRepCallbackManager();
  Client client;
  AddCallback(&client, manager, QORRepCallbackManager::VISU_MANAGER_3DCUSTOM_REP_DELETED(), &Client::Hear);
  QORRep* const bag = QOR3DBagRep::CreateRep();
  QORRep* const leaf = QOR3DCustomRep::CreateRep();
  const std::vector<QORRep*> expected{leaf};
  bag->AddChild(*leaf);
  bag->Destroy();
  EXPECT_EQ(expected, client.gone);
  RemoveSubscriberCallbacks(&client, manager);
}

}  // namespace
