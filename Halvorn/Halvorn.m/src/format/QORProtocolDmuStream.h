#pragma once

#include <span>

#include "base/QORVizBaseCodeExtension.h"

class QOR3DRep;
class QORRep;
class QORStreamer;

// How a class stands in tessellated-geometry streams. A library that brings a class of reps registers an
// implementation for it; classes without one are written like the nearest class above them. The children of a
// rep are no part of its record.
class QOR_EXPORT QORProtocolDmuStream : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORProtocolDmuStream";
  static QORVizBaseCodeExtensionID* GetProtocolID();

  // Of the class that it is registered for.
  virtual const char* GetExtendedClass() const = 0;
  // Of the class that is read back; its code is that of the record.
  virtual const char* GetStreamedClass() const { return GetExtendedClass(); }
  // Writes the object that the instance is bound to.
  virtual void Stream(QORStreamer& streamer) = 0;
  // Answers a new object: of a class of reps it is a QORRep. Several threads may call it at once.
  virtual void UnStream(QORStreamer& streamer, void** object) const = 0;
  // Reps that one of the class owns without being their parent. Their records follow those of its children;
  // UnStream leaves a null for each.
  virtual std::span<QOR3DRep*> GetLevels(QORRep&) const { return {}; }

  void Bind(QORBaseUnknown* object) { SetImpl(object); }
  QORVizBaseCodeExtensionID* GetID() const override;
};

// The same for UVR files only. There it goes before the other protocol.
class QOR_EXPORT QORProtocolUVRStream : public QORProtocolDmuStream {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORProtocolUVRStream";
  static QORVizBaseCodeExtensionID* GetProtocolID();
  QORVizBaseCodeExtensionID* GetID() const override;
};

// Registers the classes of this library.
QOR_EXPORT void QORForceQmvLibraryLoading(int = 1);
