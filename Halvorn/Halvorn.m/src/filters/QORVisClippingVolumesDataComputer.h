#pragma once

#include <atomic>
#include <cstdint>

#include "System/QORExport.h"

class QORVisClipVolFullScreenDataComputer;
class QORVisClipVolOctreeDataComputer;

// What an engine needs to clip by the volumes of a filter, in one of two forms. It never changes, and can be
// saved. A new one, and a copy, has one reference.
class QOR_EXPORT QORVisClippingVolumesDataComputer {
 public:
  enum EType : uint32_t { FullScreenType = 0, OctreeType = 1, BaseType = 2 };

  // Null for damaged data.
  static QORVisClippingVolumesDataComputer* CreateFromBuffer(const unsigned char* data, uint32_t size);
  void AddRef() const { ++_references; }
  void Release() const;

  uint32_t GetRevision() const { return _revision; }
  // Null for the other form.
  virtual const QORVisClipVolFullScreenDataComputer* GetFullScreen() const { return nullptr; }
  virtual const QORVisClipVolOctreeDataComputer* GetOctree() const { return nullptr; }

  // 0 and null when there is nothing to save; otherwise the end of what was written. The base writes the
  // header.
  virtual uint32_t GetRequiredBufferSizeForSave() const;
  virtual unsigned char* SaveToBuffer(unsigned char* out) const;

 protected:
  // Version 0 knew only the full-screen form. The version is also the mode of the check value.
  static constexpr uint32_t Version = 1;

  QORVisClippingVolumesDataComputer() = default;
  QORVisClippingVolumesDataComputer(const QORVisClippingVolumesDataComputer& other)
      : _revision(other._revision) {}
  QORVisClippingVolumesDataComputer& operator=(const QORVisClippingVolumesDataComputer&);
  virtual ~QORVisClippingVolumesDataComputer();

  // Reads what follows the header.
  virtual bool InitFromBuffer(uint32_t version, const unsigned char* data, uint32_t size) = 0;
  virtual uint32_t ComputeCheckValue(uint32_t) const { return 0; }
  virtual EType GetType() const { return BaseType; }
  void IncrementRevision() { ++_revision; }
  // With the header; 0 when that is too large for a block.
  uint32_t GetSizeWithHeader(uint64_t size) const;

 private:
  mutable std::atomic<uint32_t> _references{1};
  uint32_t _revision = 0;
};
