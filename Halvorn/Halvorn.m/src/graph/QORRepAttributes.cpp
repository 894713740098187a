// Attributes and flags of a rep, and what its observers hear about them.
#include <cstdlib>
#include <string_view>
#include <utility>

#include "Engine/VisSGTypes.h"
#include "System/QORGetEnv.h"
#include "composites/QORSGCompositeRing.h"
#include "graph/QORRep.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGObserver.h"

namespace {

// Gives the place of the name in the list less one: LOW is -1, LOD0 is 0, LSG is 5. An unset or
// unknown name falls through all seven and gives 6.
int ReadSemanticLevel() {
  const char* const value = QORGetEnv("QORVizSemanticLevel");
  const std::string_view name = value ? value : "";
  constexpr std::string_view names[] = {"LOW", "LOD0", "LOD1", "LOD2", "LOD3", "LSGFACES", "LSG"};
  int level = -1;
  for (const std::string_view candidate : names) {
    if (name == candidate) return level;
    ++level;
  }
  return level;
}

// The environment is read at the first call; after that SetSemanticLevel alone changes the value.
// The atomic lets threads read and set it without a lock.
std::atomic<int>& SemanticLevel() {
  static std::atomic<int> level = ReadSemanticLevel();
  return level;
}

// Those of all contexts.
void TellComposites(QORRep& rep, QORERepChange change) {
  struct Teller final : QORSGTraverse<QORSGCompositeRing::Ptr> {
    explicit Teller(const QORRepEvt& event) : event(event) {}
    bool operator()(QORSGCompositeRing::Ptr& ring) override { return ring->OnRepEvt(event), true; }
    const QORRepEvt& event;
  };
  const QORSGCompositeRing::Ptr first(rep.GetCompositeRing());
  if (!first) return;
  const QORRepEvt event(&rep, change);
  Teller teller(event);
  first->TraverseChain(teller);
}

}  // namespace

int QORRep::GetSemanticLevel() {
  return SemanticLevel();
}
void QORRep::SetSemanticLevel(int level) {
  SemanticLevel() = level;
}

// The setters pass in whether _attributes really changed, so setting a value it already has tells
// nobody.
void QORRep::NotifyIf(bool attributesChanged) {
  if (attributesChanged) QORTellChange(*this, QORChange::Look);
}
void QORRep::NotifyAttribChange() {
  QORTellChange(*this, QORChange::Settings);
}
// A matrix that was set goes through the Place row, which also drops the bounds. Otherwise the
// edit watch and the observers hear of parameter 2, and the bounds stay.
void QORRep::NotifyMatrixChange(bool matrixSet) {
  constexpr uint32_t Scalable = 2;
  matrixSet ? QORTellChange(*this, QORChange::Place)
            : QORTellChange(*this, {.kind = VisSGFeature_Matrix, .parameter = Scalable});
}
void QORRep::NotifyObservers(unsigned change) {
  QORTellChange(*this, {.kind = VisSGFeature_Geometry, .parameter = change});
}

// An invalid rep would not pass it on.
void QORRep::VisibilityChanged() {
  IsInvalid() ? InvalidateHolders() : SetInvalid();
}

void QORRep::SetGraphicAttributeSet(const QORGraphicAttributeSet& attributes) {
  // The new set is in place before anyone is told, so a listener that asks the rep gets the new
  // values; the old copy serves to compare.
  const QORGraphicAttributeSet before = std::exchange(_attributes, attributes);
  NotifyIf(!(before == attributes));
  if (before.GetShowMode() != attributes.GetShowMode()) VisibilityChanged();
}

HRESULT QORRep::GetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (id != VisAttributeID_RepValue) return _attributes.GetAttribute(id, type, data);
  if (!data || (type != VisDataType_UInt32 && type != VisDataType_Int32)) return E_INVALIDARG;
  *static_cast<uint32_t*>(data) = GetInheritanceMode();
  return S_OK;
}

HRESULT QORRep::SetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (id != VisAttributeID_RepValue) {
    // Works on a copy, so that SetGraphicAttributeSet can compare old and new. The copy is stored
    // even after a failed result; if the failure left it as it was, nobody is told.
    QORGraphicAttributeSet attributes = _attributes;
    const HRESULT result = attributes.SetAttribute(id, type, data);
    SetGraphicAttributeSet(attributes);
    return result;
  }
  if (!data || (type != VisDataType_UInt32 && type != VisDataType_Int32)) return E_INVALIDARG;
  // Takes over the inheritance bits alone: _flags also holds the look index and flags such as
  // Filtered, which must survive.
  const uint32_t flags =
      (_flags & ~InheritanceMask) | (*static_cast<const uint32_t*>(data) & InheritanceMask);
  if (flags == _flags) return S_OK;
  _flags = flags;
  QORTellChange(*this, QORChange::Settings);
  return S_OK;
}

