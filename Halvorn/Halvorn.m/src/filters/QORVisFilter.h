#pragma once

#include <atomic>

#include "System/QORSysTypes.h"

class QORFilterEventSender;
class QORRepRender;
class QORStreamer;
class QORVisFiltersStack;
class l_QORVisFilter;
struct VisClipPlaneDesc;
enum QORFilterNotificationType : int;

// A filter changes what a traversal shows, and how: applications hand it to a viewpoint, a support or a
// filter bag, and renders push and pop it. Behind this envelope a letter does the work; derived classes
// choose it.
class QOR_EXPORT QORVisFilter {
 public:
  QORVisFilter(const QORVisFilter&) = delete;
  QORVisFilter& operator=(const QORVisFilter&) = delete;

  void AddRef() { ++_references; }
  void Release();

  // Every filter class has a number, which is never stored; a filter is of its own and of every base class's
  // type.
  static constexpr unsigned _sQORVisFilterType = 0;
  static unsigned GetFilterType() { return _sQORVisFilterType; }
  virtual int IsATypeOfFilter(unsigned type) const;

  void Push(QORRepRender& render, QORVisFiltersStack& stack);
  void Pop(QORRepRender& render, QORVisFiltersStack& stack);

  // Appends the planes that fit; the first flags stand for both sets.
  static void MergeClippingPlanes(VisClipPlaneDesc* destination, const VisClipPlaneDesc* source);

  // The code of its class in streams; 0 for a class that has no record.
  virtual unsigned char GetType() const { return 0; }
  // E_FAIL, and nothing written, without a record in this version and after DesactivateStreaming. Whoever
  // reads a filter has read its code.
  HRESULT Stream(QORStreamer& streamer, int withKind);
  void UnStream(QORStreamer& streamer);
  void DesactivateStreaming();
  bool IsStreamingActive() const;

  // Subscribe here to hear of changes.
  QORFilterEventSender* GetSender();
  void SendFilterNotification(QORFilterNotificationType type);

 protected:
  QORVisFilter() = default;
  virtual ~QORVisFilter();

  // A type number for a filter class of the application.
  static unsigned NewFilterType();

  // Adds a reference of its own.
  void SetLetter(l_QORVisFilter* letter);
  l_QORVisFilter* GetLetter() const { return _letter; }

 private:
  l_QORVisFilter* _letter = nullptr;
  QORFilterEventSender* _sender = nullptr;
  std::atomic<int> _references{1};  // the bags that share it may be read on several threads
};
