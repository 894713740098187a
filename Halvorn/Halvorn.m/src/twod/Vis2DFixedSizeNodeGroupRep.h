#pragma once

#include <optional>

#include "twod/QOR2DBagRep.h"

class IVisSG2DFixedSizeNodeGroup;

// A 2D bag whose content keeps its size on the screen at every zoom: one of its units covers as many
// millimetres as the scale factor says. The invariant point of the content is drawn at the origin of the bag.
class QOR_EXPORT Vis2DFixedSizeNodeGroupRep : public QOR2DBagRep {
  QORDeclareClass;

  static Vis2DFixedSizeNodeGroupRep* CreateRep();
  Vis2DFixedSizeNodeGroupRep(const Vis2DFixedSizeNodeGroupRep&) = default;
  Vis2DFixedSizeNodeGroupRep& operator=(const Vis2DFixedSizeNodeGroupRep&) = default;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR2DBagRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DFixedSizeNodeGroup* GetIVisSG2DFixedSizeNodeGroup() const;

  // 0 stands for 1.
  void SetScaleFactor(float factor);
  float GetScaleFactor() const { return _scaleFactor; }
  void SetInvariantPoint(const QORMathPoint2Df& point);
  void ResetInvariantPoint();
  // Null without one: then it is the origin of the content.
  const QORMathPoint2Df* GetInvariantPoint() const { return _invariantPoint ? &*_invariantPoint : nullptr; }

  // Takes the box of content; the group keeps its origin with a size in millimetres.
  void AddBoundingElement(const QOR2DBoundingBox& content) override;
  // What acts before the matrix of the bag.
  QOR3x3Matrix GetFixedScalingMatrix(QORRender& render) const;

 protected:
  Vis2DFixedSizeNodeGroupRep() = default;
  ~Vis2DFixedSizeNodeGroupRep() override;

  QORRender* PushPlacement(QORRender& render, bool& pushed) override;

 private:
  void Changed();

  float _scaleFactor = 1;
  std::optional<QORMathPoint2Df> _invariantPoint;
};
