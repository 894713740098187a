#pragma once

#include <vector>

#include "format/QORDescribeQmv.h"
#include "stream/QORStreamer.h"

// Gives back its reference.
template <class T>
class Owned {
 public:
  explicit Owned(T* object) : _object(object) {}
  Owned(const Owned&) = delete;
  Owned& operator=(const Owned&) = delete;
  ~Owned() { _object->Release(); }
  T* operator->() const { return _object; }
  T& operator*() const { return *_object; }
  T* get() const { return _object; }

 private:
  T* _object;
};

// How a stream is written and read.
struct StreamMode {
  int version = QORDescribeQmv::NewestVersion;
  bool narrow = false;  // the reader keeps vertex numbers in few bits
  int vertexCount = 0;
};

inline void Configure(QORStreamer& streamer, const StreamMode& mode) {
  streamer.SetCurrentVersion(mode.version);
  streamer.SetLightSceneGraph(mode.narrow);
  streamer.SetNumberOfVertices(mode.vertexCount);
}

// Writes `source`, makes `target` read it, and tells whether exactly the same bytes were used.
template <class T>
bool PassThroughStream(T& source, T& target, const StreamMode& mode = {}) {
  QORStreamer writer;
  Configure(writer, mode);
  if constexpr (requires { source.Stream(writer, 0); }) {
    source.Stream(writer, 0);
  } else {
    source.Stream(writer);
  }
  QORStreamer reader(writer.GetBuffer(), writer.GetLength(), mode.version);
  Configure(reader, mode);
  target.UnStream(reader);
  return !reader.IsCorrupted() && reader.GetRemaining() == 0;
}
