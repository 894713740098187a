#pragma once

#include <variant>
#include <vector>

#include "drawinfo/vDrawDesc.h"
#include "drawinfo/vGfxAttrib.h"
#include "primitives/QORIGPVisitor.h"

// One list of draws that a part of a primitive gets.
struct vGPDrawEntry {
  struct OfRep {
    uint32_t changes = 0;  // of a DrawRecord
  };
  struct OfPrimitive {};
  using Look = std::variant<OfRep, OfPrimitive, QORGraphicAttributeSet, vGfxAttribMat, vGfxAttribPoint,
                            vGfxAttribSGXa>;

  ViewModeKey key;
  Look look;
  vDrawableSemantic::Type kind = vDrawableSemantic::kNone;
  uint8_t flags = 0;  // of a DrawRecord
};

// Decides in which view modes a primitive is drawn, and with which look. Drawables derive their own and
// override the makers, or the visit of a kind.
class QOR_EXPORT vGPAnalyzer : public QORGPDefaultVisitor {
 public:
  using Entries = std::vector<vGPDrawEntry>;

  // The attributes are null for a primitive without its own.
  Entries Analyze(const QORGraphicPrimitive& gp, const QORGraphicAttributeSet* attributes);

  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override {}
  void Visit3DBoundingGP(const QOR3DBoundingGP&) override { MakeFaceEntries(_entries); }
  void Visit3DEdgeGP(const QOR3DEdgeGP&) override { MakeEdgeEntries(_entries); }
  void Visit3DLineGP(const QOR3DLineGP&) override { MakeLineEntries(_entries); }
  void Visit3DIndexedLineGP(const QOR3DIndexedLineGP&) override { MakeLineEntries(_entries); }
  void Visit3DMarkerGP(const QOR3DMarkerGP& gp) override;
  void Visit3DFixedPlanGP(const QOR3DFixedPlanGP&) override { MakeSymbolEntries(_entries, 0); }
  void Visit3DFixedArrowGP(const QOR3DFixedArrowGP&) override {
    MakeSymbolEntries(_entries, DrawRecord::Filled);
  }
  void Visit3DArrowGP(const QOR3DArrowGP&) override { MakeSymbolEntries(_entries, DrawRecord::Filled); }

 protected:
  virtual void MakeFaceEntries(Entries& entries);
  virtual void MakeEdgeEntries(Entries& entries);
  // Both complete the default entries, which only have their keys.
  virtual void MakeLineEntries(Entries& entries);
  virtual void MakeMarkerEntries(Entries& entries, uint32_t symbol);
  virtual void MakeDefaultLineEntries(Entries& entries);
  virtual void MakeDefaultMarkerEntries(Entries& entries);
  // Of planes and arrows.
  virtual void MakeSymbolEntries(Entries& entries, uint8_t flags);

  const QORGraphicAttributeSet* GetCurrentAttribute() const { return _attributes; }
  // The primitive's if it has one.
  vGPDrawEntry::Look GetOwnLook() const;

 private:
  Entries _entries;
  const QORGraphicAttributeSet* _attributes = nullptr;
};
