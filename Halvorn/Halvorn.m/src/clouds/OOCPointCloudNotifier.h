#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

// Asks the main thread to come back to a cloud: "OOCPointCloudVisitMsg" to draw it again, and
// "OOCPointCloudTraverseMsg" to traverse it outside a frame. Each is posted once in 100 ms at most.
class OOCPointCloudNotifier {
 public:
  enum Request : unsigned { Visit = 1, Traverse = 2 };

  OOCPointCloudNotifier() : _thread([this] { Run(); }) {}
  ~OOCPointCloudNotifier();
  OOCPointCloudNotifier(const OOCPointCloudNotifier&) = delete;
  OOCPointCloudNotifier& operator=(const OOCPointCloudNotifier&) = delete;

  void Raise(unsigned requests);
  // A traversal outside a frame has taken place: what is needed next is a frame.
  void HasTraversed();

 private:
  void Run();

  std::mutex _mutex;
  std::condition_variable _changed;
  unsigned _requests = 0;
  bool _isStopped = false;
  std::thread _thread;  // last: it uses the others
};
