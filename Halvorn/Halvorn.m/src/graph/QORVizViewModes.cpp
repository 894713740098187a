/*
 * Works out which view mode bits can stand together. SwitchOn adds the bits that the requested
 * ones imply and then clears what they exclude, while SwitchOff also takes away the bits that
 * depend on those switched off. The validation functions have no exclusion rules of their own:
 * they run modes through SwitchOn and compare what went in with what came out. The results also
 * depend on whether QORVisBaseEnv has appearance view modes activated.
 */
#include "graph/QORVizViewModes.h"

#include "System/QORString.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "graph/QORSupportTypes.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

constexpr int FilterMarker = QORViewNothing;
// By their bits, the modes that nothing here draws.
constexpr int Mode9 = 0x200, Mode14 = 0x4000, Mode16 = 0x10000, Mode28 = 0x10000000;

// Each of these brings QORViewFaces along when switched on and goes when faces are switched off.
constexpr int NeedFaces = QORViewMaterials | QORViewMonochromeFaces | QORViewPolygons | QORViewTransparent |
                          QORViewRayTracing | Mode9 | Mode28;
constexpr int NeedEdges = QORViewMonochromeFaces | QORViewTransparentSmoothEdges | QORViewWithoutSmoothEdges |
                          QORViewWithoutVertices | Mode14 | Mode16;
constexpr int EndHiddenLines = QORViewFaces | QORViewEdges | QORViewOutlines | QORViewMaterials |
                               QORViewMonochromeFaces | QORViewTransparentSmoothEdges;
constexpr int ReplaceHiddenLines = QORViewPolygons | QORViewNothing | QORViewTransparent | QORViewRepModes |
                                   Mode9 | Mode14 | Mode16 | Mode28;

// If one of the requested bits is still asked for when its rule is reached, all the cleared bits
// go, apart from the spared ones while appearance view modes are activated.
struct Exclusion {
  uint32_t requested;
  uint32_t cleared;
  uint32_t spared = 0;  // of these, where appearances can be shown in view modes
};
// The order decides between bits requested together, since a bit cleared by an earlier rule no
// longer triggers its own. Polygons and Materials requested over 0 leave Polygons and Faces,
// because the Polygons rule comes first.
constexpr Exclusion exclusions[] = {
    {ReplaceHiddenLines, QORViewHiddenLines},
    {QORViewEdges | QORViewOutlines, Mode9},
    {QORViewPolygons, QORViewMaterials | QORViewMonochromeFaces | QORViewHiddenEdges | QORViewTransparent |
                          QORViewRepModes | QORViewRayTracing | Mode9 | Mode14 | Mode16},
    {Mode28, QORViewMonochromeFaces | QORViewRepModes | Mode14 | Mode16},
    {QORViewNothing, QORViewTransparent | QORViewRepModes | Mode9 | Mode14},
    {QORViewHiddenEdges, QORViewPolygons | QORViewTransparent | Mode9 | Mode14 | Mode16, QORViewTransparent},
    {QORViewMaterials,
     QORViewMonochromeFaces | QORViewPolygons | QORViewTransparent | Mode9 | Mode14 | Mode16,
     QORViewTransparent},
    {QORViewMonochromeFaces, QORViewMaterials | QORViewPolygons | QORViewTransparent | QORViewRayTracing |
                                 Mode9 | Mode14 | Mode16 | Mode28},
    {QORViewHiddenLines, EndHiddenLines | QORViewWithoutSmoothEdges | ReplaceHiddenLines},
    {Mode9, QORViewEdges | QORViewOutlines | QORViewMaterials | QORViewMonochromeFaces | QORViewHiddenEdges |
                QORViewPolygons | QORViewNothing | QORViewTransparent | QORViewRepModes |
                QORViewTransparentSmoothEdges | QORViewWithoutSmoothEdges | Mode14 | Mode28},
    {QORViewTransparent,
     QORViewMaterials | QORViewMonochromeFaces | QORViewHiddenEdges | QORViewPolygons | QORViewNothing |
         QORViewRepModes | Mode9 | Mode14 | Mode16,
     QORViewMaterials | QORViewHiddenEdges},
    {Mode14, QORViewFaces | QORViewOutlines | QORViewMaterials | QORViewMonochromeFaces | QORViewHiddenEdges |
                 QORViewPolygons | QORViewNothing | QORViewTransparent | QORViewRepModes | QORViewRayTracing |
                 Mode9 | Mode28},
    {QORViewFaces, Mode14 | Mode16},
    {QORViewOutlines, Mode14 | Mode16, Mode16},
    {Mode16,
     QORViewFaces | QORViewOutlines | QORViewMaterials | QORViewMonochromeFaces | QORViewHiddenEdges |
         QORViewPolygons | QORViewTransparent | QORViewRepModes | Mode28,
     QORViewOutlines},
    {QORViewRepModes, QORViewHiddenLines | QORViewPolygons | QORViewNothing | QORViewTransparent |
                          QORViewRayTracing | Mode9 | Mode14 | Mode16 | Mode28},
    {QORViewRayTracing, QORViewMonochromeFaces | QORViewPolygons | QORViewRepModes | Mode14 | Mode16}};

