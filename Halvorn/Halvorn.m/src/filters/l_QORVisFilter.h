#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class QORRep;
class QORRepRender;
class QORRender;
class QORStreamer;
class QORVisFiltersStack;

// Why a filter left a rep out, or let it pass: only annotations tell, from 16 to 29; else 0.
enum VisFilteringEnums : int;

// What a filter does. A render pushes it on its stack, asks it about every rep, and pops it. A new letter has
// one reference; after the last Release it may live on as long as a frame uses it.
class QOR_EXPORT l_QORVisFilter {
 public:
  l_QORVisFilter(const l_QORVisFilter&) = delete;
  l_QORVisFilter& operator=(const l_QORVisFilter&) = delete;

  virtual void AddRef();
  virtual void Release();

  virtual void Push(QORRepRender& render, QORVisFiltersStack& stack);
  virtual void Pop(QORRepRender& render, QORVisFiltersStack& stack);

  // Non-zero: the rep is left out, which is what the base does with all.
  virtual int IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason);
  virtual int IsFiltered(QORRep& rep, QORRender& render);
  // Around the drawing of a rep that passed.
  virtual void FilterRepresentation(QORRep& rep, QORRender& render);
  virtual void EndFilterRepresentation(QORRep& rep, QORRender& render);

  HRESULT Stream(QORStreamer& streamer, int withKind) {
    return _isStreamed ? InternalStream(streamer, withKind) : E_FAIL;
  }
  void UnStream(QORStreamer& streamer) { InternalUnStream(streamer); }
  void DesactivateStreaming() { _isStreamed = false; }
  bool IsStreamingActive() const { return _isStreamed; }

 protected:
  friend class QORCacheOfDestroyedElements;
  friend class QORVisualizationScheduler;

  l_QORVisFilter() = default;
  virtual ~l_QORVisFilter();

  // The base has no record: E_FAIL.
  virtual HRESULT InternalStream(QORStreamer& streamer, int withKind);
  virtual void InternalUnStream(QORStreamer& streamer);

 private:
  uint32_t _nRef = 1;
  bool _isStreamed = true;
};
