/*
 * Gives the base composite its trait, one constant that callers share by reference.
 */
#include "composite/QORSGComposite.h"

const QORTraitRawInfo& QORSGComposite::Trait() {
  static constexpr QORTraitRawInfo trait(QORMakeGuid("DCBAFE39-9FA8-47A3-8261-AACE48923AAA"),
                                         QORTraitRawInfo::Common);
  return trait;
}
