#pragma once

#include "composites/QORSGCompositeHost.h"

// A growing array of bytes, of up to 4 GiB - 1, that files are loaded into and streams written to. Its block
// comes from malloc.
class QOR_EXPORT QORIOBuffer : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"CBEBAC5E-1312-4B35-A8D3-62A8B4A299E6", QORTraitRawInfo::Unplaced};
  }

  // Grows the block to exactly this size: reserve before many small appends. The free space is zero.
  virtual HRESULT Reserve(unsigned size) = 0;
  virtual HRESULT SetLength(unsigned length) = 0;
  virtual unsigned GetLength() = 0;
  // Null while there is no block.
  virtual unsigned char* GetData() = 0;
  // Replaces the content by the given block, which the buffer then owns; null and 0 empty it.
  virtual HRESULT Attach(void* block, unsigned length) = 0;
  virtual HRESULT Append(const void* data, unsigned length) = 0;
  virtual HRESULT Remove(unsigned offset, unsigned length) = 0;
  // Copies everything or, when it doesn't fit, nothing.
  virtual HRESULT CopyTo(void* out, unsigned size, unsigned& copied) = 0;
};

class QOR_EXPORT QORIOBufferDefaultImpl : public QORSGCompositeHost1<QORIOBuffer, QORSGComposite> {
 public:
  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT Reserve(unsigned size) override;
  HRESULT SetLength(unsigned length) override;
  unsigned GetLength() override { return _length; }
  unsigned char* GetData() override { return _data; }
  HRESULT Attach(void* block, unsigned length) override;
  HRESULT Append(const void* data, unsigned length) override;
  HRESULT Remove(unsigned offset, unsigned length) override;
  HRESULT CopyTo(void* out, unsigned size, unsigned& copied) override;

 protected:
  ~QORIOBufferDefaultImpl() override;

 private:
  unsigned char* _data = nullptr;
  unsigned _length = 0;
  unsigned _capacity = 0;
};
