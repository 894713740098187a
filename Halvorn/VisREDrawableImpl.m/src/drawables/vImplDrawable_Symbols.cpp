/*
 * Turns axes, axis systems and planes into draw information by feeding their graphic primitives to
 * a VisGPSetDrawInfoGenerator. Each build asserts the class of the rep, returns what FindKept has
 * for it, and only otherwise attaches a memento and runs the generator. For axes and axis systems
 * a derived vGPAnalyzer rekeys the first of the entries that it gets, so that it depends on
 * QORViewWithoutAxes; planes use the plain analyzer. SkipDrawsForViewMode judges the view mode
 * alone and needs no draw information.
 */
#include "drawables/vImplDrawable_Symbols.h"

#include "System/QORFatalError.h"
#include "drawables/VisGPSetDrawInfoGenerator.h"
#include "drawables/vCustomRepGPKindVisitor.h"
#include "drawables/vGPAnalyzer.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DPlanRep.h"

using enum vDrawableSemantic::Type;

namespace {

// The mask comes first, then the value wanted under it: the key fits the view modes whose
// QORViewWithoutAxes bit is off, whatever their other bits.
constexpr ViewModeKey WithAxes{QORViewWithoutAxes, 0};

bool HidesAxes(uint32_t viewMode) {
  // A mode with none of the QORViewAnyBits bits hides the axes too, so mode 0 shows none although
  // its QORViewWithoutAxes bit is off.
  return !(viewMode & QORViewAnyBits) || (viewMode & QORViewWithoutAxes);
}

class vAxisRepGPAnalyzer final : public vGPAnalyzer {
  void MakeSymbolEntries(Entries& entries, uint8_t flags) override {
    vGPAnalyzer::MakeSymbolEntries(entries, flags);
    // Only the key changes; the look and the entries after the first stay as the base class made
    // them.
    if (!entries.empty()) entries.front().key = WithAxes;
  }
};

class vAxisSystemRepGPAnalyzer final : public vGPAnalyzer {
  void MakeLineEntries(Entries& entries) override {
    vGPAnalyzer::MakeLineEntries(entries);
    ShowWithAxes(entries);
  }
  void MakeSymbolEntries(Entries& entries, uint8_t flags) override {
    vGPAnalyzer::MakeSymbolEntries(entries, flags);
    ShowWithAxes(entries);
  }
  void MakeMarkerEntries(Entries& entries, uint32_t symbol) override {
    vGPAnalyzer::MakeMarkerEntries(entries, symbol);
    // Unlike lines and symbols, markers keep the look that the base class gave them.
    if (!entries.empty()) entries.front().key = WithAxes;
  }

  void ShowWithAxes(Entries& entries) const {
    if (entries.empty()) return;
    entries.front().key = WithAxes;
    // The look is that of the current attribute, or the default set when there is none.
    entries.front().look = GetCurrentAttribute() ? *GetCurrentAttribute() : QORGraphicAttributeSet();
  }
};

}  // namespace

HRESULT vImplDrawable_QOR3DAxisRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned, vDrawInformation*& info,
                                                               BufferFactory& factory,
                                                               DrawInfoLifecycle lifecycle, vDrawableData*) {
  auto* const pRep = dynamic_cast<QOR3DAxisRep*>(&rep);
  QORAssertFatal(pRep);
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  VisGPSetDrawInfoGenerator generator(factory, 3, std::make_unique<vAxisRepGPAnalyzer>());
  // The first null element ends the loop, not the 3 given to the generator, so elements behind a
  // gap are not reached.
  for (int i = 0; const QORGraphicPrimitive* const arrow = pRep->GetGeomElement(i); ++i)
    generator.AddGraphicPrimitive(*arrow, QORGraphicAttributeSet(), kLine);
  return generator.GenerateDrawInformation(info);
}

bool vImplDrawable_QOR3DAxisRep::SkipDrawsForViewMode(uint32_t viewMode) {
  return HidesAxes(viewMode);
}

HRESULT vImplDrawable_QOR3DAxisSystemRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                     vDrawInformation*& info,
                                                                     BufferFactory& factory,
                                                                     DrawInfoLifecycle lifecycle,
                                                                     vDrawableData*) {
  auto* const pRep = dynamic_cast<QOR3DAxisSystemRep*>(&rep);
  QORAssertFatal(pRep);
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  VisGPSetDrawInfoGenerator generator(factory, pRep->GetGPSize(),
                                      std::make_unique<vAxisSystemRepGPAnalyzer>());
  for (int i = 0; const QORGraphicPrimitive* const gp = pRep->GetGP(i); ++i) {
    // A new set for each primitive, so that nothing of the one before remains where GetAttribut
    // leaves a value alone.
    QORGraphicAttributeSet attributes;
    pRep->GetAttribut(i, attributes);
    vCustomRepGPKindVisitor kind;
    // The visitor learns the kind during this call, so GetKind has to come after it.
    gp->Visit(kind);
    generator.AddGraphicPrimitive(*gp, attributes, kind.GetKind());
  }
  return generator.GenerateDrawInformation(info);
}

bool vImplDrawable_QOR3DAxisSystemRep::SkipDrawsForViewMode(uint32_t viewMode) {
  return HidesAxes(viewMode);
}

HRESULT vImplDrawable_QOR3DPlanRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned, vDrawInformation*& info,
                                                               BufferFactory& factory,
                                                               DrawInfoLifecycle lifecycle, vDrawableData*) {
  auto* const pRep = dynamic_cast<QOR3DPlanRep*>(&rep);
  QORAssertFatal(pRep);
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  factory.AttachMemento(rep, nullptr);
  VisGPSetDrawInfoGenerator generator(factory, 1, std::make_unique<vGPAnalyzer>());
  // A plane without element 0 is no failure here: the generator runs with nothing added, and its
  // result is returned.
  if (const QORGraphicPrimitive* const gp = pRep->GetGeomElement(0))
    generator.AddGraphicPrimitive(*gp, QORGraphicAttributeSet(), kLine);
  return generator.GenerateDrawInformation(info);
}

bool vImplDrawable_QOR3DPlanRep::SkipDrawsForViewMode(uint32_t viewMode) {
  // QORViewWithoutAxes has no say over planes: a mode with that bit alone skips the axes but not
  // these.
  return viewMode == 0;
}
