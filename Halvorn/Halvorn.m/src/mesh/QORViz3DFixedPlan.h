/*
 * Describes the symbol by an origin, two directions, a length in millimetres and a one-bit mode,
 * and counts its own references. Copies are made by constructor or Duplicate, as assignment is
 * deleted.
 */
#pragma once

#include "Math/QORMathPoint.h"
#include "mesh/QORVizDynamicPrimitive.h"

class IVisSG3DPrimitive;

// Plane symbol of a constant size on the screen: a diamond, or in visu mode 1 an arrowhead, that two
// directions span.
class QOR_EXPORT QORViz3DFixedPlan : public QORVizDynamicPrimitive {
 public:
  // Leaves the length at 0, which shrinks the outline to the origin until SetLengthInMM or
  // UnStream sets another.
  QORViz3DFixedPlan() = default;
  QORViz3DFixedPlan(const QORMathPointf& origin, const QORMathDirectionf& first,
                    const QORMathDirectionf& second, float lengthInMM, int visuMode);
  QORViz3DFixedPlan(const QORViz3DFixedPlan& source);
  QORViz3DFixedPlan& operator=(const QORViz3DFixedPlan&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* plan);

  QORVizPrimitive* Duplicate() override;
  void Stream(QORStreamer& streamer, int withId) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned char GetStreamId() const override;
  unsigned AddRef() override;
  unsigned Release() override;
  unsigned GetRefCount() override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSG3DPrimitive* GetIVisSG3DPrimitive() const;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

  void Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second, int& visuMode,
           float& lengthInMM) const;
  int GetVisuMode() const { return _visuMode; }
  // Keeps the lowest bit only, like the constructor and UnStream.
  void SetVisuMode(int mode) { _visuMode = mode & 1; }
  void SetLengthInMM(int length) { _length = static_cast<float>(length); }
  // The symbol with these half diagonals; answers the number of points.
  static int GetOutline(const QORMathPointf& origin, const QORMathVectorf& first,
                        const QORMathVectorf& second, bool isCorner, QORMathPointf points[5]);

 protected:
  // Protected, so outside code cannot delete the symbol and has to call Release.
  ~QORViz3DFixedPlan() override;

 private:
  // Starts at 1: whoever creates the symbol holds the first reference and owes one Release.
  uint8_t _refCount = 1;
  // Picks the outline: false for the closed diamond, true for the open arrowhead.
  bool _visuMode = false;
  QORMathPointf _origin;
  QORMathDirectionf _first;
  QORMathDirectionf _second;
  float _length = 0;
};
