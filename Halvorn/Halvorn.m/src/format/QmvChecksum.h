#pragma once

#include <cstdint>

#include "System/QORCompoundFile.h"

// A flipped bit in a coordinate makes a valid scene, and a wrong one: so each file carries a sum over the
// names and bytes of all its other streams. It tells accidents; a forged file has the right one.
namespace QmvChecksum {

constexpr char StreamName[] = "Checksum";

QOR_EXPORT uint64_t Compute(const QORCompoundFile::Storage& root, int maxThreads = 1);

}  // namespace QmvChecksum