void QORRep::SetTransparentMode(unsigned on) {
  NotifyIf(_attributes.SetTransparentMode(on));
}
void QORRep::SetHighlightMode(int on, int) {
  NotifyIf(_attributes.SetHighlightMode(on));
}
void QORRep::SetColor(unsigned index) {
  NotifyIf(_attributes.SetColor(index));
}
void QORRep::SetColorRGBA(unsigned r, unsigned g, unsigned b, unsigned a) {
  NotifyIf(_attributes.SetColorRGBA(r, g, b, a));
}
void QORRep::SetLineType(unsigned type) {
  NotifyIf(_attributes.SetLineType(type));
}
void QORRep::SetThickness(unsigned thickness) {
  NotifyIf(_attributes.SetThickness(thickness));
}
void QORRep::SetFixedThickness(unsigned thickness) {
  NotifyIf(_attributes.SetFixedThickness(thickness));
}
void QORRep::SetLowlightMode(unsigned on) {
  NotifyIf(_attributes.SetLowlightMode(on));
}
void QORRep::SetPickMode(unsigned unpickable) {
  NotifyIf(_attributes.SetPickMode(unpickable));
}
void QORRep::SetShowFreeMode(unsigned on) {
  NotifyIf(_attributes.SetShowFreeMode(on));
}
int QORRep::IsHidden() {
  return _attributes.GetShowMode();
}

void QORRep::SetShowMode(int hidden, int) {
  if (_attributes.SetShowMode(hidden)) {
    NotifyIf(true);
    TellComposites(*this, QORRepShowModeChanged);
  }
  // Runs even if the mode was the same, whereas observers and composites hear of a real change.
  VisibilityChanged();
}

// The default case adds bits and the listed codes remove them, so calls add up: send
// QORInheritNothing first to replace the mode. A small code is no bit: 2 clears
// QORInheritThickness and sets nothing, and 32768 clears the bit 16384.
void QORRep::SetInheritanceMode(unsigned mode) {
  const uint32_t before = _flags;
  switch (mode) {
    case QORInheritNothing:
      _flags &= ~InheritanceMask;
      break;
    case 1:
    case QOREndInheritance(QORInheritColor):
      _flags &= ~QORInheritColor;
      break;
    case 2:
    case QOREndInheritance(QORInheritThickness):
      _flags &= ~QORInheritThickness;
      break;
    case 3:
    case QOREndInheritance(QORInheritLineType):
      _flags &= ~QORInheritLineType;
      break;
    case QOREndInheritance(QORInheritASMColor):
      _flags &= ~QORInheritASMColor;
      break;
    case QOREndInheritance(QORInheritAlpha):
      _flags &= ~QORInheritAlpha;
      break;
    case 32768:
      _flags &= ~16384u;
      break;
    default:
      _flags |= mode & InheritanceMask;
  }
  if (_flags != before) QORTellChange(*this, QORChange::Settings);
}

void QORRep::SetDefaultLookIdx(int index) {
  const uint32_t before = _flags;
  // Two bits hold the index, so 0 to 3 fit; -1 or 4 is stored as 0. The old bits go first, or 1
  // over 2 would give 3.
  _flags = (before & ~(3u << LookShift)) | (index >= 0 && index <= 3 ? index : 0) << LookShift;
  if (_flags != before) QORTellChange(*this, QORChange::Settings);
}

// True if the flag changed, so that a caller can skip the news otherwise. fetch_or and fetch_and
// touch this bit in one step and keep what another thread does to the others meanwhile.
bool QORRep::SetFlag(Flag flag, bool on) {
  if ((Has(flag) != 0) == on) return false;
  on ? _flags.fetch_or(flag) : _flags.fetch_and(~uint32_t{flag});
  return true;
}

void QORRep::SetFiltered(unsigned filtered) {
  if (!SetFlag(Filtered, filtered != 0)) return;
  QORTellChange(*this, QORChange::Size);
}

void QORRep::SetAsSprite(int on) {
  // The lowest bit decides: 2 switches the flag off here, but on in SetCompiledHierarchy, which
  // tests for non-zero.
  SetFlag(Sprite, on & 1);
}
void QORRep::SetCompiledHierarchy(int on) {
  SetFlag(CompiledHierarchy, on != 0);
}
void QORRep::SetIn3DBackground(int on) {
  SetFlag(In3DBackground, on & 1);
  NotifyAttribChange();
}
void QORRep::SetWorldScalable(int on) {
  // The holders are invalidated for a real change, but the matrix is reported at each call.
  if (SetFlag(WorldScalable, on != 0)) InvalidateHolders();
  NotifyMatrixChange(false);
}

void QORRep::SetObservable(int on) {
  // Read once. The check is on when the variable is unset; 0, or text that does not begin with a
  // number, turns it off.
  static const bool checks = [] {
    const char* const value = QORGetEnv("VisCheckObservableAuth");
    return !value || std::atoi(value) != 0;
  }();
  if (checks) VisSGObservableStatus::CheckObsAuth();
  SetFlag(Observable, on != 0);
}

bool QORRep::IsObservable(const VisSGObserver& observer) const {
  return _hook && _hook->IsObservable(&observer);
}
