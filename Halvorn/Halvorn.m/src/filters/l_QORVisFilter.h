#pragma once

#include <atomic>
#include <cstdint>

#include "Engine/VKLMath.h"
#include "Engine/VisSGTypes.h"
#include "System/QORSysTypes.h"
#include "filters/VisFilteringEnums.h"

class IVisSGNode;
class QORMathPointf;
class QORRep;
class QORRepRender;
class QORRender;
class QORStreamer;
class QORVisFiltersStack;
class QORVisPublisher;
class Vis3DOptimizedPolygon;
class VisPrimitiveContainer;
class VisSGFilterVisitor;
class VisSGVisitor;

// What a filter leaves of a piece of geometry. The tests that answer an int use the same numbers.
enum VisFilterResult : int {
  VisFilterResult_Undecided = -1,  // the caller finds out by other means
  VisFilterResult_Kept = 0,
  VisFilterResult_Filtered = 1,
  VisFilterResult_Cut = 2  // the output holds what remains
};

// The letters that a render can copy for its threads.
enum enumFilterType : int {
  VisFilterType_ClippingPlanes = 0,
  VisFilterType_Scissor = 1,
  VisFilterType_ClippingSections = 2,
  VisFilterType_Other = 3
};

// Marks the tests that run without a render, possibly on several threads: their points are global, and they
// only read the letter.
struct VisFilterContext {};

// What a filter does. A render or a visitor pushes it on its stack, asks it about all that it meets, and pops
// it. Any number of them may have it at once: a letter that must remember something of a traversal pushes
// another in its place, which only that traversal has. The base leaves out every rep and all that a visitor
// meets, and cuts nothing. A new letter has one reference; after the last Release it may live on as long as a
// frame uses it.
class QOR_EXPORT l_QORVisFilter {
 public:
  using Point4 = VKL::vTVec4<double>;

  virtual enumFilterType getType();
  // The one that this stands for on a stack.
  virtual const l_QORVisFilter& GetLetter() const { return *this; }
  virtual void AddRef();
  virtual void Release();

  virtual void Push(QORRepRender& render, QORVisFiltersStack& stack);
  virtual void Pop(QORRepRender& render, QORVisFiltersStack& stack);
  virtual HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack);
  virtual HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack);

  // Reps; non-zero leaves one out. The other two calls stand around the drawing of a rep that passed.
  virtual int IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason);
  virtual int IsFiltered(QORRep& rep, QORRender& render);
  virtual void FilterRepresentation(QORRep& rep, QORRender& render);
  virtual void EndFilterRepresentation(QORRep& rep, QORRender& render);

  // The same for visitors, which also ask about points, lines and triangles in the frame of their node.
  virtual HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered);
  virtual HRESULT FilterSGNode(IVisSGNode& node, VisSGVisitor& visitor);
  virtual HRESULT EndFilterSGNode(IVisSGNode& node, VisSGVisitor& visitor);
  virtual HRESULT IsSGPointFiltered(_VisDataType type, const void* point, VisSGVisitor& visitor,
                                    int& filtered);
  virtual HRESULT IsSGLineFiltered(_VisDataType type, const void* p1, const void* p2, VisSGVisitor& visitor,
                                   int& filtered);
  virtual HRESULT IsSGTriangleFiltered(_VisDataType type, const void* p1, const void* p2, const void* p3,
                                       VisSGVisitor& visitor, int& filtered);

  // Geometry in the current frame of a bounding-box render. What remains of a cut comes as so many segments
  // or triangles in a block from malloc. Unless a letter knows better, that is filtered of which all points
  // are.
  virtual int IsPointFiltered(const QORMathPointf& point, QORRender& render);
  virtual int IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                             QORMathPointf*& cutPoints, int& cutCount);
  virtual int IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2, const QORMathPointf& p3,
                                 QORRender& render, QORMathPointf*& cutPoints, int& cutCount);
  virtual int IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                                QORRender& render);

  // Geometry in global coordinates; the base is undecided.
  virtual VisFilterResult IsPointFiltered(const Point4& point, VisFilterContext& context);
  virtual VisFilterResult IsLineFiltered(const Point4& p1, const Point4& p2, VisFilterContext& context);
  virtual VisFilterResult IsPolygonFiltered(const VisPrimitiveContainer& in, VisPrimitiveContainer& out,
                                            VisFilterContext& context);
  // Eight corners, 7 - i opposite to i. The coarse test narrows a box that it cuts to one along the axes.
  virtual VisFilterResult IsBoxFiltered(const QORMathPointf* box);
  virtual VisFilterResult IsCoarseBoxFiltered(QORMathPointf* box);

  // Catches up with changes of the scene, while the bounds of a bag are computed: it edits no rep.
  virtual void Update();
  virtual HRESULT Publish(QORVisPublisher& publisher);
  virtual void Visit(VisSGFilterVisitor& visitor) const;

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
  // References are never copied.
  l_QORVisFilter(const l_QORVisFilter& other) : _isStreamed(other._isStreamed) {}
  l_QORVisFilter& operator=(const l_QORVisFilter& other) {
    _isStreamed = other._isStreamed;
    return *this;
  }
  virtual ~l_QORVisFilter();
  // After the last Release. Frames may know the letter by its address alone: the base waits for their end.
  virtual void Destroy();

  // The base has no record: E_FAIL.
  virtual HRESULT InternalStream(QORStreamer& streamer, int withKind);
  virtual void InternalUnStream(QORStreamer& streamer);

 private:
  std::atomic<uint32_t> _nRef{1};  // traversals on several threads may stack it
  bool _isStreamed = true;
};
