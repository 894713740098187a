#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class QORSupport;

// Counts the frames of a picture that needs several, such as one that gathers samples over time. The steps
// take turns until each has run as often as it must. Whoever draws asks NextStep before a frame and EndStep
// after it, and calls InitSteps when the picture must start anew.
class QOR_EXPORT QORVisDeferredDrawStack {
 public:
  enum EType : int { NoStep = 0, DrawStep = 1, RayTracingStep = 2 };
  enum Flag : unsigned {
    Init = 1,
    Dynamic = 2,
    KeepProgress = 4,  // also when the picture starts anew
    Sticky = 8         // gives no other step a turn until it is finished or unlocked
  };

  void ResetSteps();
  // A count of -1 never ends.
  void AddStep(EType type, int count, unsigned flags);
  // Only grows; ComputeSteps adds one step of that many frames.
  void SetMinimumDraw(unsigned count);
  void ComputeSteps();

  void InitSteps();
  // Answers the number of the step, counted from 0.
  int NextStep(bool& draw);
  // 1 when the picture is complete, and no frame is owed.
  int EndStep();
  void ForceDrawOnNextStep();
  void ForceStepToFinish() { _forceFinish = true; }
  void UnlockCurrentStep();

  // While locked, frames are plain ones and no step advances. Locks nest.
  void Lock() { ++_locks; }
  void Unlock();

  bool IsActivated() const { return _locks == 0 && !_steps.empty(); }
  bool IsRunning() const { return _current != None; }
  bool IsInitStep() const { return _currentFlags & Init; }
  bool IsDynamicStep() const { return _currentFlags & Dynamic; }
  EType GetCurrentStep() const { return _currentType; }
  unsigned GetNumStep() const { return static_cast<unsigned>(_steps.size()); }
  // How often the steps have run, all together.
  unsigned GetCurrentStepCount() const;

 private:
  static constexpr int None = -1;

  struct Step {
    bool IsFinished() const { return progress == count; }

    EType type;
    uint32_t count;
    unsigned flags;
    uint32_t progress = 0;
    bool held = false;
  };

  Step* FindCurrentStep();
  int FindNextStep() const;

  std::vector<Step> _steps;
  unsigned _minimumDraw = 0;
  unsigned _locks = 0;
  bool _forceDraw = false;
  bool _forceFinish = false;
  int _current = None;
  int _counter = -1;
  EType _currentType = NoStep;
  unsigned _currentFlags = Init;
};

// The steps of a support's stack.
class QOR_EXPORT QORVisDeferredTools {
 public:
  QORVisDeferredTools() = delete;

  static void InitDeferredDraw(QORSupport& support);
  static void NextDeferredStep(QORSupport& support, bool& draw);
};
