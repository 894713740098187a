/*
 * Takes a record through capture, stop and replay, and checks that the levels handed over by Stop
 * answer the queries of the replay.
 */
#include <gtest/gtest.h>

#include "System/QORRecord.h"

TEST(QORRecord, ReplayKnowsWhatTheCaptureStored) {
  ASSERT_EQ(QORRecord::GetMain(), nullptr);
  QORRecord::StartCapture();
  QORRecord* const record = QORRecord::GetMain();
  ASSERT_TRUE(record);
  EXPECT_EQ(record->RecordMod(), 1);
  EXPECT_TRUE(record->SetSoftwareRecordLevel("VisuSettingLevel", 5));
  const QORRecord::Levels levels = QORRecord::Stop();
  EXPECT_EQ(QORRecord::GetMain(), nullptr);

  QORRecord::StartReplay(levels);
  EXPECT_EQ(QORRecord::GetMain()->RecordMod(), 2);
  int level = 3;
  // A name that was not captured gives 0 and leaves the caller's 3 alone, while the captured one
  // replaces it with 5.
  EXPECT_EQ(QORRecord::GetMain()->GetSoftwareRecordLevel("VisGPUPicking", level), 0);
  EXPECT_EQ(level, 3);
  EXPECT_NE(QORRecord::GetMain()->GetSoftwareRecordLevel("VisuSettingLevel", level), 0);
  EXPECT_EQ(level, 5);
  QORRecord::Stop();
}
