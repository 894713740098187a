#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepWeakRef.h"
#include "mesh/QORVizPrimitive.h"
#include "primitives/QORGraphicPrimitive.h"

// The application object that stands for one primitive of a rep: a graphic one or a packed one. With a weak
// reference on the rep it answers null once the rep is gone.
class QOR_EXPORT QORModelForSubElement : public QORBaseUnknown {
  QORDeclareClass;

  // Null changes nothing. Of packed primitives the model has no reference.
  void SetGraphicalObject(QORGraphicPrimitive* gp);
  void SetPrimitive(QORVizPrimitive* primitive);
  // With a reference for the caller.
  virtual QORGraphicPrimitive* GetGraphicalObject();
  virtual QORVizPrimitive* GetPrimitive();

  // The number of the element in its rep, as picks give it.
  void SetIndex(int index) { _index = index; }
  int GetIndex() const { return _index; }
  void SetRepWeakRef(QORRepWeakRef* rep) { _rep = rep; }

  // Where the pick hit it: the matrix of the path, and the point and the normal in the frame of the roots.
  void SetMatrix(const QOR4x4Matrix& matrix) { _matrix = matrix; }
  const QOR4x4Matrix& GetMatrix() const { return _matrix; }
  void SetIntersection(const QORMathPointf& point) { _intersection = point; }
  const QORMathPointf& GetIntersection() const { return _intersection; }
  void SetNormal(const QORMathDirectionf& normal) { _normal = normal; }
  const QORMathDirectionf& GetNormal() const { return _normal; }

  // Of the same primitive.
  int IsEqual(const QORBaseUnknown* other) const override;

 protected:
  bool HasRepWeakRef() const { return _rep; }
  QORRep* GiveRep() const { return _rep ? _rep->GiveRep() : nullptr; }

 private:
  bool IsRepGone() const { return _rep && !_rep->GiveRep(); }

  QORHandler<QORGraphicPrimitive> _gp;
  QORVizPrimitive* _primitive = nullptr;
  int _index = 0;
  QORHandler<QORRepWeakRef> _rep;
  QOR4x4Matrix _matrix;
  QORMathPointf _intersection;
  QORMathDirectionf _normal;
};

// Looks its primitive up when somebody asks for it, by the index in the rep. A proxy loads its full rep then.
class QOR_EXPORT QORLightModelForSubElement : public QORModelForSubElement {
  QORDeclareClass;

  QORGraphicPrimitive* GetGraphicalObject() override;
  QORVizPrimitive* GetPrimitive() override;

 protected:
  // The rep with all that it has, or null.
  QORRep* LoadRep();

  bool _isResolved = false;
};
