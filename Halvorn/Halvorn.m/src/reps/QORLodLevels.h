#pragma once

#include <functional>
#include <span>
#include <vector>

class QOR3DRep;
class QORRender;
class QORRepPath;
class QORStreamer;

// The reps that stand for one object at several sags. They are owned, but are nobody's children: the rep that
// shows them is their holder.
class QORLodLevels {
 public:
  explicit QORLodLevels(QOR3DRep& holder) : _holder(holder) {}
  QORLodLevels(const QORLodLevels&) = delete;
  QORLodLevels& operator=(const QORLodLevels&) = delete;
  ~QORLodLevels() { DestroyAll(); }

  unsigned GetCount() const { return static_cast<unsigned>(_reps.size()); }
  // The reader of a file fills them in after UnStream.
  std::span<QOR3DRep*> GetReps() { return _reps; }
  // Null and 0 beyond the count.
  QOR3DRep* GetRep(unsigned index) const { return index < GetCount() ? _reps[index] : nullptr; }
  float GetSag(unsigned index) const { return index < GetCount() ? _sags[index + 1] : 0; }
  // One more than there are reps: the first is 0, for what is finer than all of them.
  const float* GetSags() const { return _sags.data(); }

  void Insert(unsigned index, QOR3DRep* rep, float sag);
  // Hands the rep back.
  QOR3DRep* Remove(unsigned index);
  void DestroyAll();

  // Nothing beyond the count.
  void Draw(unsigned index, QORRender& render, int inside) const;
  // A path that runs through another level stands for all of this one.
  void DrawPath(unsigned index, QORRender& render, int inside, QORRepPath& path) const;
  // Around that: as in a frame, what the holder has its levels look like also holds on a path.
  void EnterOnPath(QORRender& render, int inside, const std::function<void()>& draw) const;
  // Whether the next rep of the path is a level.
  bool IsNextOn(const QORRepPath& path) const;

  // When each is drawn.
  void CheckTextureCoordinates() const;

  // Without the reps.
  void Stream(QORStreamer& streamer) const;
  void UnStream(QORStreamer& streamer);

 private:
  QOR3DRep& _holder;
  std::vector<QOR3DRep*> _reps;
  std::vector<float> _sags{0};
};
