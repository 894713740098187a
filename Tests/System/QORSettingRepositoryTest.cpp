/*
 * Follows settings from the call that writes them into text files and back, with locks,
 * administered values, commit and rollback, damaged files, and use by several threads and
 * processes. The tests share the repository named "Test", while the fixture gives each test its
 * own pair of directories for user and administrator. StartAgain sets these roots anew, so a test
 * normally writes, saves, starts again and then reads. The last tests put a controller in front of
 * the repository and count the notifications it receives.
 */
#include <gtest/gtest.h>
#include <limits>
#include <string>
#include <string_view>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "System/QORSettingRepository.h"
#include "System/QORString.h"
#include "System/QORSysSettingController.h"
#include "System/QORUnicodeString.h"
#include "support/CommaLocale.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

namespace {

// Settings that are kept in a directory of their own. StartAgain is what a new process sees.
class Settings : public testing::Test {
 protected:
  // The directories are members, so they exist before this body uses their paths, and they still
  // exist when the destructor's body resets the root.
  Settings() { StartAgain(); }
  ~Settings() override { QORSetSettingRoot(""); }
  void StartAgain() { QORSetSettingRoot(user.Path().c_str(), administrator.Path().c_str()); }

  // Relies on ReadSetting leaving the variable alone when it finds nothing: the value passed as
  // absent then comes back and marks the missing key.
  int Read(const char* key, int absent = -1) const {
    repository->ReadSetting(key, &absent);
    return absent;
  }
  void Write(const char* key, int value) { EXPECT_EQ(repository->WriteSetting(key, &value), 1); }
  char GetLock(const char* key) const {
    char lock = '?';
    EXPECT_EQ(repository->GetLock(key, lock), S_OK);
    return lock;
  }

  TemporaryDirectory user;
  TemporaryDirectory administrator;
  // The same name gives the same object, so the pointer stays valid for the whole test, also
  // across StartAgain.
  QORSettingRepository* const repository = QORSettingRepository::GetRepository("Test");
};

// Offers room for count values, then shrinks the vector to the number that ReadSetting returned.
// Asking for 9 where fewer are stored thus checks the number and the values in one comparison.
template <class T>
std::vector<T> ReadAll(QORSettingRepository& repository, const char* key, size_t count) {
  std::vector<T> values(count);
  values.resize(static_cast<size_t>(repository.ReadSetting(key, values.data(), static_cast<int>(count))));
  return values;
}

}  // namespace

TEST_F(Settings, ValuesOfEveryTypeSurviveASecondProcess) {
  using Limits = std::numeric_limits<float>;
  const std::vector<int> integers{0, -1, std::numeric_limits<int>::min()};
  const std::vector<unsigned int> naturals{4294967295u};
  // 0.1f has no exact binary form and denorm_min is the smallest positive float, so a text form
  // with too few digits would come back as another value.
  const std::vector<float> floats{0.1f, -0.0f, Limits::max(), Limits::denorm_min(), Limits::infinity()};
  // A tab separates the fields of a stored line, so it must not reach the file as it is; the zero
  // byte must not end the array.
  const std::vector<char> bytes{'\0', '%', '\t', '\xFF'};
  // The text %41 has to return as these three characters and not as the letter A. The explicit
  // length of 3 keeps the zero byte, at which a plain C string would end.
  const std::vector<QORString> strings{"", "tab\tline\n%41 \x01\x7F", "no UTF-8: \xE9\xFF",
                                       QORString(std::string_view("a\0b", 3))};
  const std::vector<QORUnicodeString> texts{"Größe", ""};
  {
    // Everything is written and saved while the locale has a decimal comma; the file must not
    // depend on that.
    const CommaLocale comma;
    EXPECT_EQ(repository->WriteSetting("integers", integers.data(), 3), 3);
    EXPECT_EQ(repository->WriteSetting("naturals", naturals.data()), 1);
    EXPECT_EQ(repository->WriteSetting("floats", floats.data(), 5), 5);
    EXPECT_EQ(repository->WriteSetting("Isopar\tGeneration %", bytes.data(), 4), 4);
    EXPECT_EQ(repository->WriteSetting("strings", strings.data(), 4), 4);
    EXPECT_EQ(repository->WriteSetting("texts", texts.data(), 2), 2);
    EXPECT_EQ(repository->SaveRepository(), S_OK);
    StartAgain();
  }
  EXPECT_EQ(ReadAll<int>(*repository, "integers", 9), integers);
  EXPECT_EQ(ReadAll<unsigned int>(*repository, "naturals", 9), naturals);
  EXPECT_EQ(ReadAll<float>(*repository, "floats", 9), floats);
  EXPECT_EQ(ReadAll<char>(*repository, "Isopar\tGeneration %", 9), bytes);
  EXPECT_EQ(ReadAll<QORString>(*repository, "strings", 9), strings);
  EXPECT_EQ(ReadAll<QORUnicodeString>(*repository, "texts", 9), texts);
}

