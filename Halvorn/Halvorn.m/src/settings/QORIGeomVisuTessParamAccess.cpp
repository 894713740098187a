/*
 * Creates the interface's meta object on the first call, beneath that of its base, and returns the
 * same one afterwards.
 */
#include "settings/QORIGeomVisuTessParamAccess.h"

QORMetaClass* QORIGeomVisuTessParamAccess::MetaObject() {
  constexpr int Interface = 3;
  static QORMetaClass* const meta = QORSysTSFindOrCreateMetaObject(
      "QORIGeomVisuTessParamAccess", Interface, QORMakeGuid("{27376FC7-EDA0-4681-8EEF-E1F28DBE2AFA}"),
      QORSysTSBaseUnknown::MetaObject());
  return meta;
}
