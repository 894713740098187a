/*
 * Keeps one session for the process: its mode in an atomic, its levels in a map under a mutex.
 * Capture, replay and stop all pass through Start, which puts in the new mode and levels and hands
 * back the old levels. The one QORRecord object holds no data itself; GetMain shows it only while
 * the mode is not Idle.
 */
#include "System/QORRecord.h"

#include <atomic>
#include <mutex>
#include <utility>

namespace {

// RecordMod answers these values as numbers, so their order matters.
enum Mode { Idle, Capture, Replay };
constinit std::atomic<int> theMode{Idle};
constinit QORRecord theRecord;

struct Session {
  std::mutex mutex;
  QORRecord::Levels levels;
};
Session& TheSession() {
  static auto& session = *new Session;
  return session;
}

QORRecord::Levels Start(Mode mode, QORRecord::Levels levels) {
  Session& session = TheSession();
  const std::lock_guard lock(session.mutex);
  theMode = mode;
  return std::exchange(session.levels, std::move(levels));
}

}  // namespace

QORRecord* QORRecord::GetMain() {
  return theMode == Idle ? nullptr : &theRecord;
}
void QORRecord::StartCapture() {
  Start(Capture, {});
}
void QORRecord::StartReplay(const Levels& levels) {
  Start(Replay, levels);
}
QORRecord::Levels QORRecord::Stop() {
  return Start(Idle, {});
}

int QORRecord::IsCapture() const {
  return theMode == Capture;
}
int QORRecord::IsReplay() const {
  return theMode == Replay;
}
int QORRecord::RecordMod() const {
  return theMode;
}

int QORRecord::GetSoftwareRecordLevel(const char* key, int& level) const {
  if (!key) return 0;
  Session& session = TheSession();
  const std::lock_guard lock(session.mutex);
  const auto it = session.levels.find(key);
  if (it == session.levels.end()) return 0;
  level = it->second;
  return 1;
}

int QORRecord::SetSoftwareRecordLevel(const char* key, int level) {
  // Only a capture takes levels; a replay keeps those it was started with.
  if (!key || !IsCapture()) return 0;
  Session& session = TheSession();
  const std::lock_guard lock(session.mutex);
  session.levels.insert_or_assign(key, level);
  return 1;
}
