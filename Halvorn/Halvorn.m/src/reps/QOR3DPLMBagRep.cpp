/*
 * Bags that carry rendering styles by index and tell the graph when the custom one changes. Each
 * constructor asks for the style manager and the destructor gives it up, so the two calls must
 * stay paired. Whether occurrence graphs observe a bag is settled as it is created. The scaled bag
 * adds a tolerance scale, which it puts on the render around each of its drawing methods.
 */
#include "reps/QOR3DPLMBagRep.h"

#include <string_view>
#include <utility>

#include "System/QORGetEnv.h"
#include "environment/QORVisPLMRenderingStyleManager.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORToleranceScaleScope.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DPLMBagRep, QOR3DFilterBagRep);
QORImplementClass(QOR3DNoOccObsPLMBagRep, QOR3DPLMBagRep);
QORImplementClass(QOR3DFilterBagRepWithToleranceScale, QOR3DPLMBagRep);

using ScaledBag = QOR3DFilterBagRepWithToleranceScale;

// Only the exact text "0" counts as zero; "00" does not. A variable that is not set gives
// whenUnset.
static bool IsZero(const char* variable, bool whenUnset) {
  const char* const value = QORGetEnv(variable);
  return value ? std::string_view(value) == "0" : whenUnset;
}

QOR3DPLMBagRep::QOR3DPLMBagRep() {
  QORVisPLMRenderingStyleManager::GetManager();
}

QOR3DPLMBagRep::QOR3DPLMBagRep(const QOR3DPLMBagRep& source)
    : QOR3DFilterBagRep(source), _styles(source._styles) {
  // A copy ends in a destructor of its own, so it must ask for the manager too, or there would be
  // one Destroy too many.
  QORVisPLMRenderingStyleManager::GetManager();
}

QOR3DPLMBagRep::~QOR3DPLMBagRep() {
  QORVisPLMRenderingStyleManager::Destroy();
}

QOR3DPLMBagRep* QOR3DPLMBagRep::CreateRep() {
  auto* const bag = new QOR3DPLMBagRep;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

void QOR3DPLMBagRep::SetPLMRenderingStyle(unsigned index, unsigned style) {
  constexpr unsigned CustomStyle = 4;
  // Read once, at the first call; later changes of the variable have no effect. Unset or "0" keeps
  // the observation on.
  static const bool isObserved = IsZero("VisDeactivateCustomRenderingStyleObservation", true);
  // The order counts: the range is checked before the array is touched, and the exchange stores
  // the style before the index is compared. Changing index 2 from 0 to 7 stores 7 and returns;
  // only a real change at index 4 goes on to tell the graph.
  if (index >= _styles.size() || std::exchange(_styles[index], style) == style || index != CustomStyle ||
      !isObserved)
    return;
  QORTellChange(*this, QORChange::Materials);
}

QOR3DNoOccObsPLMBagRep::QOR3DNoOccObsPLMBagRep() {
  static const bool isObservable = IsZero("VisNoOccurrenceGraph", false);
  VisSGObservableStatus::SetObservable(*this, isObservable);
}

QOR3DNoOccObsPLMBagRep::~QOR3DNoOccObsPLMBagRep() = default;

ScaledBag::~QOR3DFilterBagRepWithToleranceScale() = default;

ScaledBag* ScaledBag::CreateRep() {
  auto* const bag = new ScaledBag;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

HRESULT ScaledBag::GetToleranceScale(float& scale) const {
  scale = _toleranceScale;
  return S_OK;
}
HRESULT ScaledBag::SetToleranceScale(float scale) {
  // Setting 1 on a new bag tells nobody, as that is the value it starts with.
  if (std::exchange(_toleranceScale, scale) != scale) QORTellChange(*this, QORChange::Settings);
  return S_OK;
}

void ScaledBag::Draw(QORRender& render, int inside) {
  // The scope needs a name: a temporary would end with this line, before the children are drawn.
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DPLMBagRep::Draw(render, inside);
}
void ScaledBag::DrawShading(QORRender& render, int inside) {
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DPLMBagRep::DrawShading(render, inside);
}
void ScaledBag::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DPLMBagRep::DrawPath(render, inside, path);
}

void ScaledBag::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DPLMBagRep::Stream(streamer, writeTag);
  // Comes after the whole base record, and UnStream reads it at the same place.
  streamer.WriteFloat(_toleranceScale);
}
void ScaledBag::UnStream(QORStreamer& streamer) {
  QOR3DPLMBagRep::UnStream(streamer);
  streamer.ReadFloat(_toleranceScale);
}
