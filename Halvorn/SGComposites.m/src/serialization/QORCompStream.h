#pragma once

#include "composites/QORSGCompositeHost.h"
#include "serialization/QORSGRef.h"

class QORIOBuffer;

// The bytes that composites are written to and read from, with one position for both. Values are
// little-endian, without types or gaps between them. A read that fails leaves the position alone.
class QOR_EXPORT QORCompStream : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORCompStream>;
  using BufferPtr = QORCompositeTPtr<QORIOBuffer>;

  static constexpr QORTraitRawInfo Trait() {
    return {"2AE5AE07-D137-4535-BAB7-5574225E0A4C", QORTraitRawInfo::Single};
  }

  // Marks of those who work on the stream for each other; they stop nobody.
  bool IsLockedOnWrite() const { return _isLockedOnWrite; }
  bool IsLockedOnRead() const { return _isLockedOnRead; }
  HRESULT SetWriteLock(bool isLocked) { return _isLockedOnWrite = isLocked, S_OK; }
  HRESULT SetReadLock(bool isLocked) { return _isLockedOnRead = isLocked, S_OK; }

  virtual uint32_t GetLength() = 0;
  virtual HRESULT SetLength(uint32_t length) = 0;
  virtual uint32_t GetCurrentPosition() = 0;
  virtual HRESULT SetCurrentPosition(uint32_t position) = 0;

  // The whole content, whatever the position.
  virtual HRESULT DumpAsBuffer(BufferPtr& buffer) = 0;
  virtual HRESULT DumpIntoStream(const Ptr& target, uint32_t& count);
  // Saves what was written, where that doesn't happen at once.
  virtual HRESULT FlushBuffer() { return S_OK; }

  virtual HRESULT WriteData(const void* data, uint32_t count) = 0;
  HRESULT ReadData(void* data, uint32_t count);
  // Whether so many bytes follow. Counts that were read pass this before anything is made for them.
  bool CanRead(uint64_t count);
  // Passes them; 0 asks for all that follow.
  virtual uint32_t ComputeChecksum(uint32_t count);
  // Passes so many bytes, the last four of which are the checksum of the others, and tells whether it is
  // right.
  bool PassCheckedBytes(uint32_t count);

  HRESULT WriteInt8(int8_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteInt16(int16_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteInt32(int32_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteUInt8(uint8_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteUInt16(uint16_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteUInt32(uint32_t value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteFloat(float value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteDouble(double value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteGUID(const GUID& value) { return WriteData(&value, sizeof(value)); }
  HRESULT WriteRef(const QORSGRef& value);
  HRESULT ReadInt8(int8_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadInt16(int16_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadInt32(int32_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadUInt8(uint8_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadUInt16(uint16_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadUInt32(uint32_t& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadFloat(float& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadDouble(double& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadGUID(GUID& value) { return ReadData(&value, sizeof(value)); }
  HRESULT ReadRef(QORSGRef& value);

 protected:
  // Passes the next bytes, of which there is at least one, and answers where they lie until the next
  // operation; null when there are fewer.
  virtual const uint8_t* Take(uint32_t count) = 0;
  // What ReadData answers then.
  virtual HRESULT GetErrorAtEnd() const { return E_FAIL; }
  uint32_t TakeChecksum(uint32_t count);

 private:
  bool _isLockedOnWrite = false;
  bool _isLockedOnRead = false;
};

using QORSGStreamHost = QORSGCompositeHost1<QORCompStream, QORSGComposite>;
