/*
 * Finds or creates the data of a custom rep's drawable; both ways end in the same cast, which
 * checks the kind.
 */
#include "drawinfo/vDrawableData.h"

#include "drawinfo/vImplDrawableUtils.h"

QOR3DCustomRepDrawableData* QOR3DCustomRepDrawableData::Retrieve(const QORRep& rep) {
  return dynamic_cast<QOR3DCustomRepDrawableData*>(vImplDrawableUtils::GetRepDrawableData(rep));
}

QOR3DCustomRepDrawableData* QOR3DCustomRepDrawableData::RetrieveOrCreate(const QORRep& rep) {
  QORCompDrawInformations* const composite = vImplDrawableUtils::NeedComposite(const_cast<QORRep&>(rep));
  // Data already there is kept, even if of another kind.
  if (composite && !composite->GetIDrawableData())
    composite->SetIDrawableData(new QOR3DCustomRepDrawableData);
  return Retrieve(rep);
}
