#pragma once

#include "composites/QORSGComposite.h"

class QORSGMsgLoopJobs;

// A rep whose data is loaded on demand. Hosts implement it; the library asks it what to load and unload.
class QOR_EXPORT QORCompOutOfCore : public QORSGComposite {
 public:
  enum LoadState : unsigned char { OutOfCore = 0, InCore = 1 };

  static constexpr QORTraitRawInfo Trait() {
    return {"C6F1D0B8-27A5-4E39-9D6C-83B40E5A7F12", 0, QORTraitRawInfo::Single};
  }

  // Adds what the rep needs now: to be loaded, the more urgent the higher the score, or to be unloaded.
  // Several threads ask different composites at once. Other threads that register composites or forget them
  // wait meanwhile: whoever does so must not hold a lock that this one takes.
  virtual HRESULT ScheduleJobs(unsigned char load, float score, QORSGMsgLoopJobs& jobs) = 0;
  // At once, whether the rep is seen or not; see QORLDHRecursiveLoader.
  virtual HRESULT ForceLoadState(bool) { return E_NOTIMPL; }
  virtual unsigned char GetLoadState() = 0;
  virtual void SetVisibleAtFrame(unsigned char frame) = 0;
};