TEST_F(Settings, ReadingConvertsBetweenIntegersOnlyAndStaysInsideTheArray) {
  const int values[] = {1, -1, 3};
  EXPECT_EQ(repository->WriteSetting("key", values, 3), 3);
  unsigned int natural[] = {7, 7, 7};
  EXPECT_EQ(repository->ReadSetting("key", natural, 2), 2);
  // Integers convert by value modulo 2^32, so -1 arrives as 4294967295.
  EXPECT_EQ(natural[1], 4294967295u);
  // Three values are stored but room was given for two, so the third element keeps its 7.
  EXPECT_EQ(natural[2], 7u);
  float real = 5;
  EXPECT_EQ(repository->ReadSetting("key", &real), 0);
  EXPECT_EQ(repository->ReadSetting("absent", &real), 0);
  EXPECT_EQ(real, 5);
  // The result is the number of stored values, and both integer types match; float does not, just
  // as the read into a float gave 0.
  EXPECT_EQ(repository->IsPresent("key", "int"), 3);
  EXPECT_EQ(repository->IsPresent("key", "unsigned int"), 3);
  EXPECT_EQ(repository->IsPresent("key", "float"), 0);
  // A count of 0 is refused and not taken as an empty value.
  EXPECT_EQ(repository->WriteSetting("key", values, 0), -1);
}

TEST_F(Settings, RollbackReturnsToTheCommitAndSavingStoresWhatWasNotCommitted) {
  Write("kept", 1);
  EXPECT_EQ(repository->Commit(), S_OK);
  Write("kept", 2);
  Write("kept", 3);
  Write("new", 4);
  // Both later writes of "kept" go at once, from 3 back to the committed 1. "new" did not exist at
  // the commit and disappears.
  EXPECT_EQ(repository->Rollback(), S_OK);
  EXPECT_EQ(Read("kept"), 1);
  EXPECT_EQ(Read("new"), -1);

  Write("new", 5);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  // Saving has to move the commit point as well, or this rollback would remove "new" again.
  EXPECT_EQ(repository->Rollback(), S_OK);
  EXPECT_EQ(Read("new"), 5);
  StartAgain();
  EXPECT_EQ(Read("kept"), 1);
  EXPECT_EQ(Read("new"), 5);
}

TEST_F(Settings, AdministratorGivesValuesAndLocks) {
  // A value line holds key, type, count and values, parted by tabs; a line of key and "lock" locks
  // that key. For "locked" the administrator's 20 therefore has to win over the 2 in the user's
  // file.
  administrator.Write("Test.set", "free\tint\t1\t10\nlocked\tint\t1\t20\nlocked\tlock\n");
  user.Write("Test.set", "locked\tint\t1\t2\n");
  StartAgain();
  QORSettingInfo info;
  EXPECT_TRUE(info.IsNeverSet());
  EXPECT_EQ(repository->GetInfo("absent", &info), S_OK);
  EXPECT_TRUE(info.IsNeverSet());
  EXPECT_EQ(Read("free"), 10);
  EXPECT_EQ(repository->GetInfo("free", &info), S_OK);
  EXPECT_TRUE(info.IsExplicit() && info.IsAdministered());
  // The user's own value now hides the administered 10, until ResetToAdminValues drops it at the
  // end.
  Write("free", 11);
  EXPECT_EQ(repository->GetInfo("free", &info), S_OK);
  EXPECT_TRUE(info.IsExplicit() && !info.IsAdministered());
  EXPECT_EQ(info.GetLevel(), 0);

  const int value = 21;
  EXPECT_EQ(Read("locked"), 20);
  EXPECT_EQ(repository->WriteSetting("locked", &value), -1);
  // An administrator's lock holds against the user: neither the write above nor this unlock may
  // succeed.
  EXPECT_LT(repository->Unlock("locked"), 0);
  EXPECT_EQ(GetLock("locked"), 'O');

  EXPECT_EQ(repository->ResetToAdminValues(), S_OK);
  EXPECT_EQ(Read("free"), 10);
}

