#pragma once

#include "base/QORVizBaseCodeExtension.h"

class QORGraphicPrimitive;
class QORRep;
class QORVizPrimitiveIterator;
class QORVizSceneGraphIterator;

// How iterators learn of a class. A library that brings a class of reps or of primitives registers an
// implementation of one of these protocols for it; a class without one is walked like the nearest above it,
// and a 3D rep without any by what its GetGeomElement or its ListGeometry tells.

class QOR_EXPORT QORVizSceneGraphIteratorFactory : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORVizSceneGraphIteratorFactory";
  static QORVizBaseCodeExtensionID* GetProtocolID();
  // The factory of the rep's class, bound to the rep; null for none.
  static QORVizSceneGraphIteratorFactory* For(QORRep& rep);

  // A new iterator on the rep that the instance is bound to; null without one.
  virtual QORVizSceneGraphIterator* CreateIterator() = 0;

 protected:
  QORRep* GetRep() const;
};

// Faces, meshes, edges, lines and markers need none.
class QOR_EXPORT QORVizPrimitiveIteratorFactory : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORVizPrimitiveIteratorFactory";
  static QORVizBaseCodeExtensionID* GetProtocolID();
  static QORVizPrimitiveIteratorFactory* For(QORGraphicPrimitive& gp);

  virtual QORVizPrimitiveIterator* CreateIterator() = 0;

 protected:
  QORGraphicPrimitive* GetPrimitive() const;
};
