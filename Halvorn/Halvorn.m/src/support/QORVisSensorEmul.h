#pragma once

#include <atomic>
#include <cstdint>

#include "System/QORExport.h"

template <class T>
class vTMatrix44;

// Base of what feeds the views of a support from an emulated tracking sensor; it does nothing itself. An
// emulator starts with one reference, also as a copy, and any thread may count it.
class QOR_EXPORT QORVisSensorEmul {
 public:
  QORVisSensorEmul() = default;
  QORVisSensorEmul(const QORVisSensorEmul&) {}
  QORVisSensorEmul& operator=(const QORVisSensorEmul&) { return *this; }

  void AddRef() { _references.fetch_add(1, std::memory_order_relaxed); }
  void Release();

  virtual void InitViewsCount(unsigned, unsigned) {}
  // The two matrices of a view: as it starts, and to be changed for the frame in hand.
  virtual void InitView(unsigned, const vTMatrix44<double>&, const vTMatrix44<double>&) {}
  virtual void SetView(unsigned, vTMatrix44<double>&, vTMatrix44<double>&) {}
  virtual void NextLoopFrame() {}

 protected:
  virtual ~QORVisSensorEmul();

 private:
  std::atomic<uint32_t> _references{1};
};
