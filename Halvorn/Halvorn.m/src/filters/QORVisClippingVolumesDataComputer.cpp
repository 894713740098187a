/*
 * Creates, counts references to and saves the data that an engine clips by, whichever form it has.
 * A block starts with version, type and check value; CreateFromBuffer picks the class by type and
 * lets it read the rest, while SaveToBuffer writes the header and returns where the derived class
 * goes on.
 */
#include "filters/QORVisClippingVolumesDataComputer.h"

#include "System/QORHolder.h"
#include "filters/QORVisClipVolFullScreenDataComputer.h"
#include "filters/QORVisClipVolOctreeDataComputer.h"
#include "filters/QORVisDataBlock.h"

namespace {

using Computer = QORVisClippingVolumesDataComputer;

constexpr uint32_t HeaderSize = 12;

}  // namespace

Computer::~QORVisClippingVolumesDataComputer() = default;

// The reference count belongs to the object, not its content, so it stays.
Computer& Computer::operator=(const Computer&) {
  IncrementRevision();
  return *this;
}

void Computer::Release() const {
  if (--_references == 0) delete this;
}

Computer* Computer::CreateFromBuffer(const unsigned char* data, uint32_t size) {
  QORVisBlockReader reader(data, size);
  // Version 0 has no type word, so the default stands.
  uint32_t version, type = FullScreenType, check;
  if (!reader.Read(version) || version > Version || (version > 0 && !reader.Read(type)) ||
      !reader.Read(check))
    return nullptr;
  QORHolder<Computer> computer;
  if (type == FullScreenType) computer.reset(new QORVisClipVolFullScreenDataComputer);
  if (type == OctreeType) computer.reset(new QORVisClipVolOctreeDataComputer);
  const auto rest = static_cast<uint32_t>(reader.GetBytesLeft());
  // The check value is computed from the loaded content, so loading comes first.
  if (!computer || !computer->InitFromBuffer(version, reader.Take(rest), rest) ||
      computer->ComputeCheckValue(version) != check)
    return nullptr;
  return computer.release();
}

uint32_t Computer::GetSizeWithHeader(uint64_t size) const {
  // Compared in 64 bits before the cast, so a large size can't wrap around.
  return size <= QORVisMaxBlockSize - HeaderSize ? static_cast<uint32_t>(HeaderSize + size) : 0;
}

uint32_t Computer::GetRequiredBufferSizeForSave() const {
  return GetType() == BaseType ? 0 : HeaderSize;
}

unsigned char* Computer::SaveToBuffer(unsigned char* out) const {
  if (!out || GetType() == BaseType || GetRequiredBufferSizeForSave() == 0) return nullptr;
  QORVisBlockWriter(out).WriteWords(Version, GetType(), ComputeCheckValue(Version));
  return out + HeaderSize;
}