uint32_t GetImpliedBits(uint32_t requested, uint32_t current, bool appearance) {
  // HiddenEdges brings its own faces and edges only where hidden lines were not already on.
  const bool alone = requested & QORViewHiddenEdges && !(current & QORViewHiddenLines);
  uint32_t implied = 0;
  if (requested & NeedEdges || alone) implied |= QORViewEdges;
  if (requested & NeedFaces || alone) implied |= QORViewFaces;
  if (requested & QORViewMonochromeFaces) implied |= QORViewOutlines;
  if (requested & QORViewRayTracing && appearance) implied |= QORViewMaterials;
  return implied;
}

uint32_t SwitchOn(uint32_t requested, uint32_t current) {
  const bool appearance = QORVisBaseEnv::IsAppearanceViewModeActivated();
  // Implied bits enter the result but not the request: they trigger no rule, yet a rule may still
  // clear them.
  uint32_t result = GetImpliedBits(requested, current, appearance) | requested | current;
  const auto clear = [&](uint32_t bits) { result &= ~bits, requested &= ~bits; };

  // If both smooth edge bits are requested, WithoutSmoothEdges wins, and the other leaves the
  // request before it could end hidden lines below.
  if (requested & QORViewWithoutSmoothEdges)
    clear(QORViewTransparentSmoothEdges | Mode9);
  else if (requested & QORViewTransparentSmoothEdges)
    clear(QORViewWithoutSmoothEdges | Mode9);
  if (requested & EndHiddenLines ||
      (requested & QORViewWithoutSmoothEdges && !(result & QORViewHiddenLines))) {
    // Once hidden lines go, HiddenEdges needs faces and edges. These also join the request, so
    // that their rules clear Mode9, Mode14 and Mode16. Outlines requested over HiddenLines and
    // HiddenEdges thus give Outlines, HiddenEdges, Faces and Edges.
    if (result & QORViewHiddenEdges)
      result |= QORViewFaces | QORViewEdges, requested |= QORViewFaces | QORViewEdges;
    clear(QORViewHiddenLines);
  }
  for (const Exclusion& rule : exclusions) {
    // Transparent requested over Materials and Faces gives Transparent and Faces; with appearances
    // activated, Materials is spared and stays too.
    if (requested & rule.requested) clear(appearance ? rule.cleared & ~rule.spared : rule.cleared);
  }
  return result;
}

uint32_t SwitchOff(uint32_t bits, uint32_t current) {
  // Switching off Faces in a mode of Faces, Edges and Materials leaves only Edges.
  if (bits & QORViewFaces) bits |= NeedFaces | QORViewHiddenEdges;
  if (bits & QORViewEdges) {
    bits |= NeedEdges | QORViewHiddenEdges;
    if (!QORVisBaseEnv::IsAppearanceViewModeActivated())
      bits |= QORViewWithoutWires | QORViewWithoutAxes | QORViewWithoutPoints;
  }
  if (bits & QORViewOutlines) bits |= QORViewMonochromeFaces;
  // Taking HiddenLines from a mode of HiddenLines and HiddenEdges gives HiddenEdges, Faces and
  // Edges.
  if (bits & QORViewHiddenLines && current & QORViewHiddenEdges) current |= QORViewFaces | QORViewEdges;
  return current & ~bits;
}

