#pragma once

#include "System/QORUnicodeString.h"
#include "base/QORTimeStampedEvent.h"

class QORRep;
class QORVizVertexBuffer;

// Tells that a rep or a vertex buffer is being destroyed: its address is good for forgetting it, no more.
class QOR_EXPORT QORRepEvent : public QORTimeStampedEvent {
  QORDeclareClass;

  QORRepEvent(const QORUnicodeString& name, QORRep* rep) : _name(name), _rep(rep) {}
  QORRepEvent(const QORUnicodeString& name, QORVizVertexBuffer* buffer) : _name(name), _buffer(buffer) {}

  const QORUnicodeString& GetRepEventName() const { return _name; }
  QORRep* GetRepBeingDeleted() const { return _rep; }
  QORVizVertexBuffer* GetVertexBufferBeingDeleted() const { return _buffer; }

 private:
  QORUnicodeString _name;
  QORRep* _rep = nullptr;
  QORVizVertexBuffer* _buffer = nullptr;
};
