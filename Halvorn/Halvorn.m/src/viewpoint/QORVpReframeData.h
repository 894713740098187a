#pragma once

#include <cstdint>

#include "Math/QORMathPoint.h"

// What a view is to be fitted to, on its way from the code that measures a scene to the code that moves the
// camera: a volume, and the screen that it must fit in. Values are kept as they are given.
class QORVpReframeData {
 public:
  enum BoundingElemType : int32_t { BoundingBox = 0, BoundingSphere = 1 };

  QORVpReframeData() = default;
  QORVpReframeData(const QORVpReframeData&) = default;
  QORVpReframeData& operator=(const QORVpReframeData&) = default;
  virtual ~QORVpReframeData() = default;

  const BoundingElemType& GetBoundingElemType() const { return _type; }
  QORMathPoint GetCentre() const { return _centre; }
  void SetCentre(const QORMathPoint& centre) { _centre = centre; }
  float GetScreenHeight() const { return _screenHeight; }
  void SetScreenHeight(float height) { _screenHeight = height; }
  float GetScreenWidth() const { return _screenWidth; }
  void SetScreenWidth(float width) { _screenWidth = width; }

 protected:
  explicit QORVpReframeData(BoundingElemType type) : _type(type) {}

 private:
  QORMathPoint _centre;
  float _screenHeight = 0, _screenWidth = 0;
  BoundingElemType _type = BoundingBox;
};

class QORVpBBoxReframeData : public QORVpReframeData {
 public:
  float GetDepth() const { return _depth; }
  void SetDepth(float depth) { _depth = depth; }
  float GetHeight() const { return _height; }
  void SetHeight(float height) { _height = height; }
  float GetWidth() const { return _width; }
  void SetWidth(float width) { _width = width; }
  void GetBoundingBoxData(QORMathPoint& min, QORMathPoint& max) const { min = _min, max = _max; }
  void SetBoundingBoxData(const QORMathPoint& min, const QORMathPoint& max) { _min = min, _max = max; }

 private:
  float _depth = 0, _height = 0, _width = 0;
  QORMathPoint _min, _max;
};

class QORVpBSphereReframeData : public QORVpReframeData {
 public:
  QORVpBSphereReframeData() : QORVpReframeData(BoundingSphere) {}

  float GetRadius() const { return _radius; }
  void SetRadius(float radius) { _radius = radius; }
  // The part of the radius that keeps its size on the screen.
  float GetRadiusMM() const { return _radiusMM; }
  void SetRadiusMM(float radius) { _radiusMM = radius; }

 private:
  float _radius = 0, _radiusMM = 0;
};
