/*
 * Checks how functions are found by library and name, first among registered entries and then in
 * shared libraries of the program's own folder. It also checks what is reported when a library
 * cannot be opened, and that a catalogue entry leads to its library. Registrations belong to the
 * whole process, so the tests use names of their own.
 */
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "PictureFormats/QORPictureFormats.h"
#include "System/QORFiles.h"
#include "System/QORGetEntryPoint.h"
#include "System/QORThrLibraryManager.h"
#include "support/ReportCapture.h"

namespace {

// Only its address matters, as a pointer that the lookups must return unchanged.
int entry;

TEST(QORThrLibraryManager, RegisteredEntriesGoByTheBareName) {
  EXPECT_FALSE(QORThrLibraryManager::IsKnown("StandIn"));
  QORRegisterEntryPoint("StandIn", "Entry", &entry);
  // The prefix "lib" and the endings ".dll" and ".so" are dropped, so all four spellings reach one
  // registration.
  for (const char* name : {"StandIn", "StandIn.dll", "libStandIn.so", "libStandIn"}) {
    EXPECT_EQ(QORThrLibraryManager::GetFunctionAddress(name, "Entry"), &entry) << name;
  }
  EXPECT_TRUE(QORThrLibraryManager::IsKnown("StandIn.dll"));
  ASSERT_TRUE(QORGetEntryPoint("StandIn.dll", "Entry", nullptr, 1, 1, 0));
  EXPECT_EQ(QORGetEntryPoint("StandIn.dll", "Entry", nullptr, 1, 1, 0)->EntryPoint, &entry);
  // Without a function name, the question is only whether the library is known.
  EXPECT_TRUE(QORGetEntryPoint("StandIn", nullptr, nullptr, 1, 1, 0));
  EXPECT_EQ(QORGetEntryPoint("StandIn", "Other", nullptr, 1, 1, 0), nullptr);
  // Registering null takes the entry back.
  QORRegisterEntryPoint("StandIn", "Entry", nullptr);
  EXPECT_EQ(QORThrLibraryManager::GetFunctionAddress("StandIn", "Entry"), nullptr);
}

TEST(QORThrLibraryManager, OpensFilesOfItsOwnFolderOnly) {
  EXPECT_TRUE(QORThrLibraryManager::IsKnown("VisREBase"));
  // This library itself lies there under its name; the system's libraries lie elsewhere.
  EXPECT_TRUE(QORThrLibraryManager::GetFunctionAddress("QORSystem", "_ZN20QORThrLibraryManager4LoadEPKc"));
  // Names with a path are refused even where such a file exists, and the bare "m" must not reach
  // the system's library, which lies in another folder.
  for (const char* name :
       {"m", "./libQORSystem.so", "../lib/QORSystem", "/lib/x86_64-linux-gnu/libz.so", "", "lib"}) {
    EXPECT_FALSE(QORThrLibraryManager::Load(name)) << name;
  }
  EXPECT_FALSE(QORThrLibraryManager::Load(nullptr));
}

TEST(QORThrLibraryManager, TellsOnceWhyAFileCannotBeOpened) {
  const std::string path = std::string(QORGetLibraryDirectory()) + "/libBrokenForTest.so";
  ReportCapture reports;
  std::ofstream(path) << "no library";
  // The second attempt fails as well but adds no report. A file that does not exist, tried below,
  // adds none either.
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(QORThrLibraryManager::Load("BrokenForTest"));
  std::filesystem::remove(path);
  EXPECT_FALSE(QORThrLibraryManager::Load("MissingForTest"));
  EXPECT_THAT(reports.Texts(), testing::ElementsAre(testing::StartsWith(path)));
}

TEST(QORFormatLibrary, NamesThePackagesThatAreMissing) {
  ReportCapture reports;
  const QORFormatLibrary missing{"MissingFormats", "libone and libtwo"};
  EXPECT_EQ(missing.Find<int()>("Entry"), nullptr);
  // The report names the file that was looked for and the packages given with the library.
  EXPECT_THAT(reports.Texts(), testing::ElementsAre(testing::AllOf(testing::HasSubstr("libMissingFormats.so"),
                                                                   testing::HasSubstr("libone and libtwo"))));
}

TEST(QORFormatLibrary, IsFoundAfterTheProcessWasShortOfFiles) {
  ReportCapture reports;
  rlimit limit;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
  // A soft limit of 0 lets no further file be opened. The hard limit stays, so the former value
  // can be restored.
  const rlimit none{0, limit.rlim_max};
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
  // Only stored here and checked after the limit is back, so that the test framework does not work
  // without files.
  const bool isLoaded = QORPictureFormats.Find<decltype(QORReadTIFF)>("QORReadTIFF");
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &limit), 0);
  EXPECT_FALSE(isLoaded);
  // The earlier failure must not be remembered as final.
  EXPECT_TRUE(QORPictureFormats.Find<decltype(QORReadTIFF)>("QORReadTIFF"));
}

TEST(QORSysGetLibNameFromCtlg, AnswersTheRegisteredLibrary) {
  // Starts as a valid string, so that the null check below proves that a failed query resets it.
  const char* library = "";
  EXPECT_LT(QORSysGetLibNameFromCtlg("Screw", "IDrawn", library), 0);
  EXPECT_EQ(library, nullptr);
  QORRegisterCatalogEntry("Screw", "IDrawn", "Halvorn");
  EXPECT_EQ(QORSysGetLibNameFromCtlg("Screw", "IDrawn", library), S_OK);
  EXPECT_STREQ(library, "Halvorn");
}

}  // namespace
