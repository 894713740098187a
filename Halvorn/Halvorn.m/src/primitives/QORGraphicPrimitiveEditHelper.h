#pragma once

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORRep;
class QORRepWeakRef;

// Base of the helpers through which a primitive is changed. Between BeginEdition and EndEdition it is marked
// as in edition; both drop what renders have cached of the rep.
class QOR_EXPORT QORGraphicPrimitiveEditHelper {
 public:
  QORGraphicPrimitiveEditHelper(const QORGraphicPrimitiveEditHelper&) = delete;
  QORGraphicPrimitiveEditHelper& operator=(const QORGraphicPrimitiveEditHelper&) = delete;

 protected:
  QORGraphicPrimitiveEditHelper() = default;
  ~QORGraphicPrimitiveEditHelper();

  void BeginEdition(QORGraphicPrimitive& gp, QORRep* rep);
  void EndEdition(QORGraphicPrimitive& gp);

 private:
  void ForgetRep();
  static void ClearDrawInfo(QORRep& rep);

  QORRepWeakRef* _rep = nullptr;
};
