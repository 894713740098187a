/*
 * Checks the typed preferences and the walk over their keys. Values go in through WritePreference
 * and are stored by SaveRepository; setting the root again makes the repository start from the
 * files. The fixture's Next turns a step of the walk into one string, so that whole walks can be
 * compared.
 */
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "System/QORSettingRepository.h"
#include "System/QORString.h"
#include "System/QORSysPreferenceRepository.h"
#include "support/TemporaryDirectory.h"

namespace {

class Preferences : public testing::Test {
 protected:
  Preferences() { QORSetSettingRoot(user.Path().c_str()); }
  ~Preferences() override { QORSetSettingRoot(""); }

  // The key that the walk meets next, with its type and count; empty after the last.
  std::string Next(bool first = false) {
    // Room for a key of 1023 characters and its terminating zero, the longest that WritePreference
    // accepts below.
    char key[1024];
    char type[1024];
    int count;
    // A negative result marks the end of the walk.
    if (repository->NextAttribute(key, type, count, first) < 0) return "";
    return std::string(key) + " " + type + " " + std::to_string(count);
  }

  TemporaryDirectory user;
  QORSysPreferenceRepository* const repository = QORSysPreferenceRepository::GetPreferenceRepository("Test");
};

}  // namespace

TEST_F(Preferences, TypesAreToldApartAndMayChange) {
  const unsigned int colour[] = {255, 118, 0, 255};
  EXPECT_EQ(repository->WritePreference("Light0.Color", colour, 4), 4);
  EXPECT_TRUE(repository->IsPresent("Light0.Color", "unsigned int"));
  EXPECT_FALSE(repository->IsPresent("Light0.Color", "int"));
  int integer = 7;
  // Unlike settings, preferences do not convert between int and unsigned int, so the read finds
  // nothing and the 7 stays.
  EXPECT_EQ(repository->ReadPreference("Light0.Color", &integer), 0);
  EXPECT_EQ(integer, 7);
  EXPECT_EQ(repository->DelPreference("Light0.Color"), S_OK);
  EXPECT_FALSE(repository->IsPresent("Light0.Color", "unsigned int"));
  const QORString name("Sun");
  EXPECT_EQ(repository->WritePreference("Light0.Color", &name), 1);
  EXPECT_TRUE(repository->IsPresent("Light0.Color", "QORString"));
}

TEST_F(Preferences, StandApartFromTheSettingsOfTheirName) {
  const double exact = 0.1;
  const int one = 1;
  EXPECT_EQ(repository->WritePreference("key", &exact), 1);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  // The second repository has the same name and directory. If both used one file or one set of
  // keys, the int would replace the double.
  QORSettingRepository* const settings = QORSettingRepository::GetRepository("Test");
  EXPECT_EQ(settings->WriteSetting("key", &one), 1);
  EXPECT_EQ(settings->SaveRepository(), S_OK);
  QORSetSettingRoot(user.Path().c_str());
  double read = 0;
  EXPECT_EQ(repository->ReadPreference("key", &read), 1);
  EXPECT_EQ(read, exact);
}

TEST_F(Preferences, WalkMeetsEachKeyOnceWhileAllAreDeleted) {
  const float values[] = {1, 2, 3};
  for (const char* key : {"Sky.Sun", "Sky", "Sky.Fog", "Total"}) {
    EXPECT_EQ(repository->WritePreference(key, values, 3), 3);
  }
  std::vector<std::string> met;
  // Deletes the key it has just met, so the walk must find its next key without the one it stands
  // on. None of the keys contains a space, so the text before the first one is the key.
  for (std::string next = Next(true); !next.empty(); next = Next()) {
    met.push_back(next);
    EXPECT_EQ(repository->DelPreference(next.substr(0, next.find(' ')).c_str()), S_OK);
  }
  // The walk goes in sorted order, not in the order of writing.
  EXPECT_EQ(met,
            (std::vector<std::string>{"Sky float 3", "Sky.Fog float 3", "Sky.Sun float 3", "Total float 3"}));
  EXPECT_EQ(Next(true), "");
}

TEST_F(Preferences, NoKeyOverrunsTheBuffersOfTheWalk) {
  const int value = 1;
  const std::string longest(1023, 'k');
  EXPECT_EQ(repository->WritePreference((longest + "k").c_str(), &value), -1);
  EXPECT_EQ(repository->WritePreference(longest.c_str(), &value), 1);
  EXPECT_EQ(Next(true), longest + " int 1");
  // The file can hold what WritePreference would refuse. The walk has to pass over the key of 5000
  // characters, which would overrun the buffer, and over "b", which has a lock but no value.
  user.Write("Test.pref", std::string(5000, 'a').append("\tint\t1\t1\nb\tlock\nc\tint\t1\t1\n"));
  QORSetSettingRoot(user.Path().c_str());
  EXPECT_EQ(Next(true), "c int 1");
}
