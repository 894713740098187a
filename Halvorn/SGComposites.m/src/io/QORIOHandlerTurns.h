#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

// Who of many threads works with the protocol handlers of a manager next: one at a time, in the order of
// their coming. Reads in the background let all others go first, and give up when the manager stops.
class QORIOHandlerTurns {
 public:
  // For as long as it lives. The thread that has one may take another.
  class Turn {
   public:
    Turn(QORIOHandlerTurns& turns, bool isBackground) : _turns(turns), _isMine(turns.Take(isBackground)) {}
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    ~Turn() {
      if (_isMine) _turns.GiveBack();
    }
    // False for a read that gave up.
    explicit operator bool() const { return _isMine; }

   private:
    QORIOHandlerTurns& _turns;
    const bool _isMine;
  };

  void SetStopping(bool stopping);

 private:
  bool Take(bool isBackground);
  void GiveBack();

  std::mutex _mutex;
  std::condition_variable _changed;
  std::deque<const void*> _waiting, _waitingInBackground;
  std::thread::id _owner;
  int _depth = 0;
  bool _isStopping = false;
};
