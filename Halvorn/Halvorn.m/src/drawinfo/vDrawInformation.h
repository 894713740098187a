#pragma once

#include <functional>

#include "System/QORExport.h"

// What the render engine draws of a rep. Its content is still to come.
class QOR_EXPORT vDrawInformation {
 public:
  virtual ~vDrawInformation();
  // Ends it, or leaves that to the scheduler while a frame may still draw it.
  void Destroy();

 protected:
  friend class QORCacheOfDestroyedElements;
  void ImmediateDestroy() { delete this; }
};

// A change of what draw information draws, which waits for the end of the frames that draw the old state: it
// is made when the record is destroyed.
class vDrawDescDeferredDestroyer {
 public:
  explicit vDrawDescDeferredDestroyer(std::function<void()> replace) : _replace(std::move(replace)) {}
  vDrawDescDeferredDestroyer(const vDrawDescDeferredDestroyer&) = delete;
  vDrawDescDeferredDestroyer& operator=(const vDrawDescDeferredDestroyer&) = delete;
  ~vDrawDescDeferredDestroyer() { _replace(); }

 private:
  std::function<void()> _replace;
};
