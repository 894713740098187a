/*
 * Runs the external `basisu` program on one texture at a time and reads back the files it leaves.
 * EncodeKTX2 and Transcode both write their input into a fresh WorkDirectory, call Run, and
 * collect the output before the directory goes. Run starts the child with Spawn, puts limits on it
 * and waits in Await. Transcode then fills its images with ReadPictures or ReadBlocks, depending
 * on whether GetTarget chose plain texels or blocks. A step that fails gives an empty result, not
 * a partial one.
 */
#include "Engine/VKLBasisProgram.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "Image/QORPixelImageIO.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"

using namespace std::chrono_literals;

namespace VKL {
namespace {

// Only this user can enter it. It goes with all that is in it.
class WorkDirectory {
 public:
  // mkdtemp replaces the six X and creates the directory with mode 0700. An empty path marks a
  // failure: Write then returns false, which stops the callers before they run anything.
  WorkDirectory() : _path(QORNativePath(QORGetTempDirectory()) + "/basisXXXXXX") {
    if (!mkdtemp(_path.data())) _path.clear();
  }
  // A copy would remove the directory while the first owner still uses it.
  WorkDirectory(const WorkDirectory&) = delete;
  WorkDirectory& operator=(const WorkDirectory&) = delete;
  ~WorkDirectory() {
    std::error_code ignored;
    if (!_path.empty()) std::filesystem::remove_all(_path, ignored);
  }

  const std::string& GetPath() const { return _path; }
  bool Write(const std::string& name, const void* bytes, size_t count) const {
    const QORFileHolder file(_path.empty() ? nullptr : QOROpenFile((_path + "/" + name).c_str(), "wbx"));
    // The flush hands the bytes to the system before success is reported, so a full disk shows
    // here and not as a truncated input to the program.
    return file && std::fwrite(bytes, 1, count, file.get()) == count && std::fflush(file.get()) == 0;
  }
  std::vector<char> Read(const std::string& name) const {
    std::vector<char> content;
    if (QORReadFile((_path + "/" + name).c_str(), content) != 0) content.clear();
    return content;
  }

