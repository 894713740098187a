/*
 * Reads and writes the settings that a custom rep keeps in its drawable data. Setters fetch this
 * data through the function that creates it if needed, getters through the one that only retrieves
 * it, so a question adds nothing to the rep. The two priority setters compare first and tell
 * observers only after storing a new value. SetOptimizedMode makes no early return for a repeated
 * mode and goes through its steps each time.
 */
#include "scenegraph/QORSGVisuRepTransaction.h"

#include "base/QORVizStaticCodeExtension.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vIDrawable.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "reps/QOR3DCustomRep.h"

using Data = QOR3DCustomRepDrawableData;
using Impl = QORSGVisuRepTransactionImpl;

Data* Impl::CreateOrGetCustomRepDrawableData(QORRep& rep) {
  return rep.GetMetaObject() == QOR3DCustomRep::MetaObject() ? Data::RetrieveOrCreate(rep) : nullptr;
}

Data* Impl::GetCustomRepDrawableData(QORRep& rep) {
  return rep.GetMetaObject() == QOR3DCustomRep::MetaObject() ? Data::Retrieve(rep) : nullptr;
}

HRESULT Impl::PriorityChanged() {
  // The setters call this after storing the value, so an observer that reads it back at once gets
  // the new one.
  QORTellChange(_rep, {.kind = VisSGFeature_LayerPriority, .selector = VisSGPriority_Draw});
  return S_OK;
}

HRESULT Impl::SetDrawingPriority(uint16_t priority) {
  Data* const data = CreateOrGetCustomRepDrawableData(_rep);
  if (!data) return E_UNEXPECTED;
  if (priority == data->GetRepPriority()) return S_FALSE;
  data->SetRepPriority(priority);
  return PriorityChanged();
}

HRESULT Impl::GetDrawingPriority(uint16_t& priority) const {
  const Data* const data = GetCustomRepDrawableData(_rep);
  // Without data the caller's variable keeps what it held.
  if (data) priority = data->GetRepPriority();
  return data ? S_OK : E_UNEXPECTED;
}

HRESULT Impl::SetAttributePriorityUsageForNoneType(uint8_t value) {
  Data* const data = CreateOrGetCustomRepDrawableData(_rep);
  if (!data) return E_UNEXPECTED;
  // The stored flag counts as 0 or 1 in this comparison. Only 1 turns it on.
  if (value == uint8_t{data->GetGASPrioUsageForNoneType()}) return S_FALSE;
  data->SetGASPrioUsageForNoneType(value == 1);
  return PriorityChanged();
}

bool Impl::IsAttributePriorityUsedForNoneType() const {
  const Data* const data = GetCustomRepDrawableData(_rep);
  return data && data->GetGASPrioUsageForNoneType();
}

HRESULT QORSGVisuRepTransaction::SetOptimizedMode(uint8_t mode) {
  QORRep& rep = _impl.GetRep();
  Data* const data = Impl::CreateOrGetCustomRepDrawableData(rep);
  if (!data) return E_UNEXPECTED;
  // Observers ask for the status of a rep only when its flag changes, and it has another one now.
  if (!data->IsCompilationForcedMode() || data->IsCompilable() != (mode == 1))
    VisSGObservableStatus::SetObservable(rep, 0);
  data->SetFlag(Data::Compilable, mode == 1);
  // This comes after the check above, which needs the old state to tell a first call from a change
  // of mode. It is set for mode 0 as well, so IsInOptimizedMode doesn't tell which mode was
  // chosen.
  data->SetCompilationForcedMode(true);
  std::shared_ptr<vIDrawable> drawable;
  // Only mode 0 looks for a drawable. Otherwise the pointer stays empty and the next step is
  // skipped.
  if (mode == 0) RetrievevIDrawable(drawable, &rep);
  if (drawable) drawable->ClearDrawInformation(rep);
  VisSGObservableStatus::SetObservable(rep, mode != 0 && !data->HasFlag(Data::Unsupported));
  return S_OK;
}

bool QORSGVisuRepTransaction::IsInOptimizedMode() const {
  const Data* const data = Impl::GetCustomRepDrawableData(_impl.GetRep());
  return data && data->IsCompilationForcedMode();
}
