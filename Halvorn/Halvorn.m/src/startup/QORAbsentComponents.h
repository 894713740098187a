#pragma once

#include "System/QORBaseUnknown.h"

// Stands in for a component that applications know by name but whose objects this library can't make: its
// creation says so, E_NOTIMPL. A component that an application registers comes first.
class QOR_EXPORT QORAbsentComponentExt : public QORBaseUnknown {
 public:
  HRESULT CreateInstance(void** out);
};

#define QORDeclareAbsentComponent(Class)                  \
  class QOR_EXPORT Class : public QORAbsentComponentExt { \
    QORDeclareClass;                                      \
  }

QORDeclareAbsentComponent(Xo_Model_CommentPageCodeExt);
QORDeclareAbsentComponent(Xo_Model_LnFCodeExt);
QORDeclareAbsentComponent(Xu_KwoCodeExt);
QORDeclareAbsentComponent(XoXu_LmvCodeExt);
QORDeclareAbsentComponent(VoxelsCodeExt);

#undef QORDeclareAbsentComponent