 private:
  std::string _path;
};

// With no environment and none of our files. 0 when it doesn't start.
pid_t Spawn(const std::string& directory, std::vector<std::string>& arguments) {
  // The pointers lead into the strings of `arguments`, which must stay unchanged until posix_spawn
  // returns.
  std::vector<char*> pointers;
  for (std::string& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  char* environment[] = {nullptr};

  posix_spawn_file_actions_t actions;
  if (posix_spawn_file_actions_init(&actions) != 0) return 0;
  // Errors are merged with |=, so only zero or not zero has a meaning until posix_spawn sets its
  // own.
  int error = posix_spawn_file_actions_addchdir_np(&actions, directory.c_str());
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    error |= posix_spawn_file_actions_addopen(&actions, stream, "/dev/null", O_RDWR, 0);
  // Descriptors from 3 up are closed, so the child inherits no open file or socket of the host.
  error |= posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
  pid_t process = 0;
  if (!error) error = posix_spawn(&process, pointers[0], &actions, nullptr, pointers.data(), environment);
  posix_spawn_file_actions_destroy(&actions);
  return error ? 0 : process;
}

// Whether it ended well in time. It is gone afterwards.
bool Await(pid_t process, std::chrono::milliseconds time) {
  const auto deadline = std::chrono::steady_clock::now() + time;
  int status = 0;
  // The pause goes 1, 2, 4, 8 and stays at 8 ms: a short run is noticed quickly, a long one costs
  // few wake-ups. waitpid gives 0 while the child still runs.
  for (auto pause = 1ms; std::chrono::steady_clock::now() < deadline; pause = std::min(2 * pause, 8ms)) {
    const pid_t ended = waitpid(process, &status, WNOHANG);
    if (ended == process) return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    // A host that collects all children has taken the status: the files must tell.
    if (ended < 0 && errno == ECHILD) return true;
    std::this_thread::sleep_for(pause);
  }
  // Time is up. The blocking wait after SIGKILL collects the child, so that no zombie stays; a
  // signal that interrupts the wait only repeats it.
  kill(process, SIGKILL);
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return false;
}

// What the program calls the formats.
struct Target {
  // `code` is the value for -format_only, `name` the part that the output files carry in their
  // names. Both must mean the same format, or the files aren't found.
  const char *code, *name;
  vTextureFormat::Type format;
};

Target GetTarget(EUsageFormat usage) {
  switch (usage) {
    case eUsageRGB:
      return {"2", "BC1_RGB", vTextureFormat::DXT1};
    case eUsageRGBA:
    case eUsageRGBHQ:
      return {"3", "BC3_RGBA", vTextureFormat::DXT5};
    case eUsageGrayscale:
      return {"4", "BC4_R", vTextureFormat::BC4};
    case eUsageNormalMap:
      return {"5", "BC5_RG", vTextureFormat::BC5};
    default:
      // It writes no plain texels, but pictures of what it has transcoded.
      return {"6", "BC7_RGBA", vTextureFormat::RGBA8};
  }
}

std::string FourDigits(unsigned number) {
  // 7 becomes "0007", while 12345 keeps its five digits: the minimum holds the number of zeros at
  // 0 instead of letting it wrap around.
  const std::string digits = std::to_string(number);
  return std::string(4 - std::min<size_t>(digits.size(), 4), '0') + digits;
}

// Colours and alpha come as two pictures.
bool ReadPictures(const WorkDirectory& directory, const vBasisHeader& header, const Target& target,
                  unsigned level, unsigned slice, std::vector<uint8_t>& texels) {
  // Slices run through the faces of a layer before the next layer. With 6 faces, slice 8 is face 2
  // of layer 1, and on level 0 of several its name ends in "_0_2_0001.png". A file that isn't KTX2
  // has no face part.
  const unsigned faces = header.isKTX2 && header.isCubemap ? 6 : 1;
  std::string name = target.name;
  if (header.levelCount > 1) name.append("_").append(std::to_string(level));
  if (header.isKTX2) name.append("_").append(std::to_string(slice % faces));
  name.append("_").append(FourDigits(slice / faces)).append(".png");

  const size_t width = header.GetWidth(level), height = header.GetHeight(level);
  const auto read = [&](const char* prefix, QORPixelImageFormat format) {
    const std::vector<char> file = directory.Read(prefix + name);
    QORHolder<QORPixelImage> image(ReadMemoryPNGPixelImage(file.data(), file.size(), width * height));
    int foundWidth = 0, foundHeight = 0;
    if (image) image->GetSize(foundWidth, foundHeight);
    // A picture that can't be read leaves both sizes at 0, which doesn't fit a level with texels.
    const bool fits = std::cmp_equal(foundWidth, width) && std::cmp_equal(foundHeight, height);
    return fits && (image->GetFormat() == format || image->ChangeFormat(format) == 0) ? std::move(image)
                                                                                      : nullptr;
  };
  const auto colors = read("in_unpacked_rgb_", RGBA), alphas = read("in_unpacked_a_", L);
  if (!colors || !alphas) return false;
  texels.assign(colors->GetPixelsToRead(), colors->GetPixelsToRead() + 4 * width * height);
  const unsigned char* const alpha = alphas->GetPixelsToRead();
  for (size_t i = 0; i < width * height; ++i) texels[4 * i + 3] = alpha[i];
  // Pixel images begin at the bottom.
  vDDSImage::flip(texels.data(), width, height, 1, texels.size(), SUPPORTED_FORMAT::RGBA8, false);
  return true;
}

// One KTX file has all levels of a layer, each behind its size and with all its faces.
bool ReadBlocks(const WorkDirectory& directory, const vBasisHeader& header, const Target& target,
                unsigned layer, vBasisProgram::Images& images) {
  constexpr size_t HeaderSize = 64;
  const unsigned faces = header.isCubemap ? 6 : 1;
  const std::string name = target.name;
  const std::vector<char> file =
      directory.Read(header.isCubemap ? "in_transcoded_cubemap_" + name + "_" + std::to_string(layer) + ".ktx"
                                      : "in_transcoded_" + name + "_" + FourDigits(layer) + ".ktx");
  size_t place = HeaderSize;
  for (unsigned level = 0; level < header.levelCount; ++level) {
    // The file states the size of one face. The bounds are checked first, so memcmp stays inside
    // the file, and size_t keeps the product from wrapping at 32 bits.
    const uint32_t size =
        vTextureUtils::ComputeImageSizeInBytes(header.width, header.height, 1, level, target.format);
    if (place + sizeof size + size_t{size} * faces > file.size() ||
        std::memcmp(&file[place], &size, sizeof size))
      return false;
    place += sizeof size;
    // With 12 slices in a level, face 2 of layer 1 on level 1 lands at 1 * 12 + 1 * 6 + 2 = 20.
    for (unsigned face = 0; face < faces; ++face, place += size)
      images[level * header.sliceCount + layer * faces + face].assign(&file[place], &file[place] + size);
  }
  // Bytes left over mean that the file has another layout than the one read here.
  return place == file.size();
}

}  // namespace

vBasisProgram::vBasisProgram() : vBasisProgram(HALVORN_BASISU, 20s) {}

vBasisProgram::vBasisProgram(std::string path, std::chrono::milliseconds patience)
    : _path(std::move(path)), _patience(patience) {}

bool vBasisProgram::IsAvailable() const {
  // The child changes its directory before the program starts, so a relative path would be looked
  // up in the work directory. An empty path fails here too.
  return _path.starts_with('/') && access(_path.c_str(), X_OK) == 0;
}

bool vBasisProgram::Run(const std::string& directory, std::vector<std::string> arguments, uint64_t texelCount,
                        uint64_t texelsPerSecond) const {
  constexpr uint64_t BaseMemory = uint64_t{1} << 30, MemoryPerTexel = 128;
  arguments.insert(arguments.begin(), _path);
  const pid_t process = IsAvailable() ? Spawn(directory, arguments) : 0;
  if (!process) return false;
  // For 2048 x 2048 texels at 2000 a second and a patience of 20 s, this gives 2097 + 20 = 2117 s,
  // and the memory limit is 1 GiB + 512 MiB.
  const auto time = _patience + std::chrono::seconds(texelCount / texelsPerSecond);
  const rlim_t memory = BaseMemory + MemoryPerTexel * texelCount;
  // The limit on the processor also ends it when we are gone.
  const rlim_t seconds = time / 1s + 1;
  for (const auto& [resource, most] :
       {std::pair{RLIMIT_AS, memory}, {RLIMIT_FSIZE, memory}, {RLIMIT_CORE, 0}, {RLIMIT_CPU, seconds}}) {
    // Soft and hard limit are equal, so the child can't raise its limits again by itself.
    const rlimit limit{most, most};
    prlimit(process, resource, &limit, nullptr);
  }
  return Await(process, time);
}

std::vector<uint8_t> vBasisProgram::EncodeKTX2(const QORPixelImage& image, const Options& options) const {
  constexpr uint64_t TexelsPerSecond = 2000;
  unsigned char* picture;
  int size, width, height;
  if (!IsAvailable() || WriteToMemoryPNGPixelImage(image, picture, size) != 0) return {};
  const WorkDirectory directory;
  // The result is kept and tested later, because the picture must be released in either case.
  const bool isWritten = directory.Write("in.png", picture, size);
  ::operator delete(picture);

  // The picture begins at the top, as a KTX2 file does.
  std::vector<std::string> arguments{"-ktx2",  "-no_multithreading", "-file",
                                     "in.png", "-output_file",       "out.ktx2"};
  if (options.isUASTC) {
    arguments.insert(arguments.end(),
                     {"-uastc", "-comp_level", std::to_string(std::clamp(options.compressionLevel, 0, 6))});
  } else {
    arguments.insert(arguments.end(), {"-q", std::to_string(std::clamp(options.qualityLevel, 1, 255))});
  }
  if (options.hasMipMaps) arguments.push_back("-mipmap");
  if (options.isLinear) arguments.push_back("-linear");
  image.GetSize(width, height);
  // The leading 64-bit factor keeps the product of the two ints from overflowing.
  if (!isWritten || !Run(directory.GetPath(), arguments, uint64_t{1} * width * height, TexelsPerSecond))
    return {};

  const std::vector<char> content = directory.Read("out.ktx2");
  std::vector<uint8_t> file(content.begin(), content.end());
  const auto header = vBasisHeader::Read(file);
  if (!header || std::cmp_not_equal(header->width, width) || std::cmp_not_equal(header->height, height))
    return {};
  return file;
}

// `header` must have been read from `file`: the limits, the file names and the expected sizes come
// from it.
vBasisProgram::Images vBasisProgram::Transcode(std::span<const uint8_t> file, const vBasisHeader& header,
                                               EUsageFormat usage) const {
  constexpr uint64_t TexelsPerSecond = 100000;
  const Target target = GetTarget(usage);
  const bool isPlain = target.format == vTextureFormat::RGBA8;
  // The program builds its output names from this one, so the prefixes "in_unpacked_" and
  // "in_transcoded_" above depend on it.
  const char* const name = header.isKTX2 ? "in.ktx2" : "in.basis";
  const WorkDirectory directory;
  if (!directory.Write(name, file.data(), file.size()) ||
      !Run(directory.GetPath(),
           {"-unpack", "-format_only", target.code, isPlain ? "-no_ktx" : "-ktx_only", "-file", name},
           header.texelCount, TexelsPerSecond))
    return {};

  Images images(header.levelCount * header.sliceCount);
  // Pictures come for each level and slice, KTX files for each layer. With 2 levels of 6 slices,
  // round 8 of the plain case reads level 1, slice 2; the same cube map in blocks needs one round.
  const unsigned count = isPlain ? images.size() : header.sliceCount / (header.isCubemap ? 6 : 1);
  for (unsigned i = 0; i < count; ++i) {
    if (isPlain ? !ReadPictures(directory, header, target, i / header.sliceCount, i % header.sliceCount,
                                images[i])
                : !ReadBlocks(directory, header, target, i, images))
      return {};
  }
  return images;
}

}  // namespace VKL
