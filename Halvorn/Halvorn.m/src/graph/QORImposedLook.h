#pragma once

#include "System/QORExport.h"
#include "graph/QORGraphicAttributeSet.h"

// What is imposed on an element: some kinds of attributes, which take the place of its own.
struct QOR_EXPORT QORImposedLook {
  static constexpr int Colors = QORInheritColor | QORInheritASMColor;
  static constexpr int AllKinds = QORInheritHighlight | Colors | QORInheritThickness | QORInheritLineType |
                                  QORInheritAlpha | QORInherit2DMode;
  // What lowlighted attributes impose with their colour. Like a highlight it shows whatever colours others
  // impose. No flag stands for it.
  static constexpr int Lowlight = 1 << 30;
  static constexpr int AddLowlight(int kinds, const QORGraphicAttributeSet& attributes) {
    const bool isLowlighted = attributes.GetLowlightMode() && !attributes.GetHighlightMode();
    return kinds & Colors && isLowlighted ? kinds | Lowlight : kinds;
  }

  // The kinds that a rep imposes on its elements and all below it: a highlight and a lowlight are ones, too,
  // unless it has both.
  static constexpr int GetKinds(int inheritanceMode, const QORGraphicAttributeSet& attributes) {
    const bool isHighlighted = attributes.GetHighlightMode();
    if (isHighlighted == bool(attributes.GetLowlightMode())) return inheritanceMode;
    return inheritanceMode | (isHighlighted ? QORInheritHighlight : QORInheritColor);
  }

  bool operator==(const QORImposedLook&) const = default;
  // What is imposed further down only counts for kinds that are still free.
  void Add(const QORGraphicAttributeSet& imposing, int added);
  // Decides these kinds anew.
  void Replace(int replaced, const QORImposedLook& by);
  // On shaded faces the edges of an assembly that imposes its colour are black.
  QORGraphicAttributeSet Apply(const QORGraphicAttributeSet& own, bool isEdgeOnFaces = false) const;

  int kinds = QORInheritNothing;
  int held = QORInheritNothing;             // kinds that nobody below can impose
  QORGraphicAttributeSet attributes{0, 0};  // only the fields of these kinds
};
