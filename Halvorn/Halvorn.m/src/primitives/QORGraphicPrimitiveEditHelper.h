#pragma once

#include "System/QORSysTypes.h"
#include "primitives/QORGPTypes.h"

class QORGraphicPrimitive;
class QORRep;
class QORRepWeakRef;

// Base of the helpers through which a primitive is changed. While one is attached, the primitive is marked as
// in edition; attaching and detaching drop what renders have cached of the rep.
class QOR_EXPORT QORGraphicPrimitiveEditHelper {
 public:
  QORGraphicPrimitiveEditHelper(const QORGraphicPrimitiveEditHelper&) = delete;
  QORGraphicPrimitiveEditHelper& operator=(const QORGraphicPrimitiveEditHelper&) = delete;

 protected:
  using Duplicate = QORGraphicPrimitive* (*)(const QORGraphicPrimitive& gp);

  QORGraphicPrimitiveEditHelper() = default;
  ~QORGraphicPrimitiveEditHelper() { Detach(); }

  // Whether the primitive may be changed where it lies.
  static GPEditAuthorization Authorize(QORGraphicPrimitive* gp, QORRep* rep);
  // Null detaches. A primitive that several reps share is refused, or its copy takes its place in this rep
  // and is edited; neither may be known to a modeller. After a refusal everything is as before.
  HRESULT Attach(QORGraphicPrimitive* gp, QORRep* rep, Duplicate replaceShared);
  void Detach();
  static bool IsReplaceable(const QORGraphicPrimitive& gp, QORRep& rep);
  // The rep takes over the reference on the copy, and lets go of the original.
  static void Replace(QORRep& rep, QORGraphicPrimitive* original, QORGraphicPrimitive* copy);
  QORGraphicPrimitive* GetGP() const { return _gp; }

  // For helpers that hold their primitive themselves.
  void BeginEdition(QORGraphicPrimitive& gp, QORRep* rep);
  void EndEdition(QORGraphicPrimitive& gp);

 private:
  // Of the rep, which it then forgets.
  void ClearDrawInfo();

  QORGraphicPrimitive* _gp = nullptr;  // one reference
  QORRepWeakRef* _rep = nullptr;
};
