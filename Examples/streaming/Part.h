#pragma once

#include <atomic>
#include <vector>

#include "composites/QORSGCompositeHost.h"
#include "io/QORCompOutOfCore.h"
#include "io/QORIOManager.h"

class PartRep;
class QOR3DCustomRep;

// The memory that the parts share.
class Memory {
 public:
  explicit Memory(int64_t limit) : _limit(limit) {}

  bool Reserve(int64_t size);
  void Free(int64_t size) { _held -= size; }
  int64_t GetHeld() const { return _held; }
  int64_t GetPeak() const { return _peak; }
  int64_t GetLimit() const { return _limit; }
  // Time to unload what isn't seen, before there is no room for what is.
  bool IsShort() const { return _held > _limit / 4 * 3; }

  std::atomic<int> frame{0};  // the current one

 private:
  const int64_t _limit;
  std::atomic<int64_t> _held{0};
  std::atomic<int64_t> _peak{0};
};

// A ring of metal whose mesh lies on disk until it is seen: a thread of the IO manager fetches it, the main
// thread puts it into the rep.
class Part : public QORSGCompositeHost1<QORCompOutOfCore, QORSGComposite> {
 public:
  static constexpr int Rows = 9, Columns = 17;
  // Of the mesh in memory, without what is the same for all.
  static int64_t GetSize();

  // Saves the mesh and makes an empty rep, which has the only reference on the part. Null when the disk
  // doesn't take it.
  static Part* Create(const float center[3], float radius, Memory& memory, QORIOManager& storage);

  PartRep* GetRep() const { return _rep; }

  HRESULT ScheduleJobs(unsigned char load, float score, QORSGMsgLoopJobs& jobs) override;
  unsigned char GetLoadState() override { return _stage == Loaded ? InCore : OutOfCore; }
  void SetVisibleAtFrame(unsigned char) override { _seenAt = _memory.frame.load(); }

 protected:
  ~Part() override;

 private:
  enum Stage { Missing, Fetched, Loaded };
  class Job;

  Part(PartRep* rep, QORUnicodeString uri, Memory& memory, QORIOManager& storage);
  void Fetch();
  void Show();
  void Unload();

  PartRep* const _rep;
  const QORUnicodeString _uri;
  Memory& _memory;
  QORIOManager& _storage;
  Job* const _job;
  std::atomic<Stage> _stage{Missing};
  std::atomic<int> _seenAt{0};
  QORIOManager::BufferPtr _data;
  QOR3DCustomRep* _mesh = nullptr;
};