TEST_F(Settings, LocksAreStoredAndLeaveTheValue) {
  Write("key", 1);
  EXPECT_EQ(repository->Lock("key"), S_OK);
  EXPECT_EQ(repository->Lock("only a lock"), S_OK);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  StartAgain();
  // 'O' stands for a locked key and 'V' for one that is not, even if the key is unknown. A lock
  // needs no value beside it.
  EXPECT_EQ(GetLock("key"), 'O');
  EXPECT_EQ(GetLock("only a lock"), 'O');
  EXPECT_EQ(GetLock("other"), 'V');
  EXPECT_EQ(repository->Unlock("key"), S_OK);
  EXPECT_EQ(GetLock("key"), 'V');
  EXPECT_EQ(Read("key"), 1);
}

TEST_F(Settings, ProcessesSaveBesideEachOther) {
  Write("shared", 1);
  Write("dropped", 1);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  // The child starts with a copy of the repository as just saved, and both processes then save to
  // the same file.
  const pid_t other = fork();
  if (other == 0) {
    Write("shared", 2);
    Write("theirs", 3);
    // _exit skips the destructors, so the child does not delete the directories that the parent
    // still uses. S_OK is 0, so a good save shows as status 0.
    _exit(repository->SaveRepository());
  }
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  const char* const dropped[] = {"dropped"};
  // Removes a key that the file still holds. The save below must carry this removal and "ours"
  // into the file without undoing what the child stored meanwhile, so it cannot simply write out
  // what this process remembers.
  EXPECT_EQ(repository->ResetToAdminValues(dropped, 1), S_OK);
  Write("ours", 4);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  StartAgain();
  EXPECT_EQ(Read("shared"), 2);
  EXPECT_EQ(Read("theirs"), 3);
  EXPECT_EQ(Read("ours"), 4);
  EXPECT_EQ(Read("dropped"), -1);
}

TEST_F(Settings, DamagedFileIsReadAsFarAsPossibleAndKeptAside) {
  // After the first, every line has its own defect: a count beyond int, two values announced but
  // one given, a decimal comma, a number beyond int, half an escape, an unknown type, an empty
  // key, and missing fields. The last lacks its line end, so its 12 could be the start of a longer
  // number.
  const std::string damaged =
      "good\tint\t1\t1\n"
      "count\tint\t4000000000\t1\n"
      "few\tint\t2\t1\n"
      "number\tfloat\t1\t1,5\n"
      "range\tint\t1\t99999999999\n"
      "escape\tchar\t1\t%4\n"
      "type\tlong\t1\t1\n"
      "\tint\t1\t1\n"
      "nothing\n"
      "cut\tint\t1\t12";
  user.Write("Test.set", damaged);
  {
    ReportCapture reports;
    StartAgain();
    const std::vector<ReportCapture::Entry> entries = reports.Take();
    // Nine bad lines make a single report, which names the file.
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(entries[0].detail, user.Path("Test.set"));
  }
  EXPECT_EQ(Read("good"), 1);
  for (const char* key : {"count", "few", "range", "type", "", "nothing", "cut"})
    EXPECT_EQ(Read(key), -1) << key;
  // Loading leaves the damaged file untouched. Only the save sets it aside under another name and
  // writes the readable entry together with the new one.
  EXPECT_EQ(user.Read("Test.set"), damaged);
  Write("new", 2);
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  EXPECT_EQ(user.Read("Test.set.damaged1"), damaged);
  EXPECT_EQ(user.Read("Test.set"), "good\tint\t1\t1\nnew\tint\t1\t2\n");
}

