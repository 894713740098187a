#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"

class QORQMVContainer;
class QORRep;
class QORStreamer;
class QORUnicodeString;

// Interfaces by which a host and its libraries hand tessellated-geometry files to each other. This library
// declares them in the dictionary, and neither answers nor calls them.

class QOR_EXPORT QORIQMVContainer : public QORBaseUnknown {
  QORDeclareClass;

  virtual QORQMVContainer* GetContainer() = 0;
  virtual void SetContainer(QORQMVContainer* container) = 0;
};

class QOR_EXPORT QORIQMVDocument : public QORBaseUnknown {
  QORDeclareClass;

  using QORBaseUnknown::QORBaseUnknown;
  virtual HRESULT Load(const QORUnicodeString& path) = 0;
  virtual HRESULT Save(const QORUnicodeString& path) = 0;
  virtual QORRep* GetRoot() = 0;
};
using QORIQMVDocument_var = QORHandler<QORIQMVDocument>;

class QOR_EXPORT QORIQMVModel : public QORBaseUnknown {
  QORDeclareClass;

  using QORBaseUnknown::QORBaseUnknown;
  virtual QORRep* GetRep() = 0;
  virtual void SetRep(QORRep* rep) = 0;
  virtual QORIQMVDocument* GetDocument() = 0;
  virtual void SetDocument(QORIQMVDocument* document) = 0;
};

class QOR_EXPORT QORIQMVErrorReporter : public QORBaseUnknown {
  QORDeclareClass;

  virtual void ReportError(const QORUnicodeString& text) = 0;
  virtual void ReportWarning(const QORUnicodeString& text) = 0;
};

class QOR_EXPORT QORIQMVResourceProvider : public QORBaseUnknown {
  QORDeclareClass;

  virtual HRESULT FindResource(const QORUnicodeString& name, QORUnicodeString& path) = 0;
};

// How a class of the host stands in a stream. Classes of reps use QORProtocolDmuStream.
class QOR_EXPORT QORIDmuStream : public QORBaseUnknown {
  QORDeclareClass;

  using QORBaseUnknown::QORBaseUnknown;
  virtual void Stream(QORStreamer& streamer) = 0;
  virtual void UnStream(QORStreamer& streamer, void** object) = 0;
};
using QORIDmuStream_var = QORHandler<QORIDmuStream>;

// Reads a container of reps whose surfaces are given by their parameters.
class QOR_EXPORT QORIUVRContainerUnstream : public QORBaseUnknown {
  QORDeclareClass;

  virtual HRESULT UnStream(QORQMVContainer& container, QORRep*& rep) = 0;
};
