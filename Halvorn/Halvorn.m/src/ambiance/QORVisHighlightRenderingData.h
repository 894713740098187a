#pragma once

#include <array>
#include <cstdint>

#include "ambiance/QORVisColor.h"

// The look of the polite highlight, which leaves the colours of the selection visible. The driver gives the
// values their meaning.
struct QORVisPoliteData {
  std::array<int32_t, 2> alphas{255, 0};
  std::array<int32_t, 6> values{2, 0, 255, 1, 10, 140};

  bool operator==(const QORVisPoliteData&) const = default;
};

struct QORVisAdvancedPoliteData {
  std::array<QORVisColor, 3> colors{{{0, 155, 255, 255}, {0, 255, 255, 255}, {0, 155, 255, 255}}};
  std::array<uint32_t, 2> alphas{240, 150};
  std::array<float, 2> widths{2, 2};
  std::array<uint32_t, 3> options{0, 2, 1};

  bool operator==(const QORVisAdvancedPoliteData&) const = default;
};

// How selected or preselected objects are drawn. The plain technique recolours them while the scene is
// culled; the advanced ones are the driver's work on the picture.
class QOR_EXPORT QORVisHighlightRenderingData {
 public:
  enum EMode : int { Plain = 0, Halo = 1, Polite = 2, AdvancedPolite = 3 };
  enum EContextMode : int { Highlight = 0, PreHighlight = 1 };

  // Chooses one technique, with the colours of the user's settings.
  void ComputeFromMode(EMode mode, EContextMode context);
  void ComputeHighlightColor();
  void ComputePreHighlightColor();
  void ComputeAutomaticColor(const QORVisColor& color, const QORVisColor& advancedColor,
                             EContextMode context);

  int IsActivated() const { return IsPlain() || IsAdvanced(); }
  int IsPlain() const { return plain != 0; }
  int IsAdvanced() const { return halo || outline || glow || polite || advancedPolite; }
  void DeactivateAdvanced() { halo = outline = glow = polite = advancedPolite = 0; }

  // The settings of a technique that is off don't count.
  bool operator==(const QORVisHighlightRenderingData& other) const;

  static constexpr QORVisColor DefaultColor{0, 155, 255, 255};

  uint32_t plain = 1;

  uint32_t halo = 0;
  QORVisColor haloColor{0, 255, 255, 255};
  uint32_t outline = 0;
  QORVisColor outlineColor = DefaultColor;
  uint32_t outlineMode = 1;
  std::array<float, 2> outlineWidths{3, 2};
  uint32_t glow = 0;
  QORVisColor glowColor = DefaultColor;
  float glowFactor = 1;

  uint32_t polite = 0;
  QORVisColor politeColor = DefaultColor;
  QORVisPoliteData politeData;

  // With the plain technique: each object takes the colour of the palette that its colour index chooses.
  uint32_t multiColor = 0;
  std::array<QORVisColor, 10> palette{DefaultColor, DefaultColor, DefaultColor, DefaultColor, DefaultColor,
                                      DefaultColor, DefaultColor, DefaultColor, DefaultColor, DefaultColor};

  uint32_t advancedPolite = 0;
  QORVisAdvancedPoliteData advancedPoliteData;
};

// What a host asks of QORSupport::ActivateAdvancedHighlight: at first a halo in place of the plain technique.
class QORVisAdvancedHighlightData : public QORVisHighlightRenderingData {
 public:
  enum Flag : uint32_t { PlainAllowed = 1, AdvancedAllowed = 2 };

  QORVisAdvancedHighlightData() {
    plain = 0;
    halo = outline = glow = 1;
  }

  uint32_t flags = AdvancedAllowed;
};