TEST_F(Settings, FailedSaveIsReportedAndDueAgain) {
  // A directory that bears the file's name stands in the way of the save.
  std::filesystem::create_directory(user.Path("Test.set"));
  Write("key", 1);
  {
    ReportCapture reports;
    EXPECT_LT(repository->SaveRepository(), 0);
    EXPECT_EQ(reports.Texts().size(), 1u);
  }
  EXPECT_EQ(Read("key"), 1);
  std::filesystem::remove(user.Path("Test.set"));
  // Nothing was written since the failure, so the repository must still regard the change as
  // unsaved.
  EXPECT_EQ(repository->SaveRepository(), S_OK);
  EXPECT_EQ(user.Read("Test.set"), "key\tint\t1\t1\n");
}

// As a log whose level is a setting.
TEST_F(Settings, WhoHearsOfAFailureMayAskForOne) {
  // Static, because the sink below captures nothing and can reach only static variables.
  static QORSettingRepository* const other = QORSettingRepository::GetRepository("Test");
  static int heard = 0;
  user.Write("Test.set", "cut");
  user.Write("Late.set", "cut");
  // The sink reads from the repository that is just reporting and makes another one load its own
  // damaged file. A repository that reported while holding a plain lock of its own would hang
  // here.
  const QORReportSink former = QORSetReportSink([](const QORReport&) {
    int level = 0;
    other->ReadSetting("level", &level);
    QORSettingRepository::GetRepository("Late")->ReadSetting("level", &level);
    ++heard;
  });
  StartAgain();
  std::filesystem::remove(user.Path("Test.set"));
  std::filesystem::create_directory(user.Path("Test.set"));
  Write("key", 1);
  EXPECT_LT(repository->SaveRepository(), 0);
  QORSetReportSink(former);
  // One report for the damaged Test.set, one for Late.set, which is read inside the first report,
  // and one for the failed save.
  EXPECT_EQ(heard, 3);
}

TEST_F(Settings, RepositoryIsOneObjectWithAName) {
  EXPECT_EQ(QORSettingRepository::GetRepository("Test", 0, 1, nullptr), repository);
  // Both classes hand out the same object for a name.
  EXPECT_EQ(QORSysSettingRepository::GetRepository("Test"), repository);
  EXPECT_NE(QORSettingRepository::GetRepository("Other"), repository);
  // Empty names, names with a path in them and names that begin with a dot get no repository.
  for (const char* name : {"", "../Test", "a\\b", ".hidden"}) {
    EXPECT_EQ(QORSettingRepository::GetRepository(name), nullptr) << name;
  }
}

TEST_F(Settings, WorkersReadWhileTheMainThreadWrites) {
  std::thread worker([this] {
    for (int i = 0; i < 2000; ++i) {
      int values[2] = {0, 0};
      repository->ReadSetting("pair", values, 2);
      // The writer stores equal pairs only, so two different values would mean that a read saw
      // half a write. Before the first write both stay 0.
      ASSERT_EQ(values[0], values[1]);
    }
  });
  for (int i = 1; i < 2000; ++i) {
    const int values[] = {i, i};
    repository->WriteSetting("pair", values, 2);
  }
  worker.join();
}

namespace {

class Controller : public QORSysSettingController {
 public:
  Controller() : QORSysSettingController("Test") {
    static QORSysParamMap* chain = nullptr;
    static const char* const background[] = {"BackgroundRGB", "Background", nullptr};
    static const char* const selected[] = {"SelectedElementRGB", "Highlight", nullptr};
    // Each map joins the chain as it is constructed, and the checks below show that the order of
    // the array is kept. The statics are set up once, although several tests create a controller.
    static const QORSysParamMap maps[] = {{&chain, background}, {&chain, selected}};
    EXPECT_EQ(chain, &maps[0]);
    EXPECT_EQ(chain->GetNext(), &maps[1]);
    SetParamMaps(chain);
    AddCallback(this, Repository(), QORSysSettingRepository::QORSysSettingRepository_Updated(),
                &Controller::OnUpdated);
  }
  // The subscription refers to this object, so it has to end before the object does.
  ~Controller() override { RemoveSubscriberCallbacks(this, Repository()); }

