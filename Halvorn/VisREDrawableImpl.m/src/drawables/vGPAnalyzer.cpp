/*
 * Translates one primitive into entries that say in which view modes it is drawn, with which look,
 * kind and flags. Analyze sets the attributes and visits the primitive, and the visit calls the
 * maker for its kind. Line and marker makers start from the virtual default entries and complete
 * them, so a derived class can change the keys alone.
 */
#include "drawables/vGPAnalyzer.h"

#include <utility>

#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DMarkerGP.h"
#include "strategies/vBodyView.h"

using enum vDrawableSemantic::Type;

auto vGPAnalyzer::Analyze(const QORGraphicPrimitive& gp, const QORGraphicAttributeSet* attributes)
    -> Entries {
  _attributes = attributes;
  gp.Visit(*this);
  // Leaves the list empty for the next primitive. The attributes are only borrowed for the
  // duration of the call.
  return std::exchange(_entries, {});
}

vGPDrawEntry::Look vGPAnalyzer::GetOwnLook() const {
  if (_attributes) return vGPDrawEntry::OfPrimitive();
  return vGPDrawEntry::OfRep();
}

void vGPAnalyzer::Visit3DMarkerGP(const QOR3DMarkerGP& gp) {
  MakeMarkerEntries(_entries, vGetShownSymbol(gp.GetSymbolType()));
}

void vGPAnalyzer::MakeFaceEntries(Entries& entries) {
  entries.push_back({{QORViewFaces, QORViewFaces}, GetOwnLook(), kTriangle});
}

void vGPAnalyzer::MakeEdgeEntries(Entries& entries) {
  entries.push_back({{QORViewEdges, QORViewEdges}, GetOwnLook(), kLine, DrawRecord::Unlit});
}

void vGPAnalyzer::MakeDefaultLineEntries(Entries& entries) {
  entries.push_back({{QORViewEdges, QORViewEdges}, GetOwnLook()});
}

void vGPAnalyzer::MakeDefaultMarkerEntries(Entries& entries) {
  entries.push_back({{}, GetOwnLook()});
}

void vGPAnalyzer::MakeLineEntries(Entries& entries) {
  MakeDefaultLineEntries(entries);
  for (vGPDrawEntry& entry : entries) {
    entry.kind = kLine;
    entry.flags = DrawRecord::Unlit;
    // Without attributes, or for overlays, the look of the default entry stays. Other lines get a
    // copy turned into an opaque edge.
    if (!_attributes || _attributes->GetType() == QORTypeOverlay) continue;
    QORGraphicAttributeSet look = *_attributes;
    look.SetType(QORTypeEdge);
    look.SetTransparentMode(0);
    entry.look = look;
  }
}

void vGPAnalyzer::MakeMarkerEntries(Entries& entries, uint32_t symbol) {
  MakeDefaultMarkerEntries(entries);
  for (vGPDrawEntry& entry : entries) {
    entry.kind = kPoint;
    // Without a usable symbol or attributes the marker keeps its default look.
    if (symbol != NOTUSED && _attributes) entry.look = vGfxAttribPoint{*_attributes, symbol};
  }
}

void vGPAnalyzer::MakeSymbolEntries(Entries& entries, uint8_t flags) {
  entries.push_back({{}, vGPDrawEntry::OfRep(), kLine, static_cast<uint8_t>(DrawRecord::Unlit | flags)});
}
