/*
 * Checks that GetChangeManager finds nothing before a manager is registered, then gives the same
 * one at each call, and gives null after its release.
 */
#include <gtest/gtest.h>

#include "base/QORVisChangeManager.h"
#include "base/QORVizBaseCodeExtensionID.h"

namespace {

struct Manager : QORVisChangeManager {
  QORVisChangeManager* GetInstance() override { return this; }
};

TEST(QORVisChangeManager, IsFoundOnceAndNeverAfterItsEnd) {
  EXPECT_EQ(nullptr, QORVisChangeManager::GetChangeManager());
  const QORVizBaseCodeExtensionID registration("Manager", "VisEChangeManager", "QORVisChangeManager",
                                               []() -> QORVizBaseCodeExtension* { return new Manager; });
  QORVisChangeManager* const manager = QORVisChangeManager::GetChangeManager();
  ASSERT_NE(nullptr, manager);
  EXPECT_EQ(manager, QORVisChangeManager::GetChangeManager());
  manager->Release();
  // The registration still exists here, yet no second Manager is made.
  EXPECT_EQ(nullptr, QORVisChangeManager::GetChangeManager());
}

}  // namespace