  static QORSysSettingRepository* Repository() { return QORSysSettingRepository::GetRepository("Test"); }
  void OnUpdated(const char*, void*, QORNotification*, void*, int) { ++updates; }

  HRESULT GetBackgroundInfo(QORSettingInfo* info) {
    const HRESULT result = GetInfo("Background", info);
    // Gives the information a way back to this controller: SetLock on it ends in
    // SetBackgroundLock, which translates the attribute into its key "Background".
    info->SetFunc(&Controller::GetBackgroundInfo, &Controller::SetBackgroundLock, this, "BackgroundRGB");
    return result;
  }
  HRESULT SetBackgroundLock(bool lock) { return lock ? Lock("Background") : Unlock("Background"); }

  int updates = 0;
};

}  // namespace

TEST_F(Settings, ControllerHearsOfChangesMadeBehindItsBackOnly) {
  Controller controller;
  int value = 1;
  EXPECT_EQ(controller.WriteAttr("own", &value), 1);
  EXPECT_EQ(controller.Commit(), S_OK);
  EXPECT_EQ(repository->Commit(), S_OK);
  EXPECT_EQ(controller.Rollback(), S_OK);
  // The controller wrote this value itself, so neither the commits nor the rollback count as news
  // to it.
  EXPECT_EQ(controller.updates, 0);

  Write("other", 1);
  Write("another", 1);
  // Writes alone stay silent. The commit then reports both keys in one notification.
  EXPECT_EQ(controller.updates, 0);
  EXPECT_EQ(repository->Commit(), S_OK);
  EXPECT_EQ(controller.updates, 1);
  // The value is 1 already, so this commit has no change to report.
  Write("other", 1);
  EXPECT_EQ(repository->Commit(), S_OK);
  EXPECT_EQ(controller.updates, 1);

  value = 2;
  EXPECT_EQ(controller.WriteAttr("own", &value), 1);
  // This takes back the controller's own uncommitted 2 without its doing, so it must be told; the
  // value is 1 again.
  EXPECT_EQ(repository->Rollback(), S_OK);
  EXPECT_EQ(controller.updates, 2);
  EXPECT_EQ(controller.ReadAttr("own", &value), 1);
  EXPECT_EQ(value, 1);
  StartAgain();
  EXPECT_EQ(controller.updates, 3);
}

TEST_F(Settings, ControllerResetsAttributesByTheirKeys) {
  Controller controller;
  for (const char* key : {"Background", "Highlight", "AxisSystemLength"}) Write(key, 1);
  // "BackgroundRGB" is translated by the parameter map, while "AxisSystemLength" is in no map and
  // serves as its own key.
  const char* const names[] = {"BackgroundRGB", "AxisSystemLength"};
  // An array with a count of 0 resets nothing, whereas the null array at the end resets
  // everything.
  EXPECT_EQ(controller.ResetToAdminValues(names, 0), S_OK);
  EXPECT_EQ(Read("Background"), 1);
  EXPECT_EQ(controller.ResetToAdminValues(names, 2), S_OK);
  EXPECT_EQ(Read("Background"), -1);
  EXPECT_EQ(Read("AxisSystemLength"), -1);
  EXPECT_EQ(Read("Highlight"), 1);
  EXPECT_EQ(controller.ResetToAdminValues(nullptr, 0), S_OK);
  EXPECT_EQ(Read("Highlight"), -1);
}

TEST_F(Settings, InformationLocksTheAttributeThroughItsController) {
  Controller controller;
  QORSettingInfo info;
  // No functions have been set yet, so there is nobody to pass the lock to and the call fails.
  EXPECT_LT(info.SetLock(true), 0);
  EXPECT_EQ(controller.GetBackgroundInfo(&info), S_OK);
  EXPECT_EQ(info.SetLock(true), S_OK);
  EXPECT_EQ(info.GetLock(), 'O');
  EXPECT_STREQ(info.GetAttribute(), "BackgroundRGB");
  EXPECT_EQ(GetLock("Background"), 'O');
}
