/*
 * Sorts a rep into not observed, inner node or terminal node. An unobservable rep is out at once;
 * one that may be a leaf, by its class or its draw information, is asked through its drawable
 * whether it can be compiled. Whatever is not settled by that becomes an inner node if it is
 * authorised as one.
 */
#include "occurrence/VisSGObserverRepStatusHandler.h"

#include "base/QORVizStaticCodeExtension.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vIDrawable.h"
#include "graph/QORRep.h"
#include "graph/QORRepDrawInfoServices.h"
#include "occurrence/VisSGRepClass.h"

using Handler = VisSGObserverDefaultRepStatusHandler;

auto Handler::GetStatus(QORRep& rep, bool& fullyCompiled) -> Status {
  fullyCompiled = false;
  if (!rep.IsObservable()) return NotObserved;
  std::shared_ptr<vIDrawable> drawable;
  if (IsAuthorizedAsLeaf(rep)) RetrievevIDrawable(drawable, &rep);
  if (drawable) {
    bool compilable = false;
    vDrawableData* data = nullptr;  // stays the rep's
    const HRESULT result = drawable->IsCompilable(rep, true, compilable, fullyCompiled, data);
    // S_OK makes the rep a unit. Another success code, such as S_FALSE, makes it an inner node
    // even if IsAuthorizedAsNode would refuse it.
    if (SUCCEEDED(result) && compilable) return result == S_OK ? TerminalNode : InnerNode;
  }
  // A bag that is not drawn as a unit is looked into.
  return IsAuthorizedAsNode(rep) ? InnerNode : NotObserved;
}

bool Handler::IsAuthorizedAsLeaf(QORRep& rep) {
  if (IsInLeafWhitelist(rep)) return true;
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  if (!QORRepDrawInfoServices::GetCompDrawInformationsBorrow(rep, informations)) return false;
  const vDrawableData* const data = informations->GetIDrawableData();
  return data && data->IsCompilationForcedMode() && data->IsCompilable();
}

bool Handler::IsInLeafWhitelist(const QORRep& rep) {
  return VisSGRepClass::Of(rep).mayBeLeaf;
}

bool Handler::IsInNodeWhitelist(const QORRep& rep) {
  return VisSGRepClass::Of(rep).mayBeNode;
}