QORSupport* GetSupport(QORVizViewer* viewer) {
  QORSupport* support = nullptr;
  if (viewer) HalvornToVisuFConnectTool::GetSupport(viewer, support);
  return support;
}

}  // namespace

int QORVizGetValidViewerViewMode(int bits, int on, int current) {
  return on ? SwitchOn(bits, current) : SwitchOff(bits, current);
}

int QORVizGetValidRepFilterViewMode(int bits, int on, int current) {
  if (!bits) return 0;
  if (!(bits & FilterMarker)) return QORVizGetValidViewerViewMode(bits, on, current);
  // The marker is the same bit as QORViewNothing, whose rule would clear RepModes and Transparent,
  // so it is kept out of the validation and put back afterwards.
  return QORVizGetValidViewerViewMode(bits & ~FilterMarker, on, current) | FilterMarker;
}

QORVizViewModesFeedback QORVizValidateRepFilterViewerViewMode(int viewerMode, int filterMode) {
  using Feedback = QORVizViewModesFeedback;
  const int viewer = QORVizGetValidViewerViewMode(viewerMode, 1, 0);
  // Added bits do no harm here; only a given bit that did not survive makes the mode invalid.
  if (viewerMode & ~viewer) return {Feedback::InvalidViewerMode, viewer};
  if (!filterMode) return {Feedback::Fits, 0};
  const int filter = QORVizGetValidRepFilterViewMode(filterMode, 1, 0);
  if (filterMode & ~filter) return {Feedback::InvalidRepFilterMode, filter};

  // With any filter mode the viewer must have RepModes: a viewer mode of Faces and a filter mode
  // of Materials give ViewerNeeds with RepModes.
  int needed = viewer & QORViewRepModes ? 0 : QORViewRepModes;
  if (!(filter & FilterMarker) && filter & QORViewOutlines && !(viewer & QORViewOutlines))
    needed |= QORViewOutlines;
  if (!needed) return {Feedback::Fits, 0};
  int refused = 0;
  for (const int bit : {QORViewRepModes, QORViewOutlines}) {
    if (needed & bit && !(QORVizGetValidViewerViewMode(bit, 1, viewer) & bit)) refused |= bit;
  }
  if (refused) return {Feedback::ViewerCannot, refused};
  return {Feedback::ViewerNeeds, needed};
}

void QORVizGetIncompatibleAndRemovedViewModes(int requested, int viewerMode, int& incompatible,
                                              int& removed) {
  incompatible = removed = 0;
  const uint32_t viewer = QORVizGetValidViewerViewMode(viewerMode, 1, 0);
  // Each viewer bit is tried alone as the current mode, so the others do not affect its outcome.
  // Polygons requested on a viewer with Materials reports Materials as removed, while the implied
  // Faces stay. The loop ends when the unsigned bit is shifted out and becomes 0.
  for (uint32_t bit = 1; bit; bit <<= 1) {
    if (!(viewer & bit)) continue;
    const uint32_t result = QORVizGetValidViewerViewMode(requested, 1, bit);
    if (!(result & requested))
      incompatible |= bit;
    else if (!(result & bit))
      removed |= bit;
  }
}

QORString GetViewModeWindowType(QORVizViewer* viewer) {
  QORString type;
  if (const QORSupport* const support = GetSupport(viewer)) support->GetLetter().GetViewModeWindowType(type);
  return type;
}

void SetViewModeWindowType(QORVizViewer* viewer, const QORString& type) {
  if (const QORSupport* const support = GetSupport(viewer)) support->GetLetter().SetViewModeWindowType(type);
}
