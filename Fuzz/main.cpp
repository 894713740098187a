// readers replay FOLDER [READER]  all readers read what the library writes, and the files in FOLDER/READER
// readers write FOLDER            what the library writes goes to FOLDER/READER
// readers guide READER OPTION ... looks for inputs that a reader fails on; only in the preset "fuzz"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "Readers.h"
#include "System/QORReportSink.h"
#include "System/QORSettingRepository.h"

extern "C" [[gnu::weak]] int LLVMFuzzerRunDriver(int* argc, char*** argv,
                                                 int (*read)(const uint8_t* bytes, size_t size));

namespace {

namespace fs = std::filesystem;

const Reader* guided;

int Guide(int argc, char** argv) {
  for (const Reader& reader : Readers::GetAll())
    if (std::strcmp(reader.name, argv[2]) == 0) guided = &reader;
  if (!guided || !LLVMFuzzerRunDriver) {
    std::fprintf(stderr, guided ? "readers: build the preset fuzz\n" : "readers: no reader %s\n", argv[2]);
    return 2;
  }
  argv += 2, argc -= 2;  // the guide takes its first argument for the program's name
  return LLVMFuzzerRunDriver(&argc, &argv, [](const uint8_t* bytes, size_t size) {
    guided->read({reinterpret_cast<const char*>(bytes), size});
    return 0;
  });
}

bool Replay(const Reader& reader, const fs::path& folder) {
  int count = 0, refused = 0;
  for (const std::string& seed : reader.write()) {
    refused += !reader.read(seed), ++count;
    for (size_t part = 1; part < 8; ++part)
      reader.read(std::string_view(seed).substr(0, seed.size() * part / 8));
  }
  if (fs::exists(folder)) {
    for (const auto& entry : fs::directory_iterator(folder)) {
      std::printf("%s\n", entry.path().c_str());
      std::fflush(stdout);
      std::ifstream file(entry.path(), std::ios::binary);
      reader.read(std::string(std::istreambuf_iterator<char>(file), {}));
    }
  }
  std::printf("%s: %d files of its own, %d refused\n", reader.name, count, refused);
  return refused == 0;
}

bool Write(const Reader& reader, const fs::path& folder) {
  fs::create_directories(folder);
  for (int number = 0; const std::string& seed : reader.write())
    std::ofstream(folder / std::to_string(number++), std::ios::binary) << seed;
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) {
    std::fprintf(stderr, "readers replay FOLDER [READER] | write FOLDER | guide READER OPTION ...\n");
    return 2;
  }
  QORSetSettingRoot("");                      // not the user's settings
  QORSetReportSink([](const QORReport&) {});  // readers complain of such files
  if (std::strcmp(argv[1], "guide") == 0) return Guide(argc, argv);
  const bool isReplayed = std::strcmp(argv[1], "replay") == 0;
  bool isSound = true;
  for (const Reader& reader : Readers::GetAll())
    if (argc < 4 || std::strcmp(argv[3], reader.name) == 0)
      isSound &= (isReplayed ? Replay : Write)(reader, fs::path(argv[2]) / reader.name);
  return !isSound;
}
