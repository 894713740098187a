#pragma once

#include <cstdint>

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"

// How a reference plane looks.
class QOR_EXPORT QOR3DReferencePlaneRenderingProperties {
 public:
  struct Color {
    uint8_t red, green, blue;
    friend constexpr bool operator==(const Color&, const Color&) = default;
  };

  int GetWireframeMode() const { return m_wireframe; }
  void SetWireframeMode(int on) { m_wireframe = on != 0; }
  // Set from outside, when a scene holds too many planes to fill them.
  int GetForceWireframeMode() const { return m_forceWireframe; }
  void SetForceWireframeMode(int on) { m_forceWireframe = on != 0; }
  int GetLabelVisibility() const { return m_labelVisible; }
  void SetLabelVisibility(int on) { m_labelVisible = on != 0; }
  int GetOrientationVisibility() const { return m_orientationVisible; }
  void SetOrientationVisibility(int on) { m_orientationVisible = on != 0; }
  Color GetFrontColor() const { return m_frontColor; }
  void SetFrontColor(Color color) { m_frontColor = color; }
  Color GetBackColor() const { return m_backColor; }
  void SetBackColor(Color color) { m_backColor = color; }
  uint8_t GetOpacity() const { return m_opacity; }
  void SetOpacity(uint8_t opacity) { m_opacity = opacity; }

  // The form in which files hold them. The caller frees the buffer with free.
  bool Marshal(void*& buffer, unsigned& size) const;
  // False, and no change, for bytes of another form.
  bool UnMarshal(const void* buffer, unsigned size);

  friend bool operator==(const QOR3DReferencePlaneRenderingProperties&,
                         const QOR3DReferencePlaneRenderingProperties&) = default;

 private:
  bool m_wireframe = false;
  bool m_forceWireframe = false;
  bool m_labelVisible = true;
  bool m_orientationVisible = true;
  Color m_frontColor = {128, 128, 128};
  Color m_backColor = {128, 128, 128};
  uint8_t m_opacity = 128;
};

// A construction plane of a model: a named rectangle around its origin.
class QOR_EXPORT QOR3DReferencePlaneProperties {
 public:
  // Whether it zooms with the model, or is a symbol of constant size on the screen.
  int GetZoomable() const { return m_zoomable; }
  void SetZoomable(int on) { m_zoomable = on != 0; }
  // Whether sizes of 0 follow from the range scale factor.
  int GetAutoSize() const { return m_autoSize; }
  void SetAutoSize(int on) { m_autoSize = on != 0; }
  float GetRangeScaleFactor() const { return m_rangeScaleFactor; }
  void SetRangeScaleFactor(float factor) { m_rangeScaleFactor = factor; }

  void GetDimensions(QORMathPointf& origin, float& width, float& height) const {
    origin = m_origin;
    width = m_width;
    height = m_height;
  }
  void SetDimensions(const QORMathPointf& origin, float width, float height) {
    m_origin = origin;
    m_width = width;
    m_height = height;
  }
  void GetDirections(QORMathDirectionf& first, QORMathDirectionf& second) const {
    first = m_firstDirection;
    second = m_secondDirection;
  }
  void SetDirections(const QORMathDirectionf& first, const QORMathDirectionf& second) {
    m_firstDirection = first;
    m_secondDirection = second;
  }

  const QORUnicodeString& GetLabel() const { return m_label; }
  void SetLabel(const QORUnicodeString& label) { m_label = label; }
  const QOR3DReferencePlaneRenderingProperties& GetRenderingProperties() const { return m_rendering; }
  void SetRenderingProperties(const QOR3DReferencePlaneRenderingProperties& rendering) {
    m_rendering = rendering;
  }

  friend bool operator==(const QOR3DReferencePlaneProperties&,
                         const QOR3DReferencePlaneProperties&) = default;

 private:
  bool m_zoomable = true;
  bool m_autoSize = false;
  float m_rangeScaleFactor = 1;
  QORMathPointf m_origin;
  QORMathDirectionf m_firstDirection{1, 0, 0};
  QORMathDirectionf m_secondDirection{0, 1, 0};
  float m_width = 0;
  float m_height = 0;
  QORUnicodeString m_label;
  QOR3DReferencePlaneRenderingProperties m_rendering;
};
